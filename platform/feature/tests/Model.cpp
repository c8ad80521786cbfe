/*
 * Gives the tests a small catalog of start-ups, short operations on a Node, and a three-level
 * assembly built from them. A Node wraps one feature and looks attributes up by name, reading and
 * writing through the feature's access object. The fixture makes Bolt, Pump and Line in three
 * documents from the bottom up, because an instance needs its reference first. ViewOf and
 * ValueText call each other to print a feature with what it owns, while a pointed-to feature is
 * printed as a path. Positions in lists count from 1.
 */
#include "platform/feature/tests/Model.h"

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIExtension.h"
#include "platform/system/KIVIProperty.h"

namespace {

// Assembly, Place, Port, Joint and Note take over the attributes declared under Node. Tag stands
// alone, so it has a label but no text.
constexpr char kCatalog[] = R"(
startup Node
  text     text
  count    integer default=7
  flag     boolean
  real     double
  texts    list text
  counts   list integer
  path     techno optional
  one      pointing
  many     list pointing
  pinned   pointing fixed
  outside  list external q1
startup Assembly : Node
  self     pointing self
  children list owned
  places   list owned kept
  ports    list owned
  note     owned
  notes    list owned shared
startup Place : Node
  position list double
startup Port : Node
startup Joint : Node
  ports    list owned
startup Note : Node
startup Tag
  label    text
)";

/// A copy without element and without data lasts only as long as the session, as do its own copies.
bool IsBlankOrphan(const Node& node) {
  // The test follows the chain of references: a stored copy on it, or a reference that is not a
  // copy, makes the answer false.
  if (!KIVSpecCopies::IsCopy(node) || node.Id() != 0) return false;
  const Node reference = node->GetReference();
  return !reference || IsBlankOrphan(reference);
}

std::string ValueText(const Node& node, KIVISpecAttrKey* key, int position) {
  const KIVISpecAttrAccess_var values = node.Values();
  switch (key->GetType() == tk_list ? key->GetListType() : key->GetType()) {
    case tk_string:
    case tk_techno:
      return values->GetString(key, position).ConvertToChar();
    case tk_double:
      return std::to_string(values->GetDouble(key, position));
    case tk_integer:
    case tk_boolean:
      return std::to_string(values->GetInteger(key, position));
    // Owned features are printed in full and the recursion goes down through them. Pointers get a
    // path instead: an assembly points at itself in self, and printing that in full would not end.
    case tk_specobject:
      return ViewOf(values->GetSpecObject(key, position));
    default: {
      const Node target = values->GetSpecObject(key, position);
      return IsBlankOrphan(target) ? "-" : target.Path();
    }
  }
}

}  // namespace

std::string Node::Path() const {
  if (!m_object) return "-";
  const Node father = m_object->GetFather();
  return father ? father.Path() + "/" + Name() : Name();
}

KIVDocument* Node::Document() const { return KIVILinkableObject_var(m_object)->GetDocument(); }

Node Node::At(const char* name, int position) const {
  return Values()->GetSpecObject(Key(name), position);
}

std::vector<Node> Node::All(const char* name) const {
  std::vector<Node> all;
  for (int position = 1; position <= Size(name); ++position) all.push_back(At(name, position));
  return all;
}

Names Node::NamesIn(const char* name) const {
  Names names;
  // An empty pointer yields a dash rather than being skipped, so index i still stands for position
  // i + 1.
  for (const Node& each : All(name)) names.push_back(each ? each.Name() : "-");
  return names;
}

HRESULT Node::Put(const char* name, KIVBaseUnknown* object, int position) const {
  return Values()->SetSpecObject(Key(name), object, position);
}

std::string Node::Text(const char* name) const {
  return Values()->GetString(Key(name)).ConvertToChar();
}

HRESULT Node::SetText(const char* name, const char* text) const {
  return Values()->SetString(Key(name), text);
}

Names Node::Pointing(const char* through, const Node& declaredBy) const {
  // Without an attribute name the key is null and the holders are asked for without one. With a
  // name, declaredBy supplies the key when the attribute belongs to another feature's type.
  KIVISpecAttrKey* const key = through ? (declaredBy ? declaredBy : *this).Key(through) : nullptr;
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> holders(
      Values()->ListPointingObjects("KIVISpecObject", key));
  Names paths;
  for (int i = 1; holders && i <= holders->Size(); ++i) paths.push_back(Node((*holders)[i]).Path());
  return paths;
}

Node Node::Add(const char* name, const Node& reference, const std::string& featureName) const {
  // The feature is created in this one's container before it is attached. The handle comes back
  // whatever becomes of the feature, so it can name one already removed, as after an addition to a
  // shared list of an instance.
  const Node made = reference->Instanciate(featureName, m_object->GetFeatContainer());
  EXPECT_OK(Put(name, made));
  return made;
}

void PrintTo(const Node& node, std::ostream* stream) { *stream << node.Path(); }

Node StartUp(const char* name) {
  EXPECT_TRUE(SUCCEEDED(KIVDefineCatalog("Nodes.feat", kCatalog)));
  return KIVOsmSUHandler(name, "", "Nodes.feat").RetrieveSU();
}

KIVDocument* NewDocument(const KIVUnicodeString& name) {
  KIVDocument* document = nullptr;
  EXPECT_OK(KIVDocumentServices::New("KIVProcess", document, name));
  return document;
}

KIVDocument* OpenDocument(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  EXPECT_TRUE(SUCCEEDED(KIVDocumentServices::Open(path, document))) << path;
  return document;
}

KIVIContainer_var ContainerOf(KIVDocument* document) {
  return document->GetRootContainer("KIVIContainer");
}

std::vector<Node> MembersOf(KIVDocument* document) {
  const auto members = ContainerOf(document)->ListMembersHere("KIVISpecObject");
  return {members.begin(), members.end()};
}

Node Member(KIVDocument* document, const std::string& name) {
  for (const Node& member : MembersOf(document)) {
    if (member.Name() == name) return member;
  }
  return {};
}

Node NewAssembly(KIVDocument* document, const std::string& name) {
  const Node assembly = StartUp("Assembly")->Instanciate(name, ContainerOf(document));
  // Holding itself in self makes the assembly its own start-up instead of an instance of the
  // catalog's.
  EXPECT_OK(assembly.Put("self", assembly));
  assembly.Add("places", StartUp("Place"), "place");
  return assembly;
}

Names PathsOf(KIVSpecIterator* iterator) {
  const std::unique_ptr<KIVSpecIterator> owned(iterator);
  Names paths;
  for (KIVBaseUnknown_var each; iterator->Next(each) == S_OK;) paths.push_back(Node(each).Path());
  return paths;
}

double PlaceOf(const Node& assembly) {
  const Node place = assembly.At("places");
  double x = -1;
  if (place) place.Values()->GetDoubles(place.Key("position"), &x, 1);
  return x;
}

void SetPlace(const Node& assembly, double x) {
  // For an instance this is its copy of the place, so the number is stored for that instance and
  // the reference keeps its own.
  const Node place = assembly.At("places");
  const double position[] = {x, 0, 0};
  EXPECT_OK(place.Values()->SetDoubleList(place.Key("position"), position, 3));
}

std::string ViewOf(const Node& node) {
  if (!node) return "-";
  std::string view = "\n{" + node.Path() + " from " + Node(node->GetReference()).Path();
  if (node->GetDisplayName() != node->GetName()) view += node->GetDisplayName().ConvertToChar();
  if (!node->IsUpToDate()) view += " out of date";
  for (const KIVString& name : KIVIProperty_var(node.Get())->get_all_property_names()) {
    view += " $" + name;
  }
  if (KIVIExtendable_var(node.Get())->IsExtensionActive("Tag", nullptr)) view += " tagged";
  const std::unique_ptr<KIVListValKIVISpecAttrKey_var> keys(node.Values()->ListAttrKeys());
  for (const KIVISpecAttrKey_var& key : *keys) {
    // A single value counts as a list of size 0 or 1, so unset attributes drop out here.
    const int size = node.Values()->GetListSize(key);
    for (int position = 1; position <= size; ++position) {
      // Blank orphans in owned lists leave no trace in the text; in ValueText a pointer to one
      // reads as a dash.
      if (key->GetListType() == tk_specobject && IsBlankOrphan(node.At(key->GetName(), position)))
        continue;
      view += std::string(" ") + key->GetName() + "=" + ValueText(node, key, position);
    }
  }
  return view + "}";
}

void PumpLine::SetUp() {
  bolt = NewAssembly(boltDocument = NewDocument(PathOf("Bolt")), "Bolt");
  pump = NewAssembly(pumpDocument = NewDocument(PathOf("Pump")), "Pump");
  line = NewAssembly(lineDocument = NewDocument(PathOf("Line")), "Line");
  bolt1 = pump.Add("children", bolt, "Bolt.1");
  bolt2 = pump.Add("children", bolt, "Bolt.2");
  pump1 = line.Add("children", pump, "Pump.1");
  pump2 = line.Add("children", pump, "Pump.2");
}

void PumpLine::SaveAll() {
  // ASSERT_OK leaves this function at the first failure, so later documents stay unsaved, but the
  // calling test runs on.
  for (KIVDocument* document : {boltDocument, pumpDocument, lineDocument}) {
    ASSERT_OK(KIVDocumentServices::Save(document));
  }
}

KIVUnicodeString PumpLine::PathOf(const std::string& name) const {
  return folder.File(name + ".KIVProcess");
}
