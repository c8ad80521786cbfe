/*
 * Builds a small set of product documents on disk and in session, and lets tests save, close,
 * reopen and hide them, read them as text and pick among them at random. The handles in
 * `documents` outlast their documents: Document() is null once one is closed, so questions about
 * the session start from OpenDocuments. Windows are dropped before their documents are closed.
 * CloseAll does not call SaveAll, so changes that must last need that call first. Random choices
 * come from one generator, which BeginStep seeds anew from the seed and the step.
 */
#include "product/tests/Workshop.h"

#include "platform/document/KIVSession.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/testing/ShapeDocument.h"
#include "product/view/KIVAsmGraphAnd3DWindow.h"
#include "product/view/PrdViews.h"

namespace {

// Collects the texts of the children before its own line, so that they can be sorted as whole
// subtrees. The order inside a bag then does not show in the result.
std::string TextOf(const KIVRep& rep, const std::string& indent) {
  const std::string printed(rep.Print().ToUtf8());
  std::vector<std::string> children;
  const auto* const bag = dynamic_cast<const KIV3DBagRep*>(&rep);
  // A bag that stands for a shape is treated as a leaf, whatever lies in it.
  if (bag && !(rep.GetModelObject() && rep.GetModelObject()->IsAKindOf("SHAPE"))) {
    bag->ForEachChild(
        [&](const KIVRep& child) { children.push_back(TextOf(child, indent + "  ")); });
  }
  std::ranges::sort(children);
  // Keeps the first line of the print with its line break. The break must be there: without one,
  // npos + 1 is 0 and nothing of the print is left.
  std::string text = indent + printed.substr(0, printed.find('\n') + 1);
  for (const std::string& child : children) text += child;
  return text;
}

void ChooseTreeSettings(int hasProductsNode) {
  KIVICafTreeSettingAtt_var options;
  Must(GetKIVCafTreeSettingCtrl(IID_KIVICafTreeSettingAtt, options.OutVoid()));
  Must(options->SetAutomaticExpand(true));
  KIVSettingRepository::GetRepository("RerudovAridezudu")
      ->StoreSetting("TreeProductsNode", &hasProductsNode);
}

}  // namespace

Products AllBelow(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var below, *list = &below;
  (void)KIVIPrdGhost_var(product)->ListAllChildren(/*includeInactive=*/1, "KIVIProduct", list);
  return Products(below.begin(), below.end());
}

std::string PathOf(const KIVIProduct_var& product) {
  // Goes up to the root, which has no father and gives its bare name. For Bolt.2 the father yields
  // "Line/Pump.1", and "/Bolt.2" is put behind it.
  const KIVIProduct_var father = product->GetFatherProduct();
  return (father ? PathOf(father) + "/" : "") + NameOf(product);
}

std::string FileNameOf(const KIVUnicodeString& path) {
  return std::filesystem::path(path.ConvertToChar()).filename();
}

bool HasChosenItsShape(const KIVIProduct_var& product) {
  return KIVPrdRealPrivateServices::IsActivationStatePersistent(PrdMainBagFeatureOf(product));
}

std::vector<KIVUnicodeString> PublicNamesOf(const KIVIProduct_var& product) {
  KIVListValKIVUnicodeString names, *list = &names;
  KIVIPrdObjectPublisher_var(product)->ListPublicationNames(list);
  return {names.begin(), names.end()};
}

KIVISpecObject_var PublicationOf(const KIVIProduct_var& product, const KIVUnicodeString& name) {
  KIVISpecObject_var publication;
  int hint = 0;
  KIVIPrdObjectPublisher_var(product)->GetPublication(name, publication.Out(), hint);
  return publication;
}

KIVListValKIVBaseUnknown_var ConnectionsOf(const KIVIProduct_var& product) {
  const KIVIPrdDiscipline_var discipline = product->GetDiscipline("ASMGEOMETRY", false);
  KIVListValKIVBaseUnknown_var* connections = nullptr;
  if (discipline) (void)discipline->ListConnections(connections, nullptr);
  // Without the discipline the pointer is still null when TakeList gets it.
  return TakeList(connections);
}

KIVListValKIVBaseUnknown_var MembersOf(const TestDocument& document, const char* interfaceName) {
  KIVListValKIVBaseUnknown_var members;
  // Copied into the platform's own list type, whose first element the callers take with [1].
  for (const auto& member : document.Container()->ListMembersHere(interfaceName)) {
    members.Append(member);
  }
  return members;
}

void TellViews(const KIVIProduct_var& product, KIVVisPropertyType type) {
  KIVVisPropertiesValues values;
  // Reads the values as they are now and sends these along, so the call belongs after the change.
  Must(KIVIVisProperties_var(product)->GetPropertiesAtt(values, type, GroupOf(type)));
  KIVIModelEvents_var(product)->Dispatch(
      KIVModifyVisProperties(product, KIVPathElement(product), GroupOf(type), type, values));
}

Window::Window(const KIVIProduct_var& shown) : root(shown), document(PrdDocumentOf(shown)) {
  if (KIVApplicationFrame::GetFrame()) {
    // With a frame the editor's window brings its own tree and viewer, and m_tree and m_viewpoint
    // stay unused.
    KIVFrmEditor* const editor = KIVIEditor_var(document)->GetEditor();
    m_framed = KIVAsmGraphAnd3DWindow_var::Adopt(CreateLWX(editor, "", root, nullptr));
  } else {
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(root));
    KIVPathElement path(root);
    Must(KIVVisManager::GetVisManager()->AttachTo(&path, &m_viewpoint));
    m_tree.GetController()->SetDepth(-1);
    m_tree.AddRoot(root);
  }
  Tree();
}

Window::~Window() {
  if (m_framed) {
    // The viewpoint was attached and the root registered only without a frame, so there is nothing
    // of that to take back here.
    m_framed->DeleteWindow();
    return;
  }
  KIVVisManager::GetVisManager()->Detach(&m_viewpoint);
  (void)KIVPrdServicesUI::RemoveRootVisualizedProduct(root);
}

KIVUnicodeString Window::Tree() {
  return (m_framed ? *m_framed->GetGraphViewer() : m_tree).Print();
}

std::string Window::Scene() const {
  // The viewer is brought up to date first, since the bag is read directly below.
  if (m_framed) KIV3DViewer_var(m_framed->GetGraphicViewer())->Update();
  // A component that is not loaded may have an empty bag, or none.
  const auto* const bag = dynamic_cast<KIV3DBagRep*>(KIVI3DGeoVisu_var(root)->GiveRep());
  return bag && bag->GetNbChildren() > 0 ? TextOf(*bag, "") : "";
}

// The header derives the switches from the seed. Seed 10 gives no cache (10 % 3 is 1), a window
// (10 % 4 is 2) and a ring (10 % 11 is 10), and below it also sets the products node (10 % 5 is
// 0).
Workshop::Workshop(unsigned chosenSeed, bool withCache, bool withWindow, bool withRing)
    : seed(chosenSeed), hasCache(withCache), hasWindow(withWindow), hasRing(withRing) {
  const TestAssembly line("Line"), cell("Cell"), pump("Pump");
  const TestPart bolt("Bolt"), nut("Nut"), bracket("Bracket");
  // Tests rely on this order: documents[5] is the nut. The diary is not among them, so saving and
  // opening treat it separately.
  documents = {plant, line, cell, pump, bolt, nut, bracket};
  for (const TestDocument& document : documents) m_held.emplace_back(document.Document());
  for (const TestPart& part : {bolt, nut, bracket}) {
    const KIVILinkableObject_var face =
        KIVShapeServices::FindElement(part.AddBox(1, 2, 3), "Face.1");
    KIVIPrdObjectPublisher_var(part.Root())
        ->Publish("Head", part.Root()->AddConnector(face, nullptr));
  }
  // The pump ends up in two places below the plant, Pump.1 and Line.1/Pump.1, so a change in it
  // shows in both. The cell stays empty unless there is a ring.
  pump.Add(pump.Root(), bolt);
  pump.Add(pump.Root(), nut);
  line.Add(line.Root(), pump);
  line.Add(line.Root(), bracket);
  plant.Add(plant.Root(), line);
  plant.Add(plant.Root(), pump);
  plant.Add(plant.Root(), cell);
  diary.Add(diary.Root(), "Clock");
  for (const char* name : {"Hull", "Frame"}) {
    shapes.push_back(folder.File(std::string(name) + ".KIVShape"));
    // The products refer to the shape by its path, so its document can leave the session before
    // they get it.
    Must(KIVDocumentServices::Remove(NewShapeDocument(shapes.back())));
    pump.Root()->AddShapeRepresentation("KIVShape", shapes.back(), name);
  }
  // The files must exist before the ring is made, which reads and rewrites them.
  SaveAll();
  if (hasRing) LetContainEachOther(cell, pump);

  ChooseTreeSettings(seed % 5 == 0);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(hasCache);
  // What is in session was loaded before the cache mode was set, and making a ring leaves
  // everything closed. Both cases need a fresh start from the files.
  if (hasCache || hasRing) {
    CloseAll();
    OpenAll();
  }
  // Does nothing if OpenAll has already made the window.
  OpenWindow();
}

/// As when two people have saved them, each without the other's change.
void Workshop::LetContainEachOther(const TestAssembly& first, const TestAssembly& second) {
  // Both files are made to name each other although neither addition meets a ring. With cell and
  // pump: the cell takes the pump and its new file is remembered, the old file is put back, the
  // pump takes that old cell, and at last the new cell file returns.
  const std::string name = FileNameOf(first.Path()), before = folder.Read(name);
  first.Add(first.Root(), second);
  SaveAll();
  const std::string changed = folder.Read(name);
  // The session must let go of the first assembly before its file is exchanged, or the second
  // would take in the changed one.
  CloseAll();
  folder.Write(name, before);
  TestAssembly::Open(second.Path());
  second.Add(second.Root(), TestAssembly::Open(first.Path()));
  second.Save(folder);
  CloseAll();
  folder.Write(name, changed);
}

std::vector<TestDocument> Workshop::OpenDocuments() const {
  std::vector<TestDocument> open = documents;
  std::erase_if(open, [](const TestDocument& document) { return !document.Document(); });
  return open;
}

// A component turns up once for every open root it lies below. With all open and no ring, the bolt
// in the pump is listed as Pump/Bolt.1, Line/Pump.1/Bolt.1, Plant/Pump.1/Bolt.1 and
// Plant/Line.1/Pump.1/Bolt.1.
Products Workshop::AllProducts() const {
  Products all;
  for (const TestDocument& document : OpenDocuments()) {
    all.push_back(document.Root());
    std::ranges::copy(AllBelow(document.Root()), std::back_inserter(all));
  }
  return all;
}

std::string Workshop::Missing() const {
  // A set, because the same file may be missed by several components. It also fixes the order of
  // the names.
  std::set<std::string> names;
  for (const KIVUnicodeString& shape : shapes) {
    if (!KIVDocumentServices::GetDocumentInSession(shape)) names.insert(FileNameOf(shape));
  }
  for (const TestDocument& document : documents) {
    if (!document.Document()) names.insert(FileNameOf(document.Path()));
  }
  for (const KIVIProduct_var& product : AllProducts()) {
    if (product->GetReferenceProduct()) continue;
    const KIVUnicodeString path = KIVPrdReferencePath(product);
    if (!KIVDocumentServices::GetDocumentInSession(path)) names.insert(FileNameOf(path));
  }
  std::string text;
  for (const std::string& name : names) text += " " + name;
  return text;
}

std::string Workshop::Modes() const {
  std::string modes;
  if (!hasCache) return modes;
  for (KIVIProduct_var product : AllProducts()) {
    // New for each product: the result of the call is ignored, and the mode of the product before
    // must not be repeated.
    KIVUnicodeString mode;
    (void)KIVPrdWorkModeServices::CurrentWorkMode(mode, product);
    modes += mode.ConvertToChar();
  }
  for (const std::string& name : away) modes += " without " + name;
  return modes;
}

// The number is the x coordinate of the diary's clock, which SetVersion moves: version 7 puts it
// at 7 0 0.
int Workshop::Version() const {
  const KIVIMovable_var clock = diary.Find("Clock.1");
  KIVMathVector shift;
  clock->GetPosition(nullptr).GetVector(shift);
  return int(shift.GetX());
}

void Workshop::SetVersion(int version) { Place(diary.Find("Clock.1"), version, 0, 0); }

void Workshop::TellViewsOfLooks() const {
  for (const auto& [product, type] : painted) {
    if (!product->IsNull()) TellViews(product, type);
  }
}

void Workshop::LetIntruderJoin() {
  (void)SendIntruderAway();
  // From 1 to 12. Drawn even if the intruder is not to throw, so that the later choices of the
  // step stay the same.
  const int calls = 1 + Below(12);
  intruder = KIVNew<Intruder>(intrudersThrow ? calls : std::numeric_limits<int>::max());
  KIVListPtrKIVDocument open;
  for (const TestDocument& document : OpenDocuments()) open.Append(document.Document());
  intruder->Join(std::move(open));
}

bool Workshop::SendIntruderAway() {
  // The member is emptied before Leave is called, while the local handle keeps the object alive
  // until HasThrown has been asked.
  const Intruder_var leaving = std::exchange(intruder, nullptr);
  if (leaving) leaving->Leave();
  return leaving && leaving->HasThrown();
}

void Workshop::BeginStep(int step) {
  m_step = step;
  m_namesInStep = 0;
  // Seed 2 and step 3 give 2021. The numbers of a step do not depend on how many the steps before
  // have drawn.
  m_random.seed(seed * 1009 + step);
  story += "\n" + std::to_string(step) + ":";
}

KIVIProduct_var Workshop::Any(const Products& products,
                              const std::function<bool(const KIVIProduct_var&)>& fits) {
  // One draw, however many products there are, so the draws that follow do not shift with their
  // number.
  const std::string salt = std::to_string(m_random());
  KIVIProduct_var chosen;
  std::size_t best = 0;
  for (const KIVIProduct_var& product : products) {
    const std::size_t lot = std::hash<std::string>()(salt + PathOf(product));
    // The highest hash wins. If a product that was not chosen disappears, the choice stays, which
    // an index into the list would not achieve.
    if (lot < best || (fits && !fits(product))) continue;
    best = lot;
    chosen = product;
  }
  Note(chosen ? PathOf(chosen) : "(none)");
  return chosen;
}

KIVUnicodeString Workshop::NewName() {
  // In step 12 the names are N12a, N12b and so on, with letters for 26 names.
  return ("N" + std::to_string(m_step) + char('a' + m_namesInStep++)).c_str();
}

void Workshop::Note(const std::string& words) { story += " " + words; }

void Workshop::SaveAll() {
  diary.Save(folder);
  for (const TestDocument& document : OpenDocuments()) document.Save(folder);
  // A duplicate stays open, and is undone, when the assembly that holds it has been closed.
  for (KIVDocument* const left : KIVSession::GetPtrSession()->GetDocuments()) {
    if (left->IsSaved() && left->GetDirty()) Must(KIVDocumentServices::Save(left));
  }
}

void Workshop::CloseAll() {
  // The windows go first: their destructor still needs the root and its document.
  window.reset();
  secondWindow.reset();
  CloseAllDocuments();
}

void Workshop::Open(const TestDocument& document) {
  if (!IsAway(document.Path())) TestAssembly::Open(document.Path());
}

void Workshop::OpenAll() {
  Open(diary);
  // With the cache, the parts stay in their files.
  for (const TestDocument& document : documents) {
    if (!hasCache || std::string(document.Path().ConvertToChar()).ends_with("Product"))
      Open(document);
  }
  OpenWindow();
}

void Workshop::OpenWindow() {
  if (hasWindow && !window && plant.Document()) window = std::make_unique<Window>(plant.Root());
}

std::vector<std::unique_ptr<Window>*> Workshop::Windows() {
  std::vector<std::unique_ptr<Window>*> open;
  // Hands out pointers to the two members, so that a caller can reset a window and not just look
  // at it.
  for (auto* const each : {&window, &secondWindow}) {
    if (*each && (*each)->document->IsNull()) each->reset();  // it goes with its document
    if (*each) open.push_back(each);
  }
  return open;
}

bool Workshop::IsOnView(const KIVDocument* document) {
  return std::ranges::any_of(Windows(),
                             [&](const auto* each) { return (*each)->document == document; });
}

void Workshop::HideFile(const TestDocument& document) {
  const std::filesystem::path path = document.Path().ConvertToChar();
  std::filesystem::rename(path, path.string() + ".away");
  // Stored without the suffix, as IsAway and BringFileBack expect it.
  away.insert(path.filename());
}

bool Workshop::BringFileBack() {
  if (away.empty()) return false;
  // A copy, since erasing destroys the element. The first by alphabet comes back, not the one
  // hidden first.
  const std::string name = *away.begin();
  const std::string path = folder.File(name).ConvertToChar();
  std::filesystem::rename(path + ".away", path);
  away.erase(name);
  Note(name);
  return true;
}

bool IsCopy(const KIVISpecObject_var& feature) {
  const KIVISpecObject_var reference = feature->GetReference();
  return reference && reference->GetFather();
}
