/*
 * Turns a set of open documents and their products into one text, so that two states can be told
 * apart by what they print. It first gathers everything that points at something else, namely
 * publications, connections, links and context inputs, each with a name and a list of targets. The
 * text then puts the dumped structures first, the looks, shapes and flexibility of the products
 * next, and the pointers last. For a whole workshop it adds which documents are undone together.
 * The order of the output follows the order of the documents and products handed in.
 */
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/tests/Checks.h"

namespace {

std::string NameOfFeature(const KIVISpecObject_var& feature) {
  return feature->GetName().ConvertToChar();
}

// Adds nothing for a null connector or for one without a reference object, so the pointer stays in
// the list with fewer targets. The product of the pair may be null, which Describe prints as "?".
void AppendTarget(Pointer& pointer, const KIVIConnector_var& connector) {
  if (!connector) return;
  const KIVISpecObject_var face = connector->GiveReferenceObject();
  if (face) pointer.targets.emplace_back(connector->GiveAssociatedConnectable(), face);
}

void AppendPointersOf(const KIVIProduct_var& product, std::vector<Pointer>& pointers) {
  for (const KIVUnicodeString& name : PublicNamesOf(product)) {
    // The pointer goes into the list before its target is looked up. A publication that leads
    // nowhere is therefore still listed, with nothing behind its colon.
    pointers.push_back({PublicationOf(product, name),
                        "publication " + PathOf(product) + "!" + name.ConvertToChar(),
                        {}});
    AppendTarget(
        pointers.back(),
        KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(product)->GetPublishedObject(name)));
  }
  for (const KIVIConnection_var connection : ConnectionsOf(product)) {
    pointers.push_back(
        {connection, "connection " + PathOf(product) + "!" + NameOfFeature(connection), {}});
    for (const auto& connector : TakeList(connection->ListConnectors(nullptr))) {
      AppendTarget(pointers.back(), connector);
    }
  }
}

void AppendPointersOf(const TestDocument& document, std::vector<Pointer>& pointers) {
  for (const KIVIPrdLink_var link : MembersOf(document, "KIVIPrdLink")) {
    if (IsFamily(link) || IsCopy(link)) continue;
    pointers.push_back({link, "link " + NameOfFeature(link), {}});
    KIVILinkableObject_var face;
    KIVIProduct_var product;
    // A product link resolves to a product alone and leaves the face empty, so its target prints
    // as a bare path. The other types fill both.
    const HRESULT result = link->GetLinkType() == PRDLinkProduct
                               ? link->ResolveProduct(product.Out())
                               : link->Resolve(face.Out(), product.Out(), 0);
    // A link that fails to resolve, or resolves without a product, keeps its entry and gets no
    // target.
    if (SUCCEEDED(result) && product) pointers.back().targets.emplace_back(product, face);
  }
  // Contexts count from 1 up to and including the number that the root reports.
  for (int context = 1; context <= document.Root()->GetContextCount(); ++context) {
    KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
    (void)document.Root()->GetObjectsFromContext(context, list);
    for (const KIVIPrdContextInput_var input : inputs) {
      pointers.push_back({input, "input of " + NameOf(document.Root()), {}});
      KIVBaseUnknown_var target;
      KIVIProduct_var seenFrom;
      // The context itself is not used further. It must be found, though, before the object of the
      // input counts as a target.
      if (SUCCEEDED(input->GetContext(seenFrom.Out())) &&
          SUCCEEDED(input->GetObject(target.Out()))) {
        AppendTarget(pointers.back(), target);
      }
    }
  }
}

std::string LookOf(const KIVIProduct_var& product) {
  KIVVisPropertiesValues values;
  // Both properties are collected in the same values, and each is asked for with the group that
  // belongs to its type.
  for (const KIVVisPropertyType type : {KIVVisColor, KIVVisShow}) {
    Must(KIVIVisProperties_var(product)->GetPropertiesAtt(values, type, GroupOf(type)));
  }
  unsigned color = 0;
  (void)values.GetValue(KIVVisColor, color);
  // Colour 0 on a visible product gives no line. A hidden product gets one even with colour 0, as
  // in "Line has the colour 0, hidden".
  if (!color && !values.IsHidden()) return "";
  return PathOf(product) + " has the colour " + std::to_string(color) +
         (values.IsHidden() ? ", hidden\n" : "\n");
}

/// "Line/Pump.1 shows Hull by choice of Hull (Hull.KIVShape) Frame (Frame.KIVShape), else Frame".
/// Not the file of a part, which follows its number until it is saved, and undo renames no file.
std::string ShapesOf(const KIVIProduct_var& product) {
  const KIVIProductRep_var bag(product);
  std::string shown, all;
  // An inactive product has no shown shape, yet its representations are still listed. With a
  // single Hull its line reads "shows  of Hull (Hull.KIVShape), else Hull", with two blanks where
  // the name would be.
  if (KIVIPrdGhost_var(product)->IsActiveInStructure()) {
    (void)KIVIPrdActivation_var(product)->ShapeActivated();
    shown = bag->GetActiveName().ConvertToChar();
  }
  for (const KIVIPrsRep_var representation : PrdRepsIn(bag)) {
    all += std::string(" ") + KIVIPrdRepresentation_var(representation)->GetName().ConvertToChar();
    KIVListValKIVUnicodeString *paths = nullptr, *types = nullptr;
    // Both lists come back through pointers. The types are not needed and are deleted here, while
    // the paths are handed to TakeList.
    Must(representation->ListPaths(paths, types));
    delete types;
    for (const KIVUnicodeString& path : TakeList(paths)) {
      const std::string file = FileNameOf(path);
      // A path with any other ending prints as "(own)", which keeps the changing file name of a
      // part out of the text.
      all += file.ends_with(".KIVShape") ? " (" + file + ")" : " (own)";
    }
  }
  if (shown.empty() && all.empty()) return "";
  return PathOf(product) + " shows " + shown +
         (HasChosenItsShape(product) ? " by choice of" : " of") + all + ", else " +
         bag->GetDefaultName().ConvertToChar() + "\n";
}

/// Whether `user` has components made from `used`, but only in local assemblies that are placed
/// nowhere. One that was copied and then removed stays for the clipboard, until `user` is opened
/// again. Until then, the two documents are undone together.
bool IsUsedOnlyForClipboard(const TestDocument& user, const TestDocument& used) {
  return KIVSpecStructure::HasInstanceIn(used.Root(), user.Document()) &&
         std::ranges::none_of(AllBelow(user.Root()), [&](const KIVIProduct_var& product) {
           return product->GetReferenceProduct() == used.Root() &&
                  PrdReferenceDocumentOf(product->GetFatherProduct()) == user.Document();
         });
}

}  // namespace

std::vector<Pointer> ListPointers(const std::vector<TestDocument>& documents,
                                  const Products& products) {
  std::vector<Pointer> pointers;
  for (const KIVIProduct_var& product : products) AppendPointersOf(product, pointers);
  for (const TestDocument& document : documents) AppendPointersOf(document, pointers);
  // A path through an inactive component leads nowhere, but a link may still remember its target.
  for (Pointer& pointer : pointers) {
    // Only the targets go, not the pointers themselves. A target without a product stays, since
    // there is nothing that could be asked whether it is active.
    std::erase_if(pointer.targets, [](const auto& target) {
      return target.first && !KIVIPrdGhost_var(target.first)->IsActiveInStructure();
    });
  }
  return pointers;
}

std::string Describe(const std::vector<TestDocument>& documents, const Products& products) {
  std::string text;
  for (const TestDocument& document : documents) {
    KIVUnicodeString structure = document.Dump().c_str();
    // The dumped flag is taken out because the loop below tells flexibility in its own way, for
    // active products with children.
    structure.ReplaceAll(" flexible", "");
    text += structure.ConvertToChar();
  }
  for (const KIVIProduct_var& product : products) {
    // Flexibility is stored in the positions of the components, and told by an active one.
    if (KIVIBlockMovable_var(product)->IsSoft() &&
        KIVIPrdGhost_var(product)->IsActiveInStructure() && !ChildrenOf(product).empty()) {
      text += PathOf(product) + " is flexible\n";
    }
    text += LookOf(product) + ShapesOf(product);
  }
  for (const Pointer& pointer : ListPointers(documents, products)) {
    text += pointer.name + ":";
    for (const auto& [product, face] : pointer.targets) {
      // A face on a component prints as " Line/Pump.1!Face.2", a product alone as " Line/Pump.1",
      // and a face whose product is unknown as " ?!Face.2".
      text += " " + (product ? PathOf(product) : "?") + (face ? "!" + NameOfFeature(face) : "");
    }
    text += "\n";
  }
  return text;
}

std::string Describe(const Workshop& shop) {
  const std::vector<TestDocument> documents = shop.OpenDocuments();
  std::string text = Describe(documents, shop.AllProducts());
  if (shop.hasRing) return text;  // which of its links is refused depends on the order
  for (const TestDocument& document : documents) {
    // Both directions are asked, as the relation need not be mutual. Two documents that name each
    // other give two lines.
    for (const TestDocument& other : documents) {
      if (document.Document() != other.Document() &&
          document.Document()->IsDocForUndo(other.Document()) &&
          !IsUsedOnlyForClipboard(document, other)) {
        text += NameOf(document.Root()) + " is undone with " + NameOf(other.Root()) + "\n";
      }
    }
  }
  return text;
}
