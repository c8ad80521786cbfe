// The commands that change documents. Each runs inside a transaction.

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIPrdComponentFather.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/tests/GraphDecoder.h"
#include "product/tests/Steps.h"

namespace {

/// Beyond this the structures only shrink, so that a step stays quick.
constexpr std::size_t kMostProducts = 45;

// This and the following predicates serve as filters for Workshop::Any. Those that need the
// reference test IsLoaded first, so that a component whose reference is missing is turned down
// before anything is asked of it.
bool IsLoaded(const KIVIProduct_var& product) { return product->GetReferenceProduct() != nullptr; }
// A root has no father. Remove and replace steps reach through GetFatherProduct without a further
// test, so they must draw from components.
bool IsComponent(const KIVIProduct_var& product) { return product->GetFatherProduct() != nullptr; }
bool IsPart(const KIVIProduct_var& product) {
  return IsLoaded(product) && KIVPrdIsAProductFromKIVPart(product);
}
// Not the plain opposite of IsPart: a product that is not loaded is neither a part nor an
// assembly.
bool IsAssembly(const KIVIProduct_var& product) { return IsLoaded(product) && !IsPart(product); }
bool IsActive(const KIVIProduct_var& product) {
  return KIVIPrdGhost_var(product)->IsActiveInStructure();
}
bool IsActivePart(const KIVIProduct_var& product) { return IsPart(product) && IsActive(product); }
// Guarantees at least one public name, which AnyPublicName relies on.
bool Publishes(const KIVIProduct_var& product) {
  return IsLoaded(product) && IsActive(product) && !PublicNamesOf(product).empty();
}

KIVIProduct_var AnyComponent(Workshop& shop) { return shop.Any(shop.AllProducts(), IsComponent); }

Products Roots(const Workshop& shop) {
  Products roots;
  for (const TestDocument& document : shop.OpenDocuments()) roots.push_back(document.Root());
  return roots;
}

// Null when 45 products exist already or no assembly is loaded, and the step that asked then gives
// up. The count is taken before the insertion. With 44 products an assembly may still go in with
// all its components, so the limit can be passed once.
KIVIProduct_var AnyFatherWithRoom(Workshop& shop) {
  const Products all = shop.AllProducts();
  return all.size() < kMostProducts ? shop.Any(all, IsAssembly) : nullptr;
}

/// Nobody can see that an insertion closes a circle through a document that is missing.
bool SeesCircles(const Workshop& shop) {
  // The missing files are searched as text. A missing file of another type does not matter here,
  // as the search is for assemblies.
  return shop.Missing().find(".KIVProduct") == std::string::npos;
}

// Loaded parts are welcome at any time. Assemblies must have fewer than 12 products below them,
// and come into question only while circles can be seen and there is room. Both of these are
// worked out once, before the products are filtered.
KIVIProduct_var AnyToInsert(Workshop& shop, const Products& products) {
  const bool takesAssembly = SeesCircles(shop) && shop.AllProducts().size() < kMostProducts;
  return shop.Any(products, [&](const KIVIProduct_var& each) {
    return IsPart(each) || (takesAssembly && IsLoaded(each) && AllBelow(each).size() < 12);
  });
}

// Needs at least one name. Below(n) gives a number from 0 to n - 1, which fits the vector as it
// is. The choice is noted, so that the record of the step tells which name was taken.
KIVUnicodeString AnyOf(Workshop& shop, const std::vector<KIVUnicodeString>& names) {
  const KIVUnicodeString name = names[shop.Below(names.size())];
  shop.Note(name.ConvertToChar());
  return name;
}

KIVUnicodeString AnyPublicName(Workshop& shop, const KIVIProduct_var& product) {
  return AnyOf(shop, PublicNamesOf(product));
}

KIVILinkableObject_var AnyFace(Workshop& shop, const KIVIProduct_var& part) {
  // Below(3) gives 0 to 2, so the name is one of Face.1, Face.2 and Face.3.
  const std::string name = "Face." + std::to_string(1 + shop.Below(3));
  shop.Note(name);
  KIVDocument* const document = PrdDocumentOf(part->GetReferenceProduct());
  // The list counts from 1, so this is the first shape in the document of the part. The document
  // is reached through the reference, as the component itself may be stored in another one.
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(document)[1];
  return KIVShapeServices::FindElement(box, name.c_str());
}

/// On a face of a part at or below `top`, stored or virtual; empty when there is no part.
KIVIConnector_var AnyConnector(Workshop& shop, const KIVIProduct_var& top) {
  // When `top` is itself a part, it is taken without a look at the parts below. Otherwise the part
  // must be active in the structure.
  const KIVIProduct_var part = IsPart(top) ? top : shop.Any(AllBelow(top), IsActivePart);
  if (!part) return nullptr;
  const KIVILinkableObject_var face = AnyFace(shop, part);
  // On `top` itself the connector is a stored one. On a part further down, 1 and 2 give a stored
  // connector and 0 a virtual one.
  if (part == top || shop.Below(3)) return part->AddConnector(face, nullptr);
  shop.Note("virtual");
  KIVIConnector_var connector;
  Must(KIVIPrdVConnectors_var(part)->RetrieveConnector(connector.Out(), face, 4));
  return connector;
}

KIVBaseUnknown_var AnyMember(Workshop& shop, const char* interfaceName) {
  KIVListValKIVBaseUnknown_var members;
  for (const TestDocument& each : shop.OpenDocuments()) {
    members.Append(MembersOf(each, interfaceName));
  }
  // Several documents may list the same member. Without this it would be drawn more often than the
  // others.
  members.RemoveDuplicates();
  std::vector<KIVISpecObject_var> stored(members.begin(), members.end());
  // The same members are left out as in the listing of links for the description, so a step
  // changes what the description shows.
  std::erase_if(stored,
                [](const KIVISpecObject_var& each) { return IsCopy(each) || IsFamily(each); });
  if (stored.empty()) return nullptr;
  const KIVISpecObject_var member = stored[shop.Below(stored.size())];
  shop.Note(member->GetName().ConvertToChar());
  return member;
}

// Copies the names into a vector, which counts from 0. AnyOf and the call of back() in RemoveShape
// build on that.
std::vector<KIVUnicodeString> ShapeNamesOf(const KIVIProduct_var& product) {
  KIVListValKIVUnicodeString* names = nullptr;
  (void)product->ListShapeRep(names);
  const KIVListValKIVUnicodeString all = TakeList(names);
  return {all.begin(), all.end()};
}

// Structure

bool AddInstance(Workshop& shop) {
  const KIVIAProducts_var father = AnyFatherWithRoom(shop);
  // Three of the four numbers take the root of an open document, the fourth any product in the
  // structure, which may be a component or a local product.
  const KIVIAProduct_var reference =
      AnyToInsert(shop, shop.Below(4) ? Roots(shop) : shop.AllProducts());
  KIVIAProduct_var added;
  return father && reference && SUCCEEDED(father->AddComponent(reference, added.Out()));
}

bool AddLocalProduct(Workshop& shop) {
  const KIVIProduct_var father = AnyFatherWithRoom(shop);
  // A new name is asked for only when there is a father to put the product in.
  return father && TestAssembly::Add(father, shop.NewName());
}

bool Remove(Workshop& shop) {
  const KIVIProduct_var component = AnyComponent(shop);
  if (component) TestAssembly::Remove(component);
  // Tests whether a component was drawn. The handle stays set after the removal, although the
  // component has left its father.
  return component != nullptr;
}

bool Replace(Workshop& shop) {
  const KIVIProduct_var old = AnyComponent(shop);
  const KIVIAProduct_var reference = AnyToInsert(shop, Roots(shop));
  if (!old || !reference) return false;
  // The automation interfaces take -1 for true and 0 for false. One number of four replaces all
  // instances, the others just this one.
  const short allInstances = shop.Below(4) ? 0 : -1;
  if (allInstances) shop.Note("everywhere");
  KIVIAProduct_var successor;
  return SUCCEEDED(
      KIVIAProducts_var(old->GetFatherProduct())
          ->ReplaceProduct(KIVIAProduct_var(old), reference, allInstances, successor.Out()));
}

/// By one of the files that hold a shape alone.
bool ReplaceByShape(Workshop& shop) {
  const KIVIProduct_var old = AnyComponent(shop);
  if (!old) return false;
  // Needs at least one file in the workshop's list of shapes.
  const KIVUnicodeString file = shop.shapes[shop.Below(shop.shapes.size())];
  const short allInstances = shop.Below(2) ? 0 : -1;
  if (allInstances) shop.Note("everywhere");
  KIVIAProduct_var successor;
  return SUCCEEDED(
      KIVIAProducts_var(old->GetFatherProduct())
          ->ReplaceComponent(KIVIAProduct_var(old), file, allInstances, successor.Out()));
}

/// Several at once, as programs do it. Some may be refused.
bool AddSeveral(Workshop& shop) {
  const KIVIPrdComponentFather_var father = AnyFatherWithRoom(shop);
  KIVListValKIVBaseUnknown_var references, added;
  for (unsigned left = 1 + shop.Below(3); left > 0; --left) {
    // A draw that finds nothing is skipped, so the list may end up shorter than planned or empty.
    // The same product may come twice and then gives two components, unlike in AnySelection.
    if (const KIVIProduct_var one = AnyToInsert(shop, Roots(shop))) references.Append(one);
  }
  if (!father || references.IsEmpty()) return false;
  // One refused reference must not stop the rest, so the result of the call is not looked at. What
  // counts is `added`, which is passed on to the father in the notification.
  const auto info = KIVNew<KIVPrdComponentAdditionInfo>(0, /*continueIfError=*/1);
  (void)father->AddComponents(references, added, *info);
  return SUCCEEDED(father->NotifyComponentsAdded(added));
}

/// A local product gets a document of its own, and so can go into other assemblies too.
bool Share(Workshop& shop) {
  const KIVIPrdReferenceDocStatus_var local =
      shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
        // Local means that the reference is loaded but is not the root product of a document.
        return IsLoaded(each) && !KIVPrdIsItARootProduct(each->GetReferenceProduct());
      });
  KIVIProduct_var root;
  // Externalize must return S_OK itself. Another success code, such as S_FALSE, ends the step
  // here, and `root` is not used.
  if (!local || !SeesCircles(shop) || local->Externalize(root) != S_OK) return false;
  // Drawn after Externalize, so that the choice is made from the structure as it stands then.
  const KIVIAProducts_var father = AnyFatherWithRoom(shop);
  KIVIAProduct_var added;
  return father && SUCCEEDED(father->AddComponent(KIVIAProduct_var(root), added.Out()));
}

bool CopyAndPaste(Workshop& shop, const char* format, bool isCut) {
  // AnyToInsert has already ruled out an assembly while circles cannot be seen, so there is no
  // further test of that here.
  const KIVIProduct_var source = AnyToInsert(shop, shop.AllProducts());
  const KIVIProduct_var target = AnyFatherWithRoom(shop);
  if (!source || !target) return false;
  if (FAILED(isCut ? KIVSpecClipboard::Cut({source}) : KIVSpecClipboard::Copy({source}))) {
    return false;
  }
  KIVListValKIVBaseUnknown_var pasted;
  // The target may lie inside the source, and a cut then takes it along. It is therefore asked
  // again whether it still exists before anything is pasted into it.
  return !target->IsNull() && SUCCEEDED(KIVSpecClipboard::Paste(target, format, pasted));
}

/// From below a component, with the places that its own components have there.
bool CopyFlexible(Workshop& shop) {
  const KIVIProduct_var source = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    // The source must have a father that is itself a component, so it lies at least two levels
    // below a root. It needs a component of its own to move, and is kept to fewer than 12 products
    // like any inserted assembly.
    return IsComponent(each) && IsComponent(each->GetFatherProduct()) && IsAssembly(each) &&
           each->GetChildrenCount() > 0 && AllBelow(each).size() < 12;
  });
  const KIVIProduct_var target = AnyFatherWithRoom(shop);
  // The source was not drawn through AnyToInsert, so whether circles can be seen has to be tested
  // here.
  if (!source || !target || !SeesCircles(shop)) return false;
  // The order matters. The assembly is made flexible first, then its first component is moved by 1
  // to 50, and only then is it copied, so that the copy has a place of its own to carry.
  KIVIBlockMovable_var(source)->MakeSoftAssembly(nullptr);
  Place(ChildrenOf(source)[0], 1 + shop.Below(50), 0, 0);
  Must(KIVSpecClipboard::Copy({source}));
  KIVListValKIVBaseUnknown_var pasted;
  // The same two formats as in the table of steps below, where they stand for "copy and paste" and
  // "copy and paste as new".
  const char* const format = shop.Below(2) ? "KIVProdCont" : "KIVSpecBreakLink";
  shop.Note(format);
  return SUCCEEDED(KIVSpecClipboard::Paste(target, format, pasted));
}

/// Also one that lies in another.
KIVListValKIVBaseUnknown_var AnySelection(Workshop& shop) {
  KIVListValKIVBaseUnknown_var selection;
  for (unsigned left = 1 + shop.Below(3); left > 0; --left) {
    if (const KIVIProduct_var one = AnyToInsert(shop, shop.AllProducts())) selection.Append(one);
  }
  selection.RemoveDuplicates();
  return selection;
}

/// For a paste in a later step.
bool Copy(Workshop& shop) {
  const KIVListValKIVBaseUnknown_var selection = AnySelection(shop);
  return !selection.IsEmpty() && SUCCEEDED(KIVSpecClipboard::Copy(selection));
}

bool Cut(Workshop& shop) {
  const KIVListValKIVBaseUnknown_var selection = AnySelection(shop);
  return !selection.IsEmpty() && SUCCEEDED(KIVSpecClipboard::Cut(selection));
}

/// What the clipboard holds from whenever.
bool Paste(Workshop& shop) {
  const KIVIProduct_var target = AnyFatherWithRoom(shop);
  // Nothing is known here about what the clipboard holds. It may be an assembly, so no paste is
  // tried while circles cannot be seen.
  if (!target || !SeesCircles(shop)) return false;
  KIVListValKIVBaseUnknown_var pasted;
  const char* const format = std::array{"KIVProdCont", "KIVSpecBreakLink"}[shop.Below(2)];
  shop.Note(format);
  return SUCCEEDED(KIVSpecClipboard::Paste(target, format, pasted));
}

/// Another system describes a new assembly that holds a document, and may want that document in the
/// place of a component.
bool Merge(Workshop& shop) {
  const KIVIProduct_var father = shop.Any(Roots(shop), IsAssembly);
  const KIVIProduct_var loaded = AnyToInsert(shop, Roots(shop));
  // The merge can add two levels at once, the new assembly and the document in it, so the limit on
  // the structure is tested here too.
  if (!father || !loaded || shop.AllProducts().size() >= kMostProducts) return false;

  KIVPrdGraph graph(kTestGraph);
  KIVPrdReferenceNode *root = nullptr, *frame = nullptr, *document = nullptr;
  KIVPrdInstanceNode* node = nullptr;
  // The root node bears the name of the father, so that the graph describes an assembly that is
  // already open.
  Must(graph.CreateRootNode(NameOf(father).c_str(), root));
  Must(graph.CreateReferenceNode(shop.NewName().ConvertToChar(), 1, frame, 1, ""));
  Must(graph.CreateReferenceNode("loaded", 0, document, 1, ""));
  // Makes an instance of `reference` under the node `below`. Each call overwrites `node`, which
  // serves just to add the path index.
  const auto place = [&](const KIVUnicodeString& name, KIVPrdReferenceNode* reference,
                         KIVPrdReferenceNode* below) {
    Must(graph.CreateInstanceNode(name.ConvertToChar(), reference, below, node));
    node->AddPathIndex(1);  // it is shown
  };
  place(shop.NewName(), frame, root);
  place(shop.NewName(), document, frame);
  // The graph built so far is father, new assembly, document. If the father has children, the
  // document is also placed directly under the root with the name of one of them. For a child
  // Pump.1 the graph then asks for the loaded document under the name Pump.1.
  if (const KIVIProduct_var old = shop.Any(ChildrenOf(father))) {
    place(NameOf(old).c_str(), document, root);
  }

  return MergeGraph(graph, KIVISpecObject_var(father)->GetFeatContainer(),
                    [&](KIVPrdReferenceNode*) { return loaded; });
}

// Names, places and looks

bool RenameInstance(Workshop& shop) {
  const KIVIProduct_var component = AnyComponent(shop);
  if (!component) return false;
  // One of two ways to rename. The other goes through the stored first instance of the component,
  // which offers a renaming of its own.
  if (shop.Below(2)) return SUCCEEDED(KIVIAProduct_var(component)->SetName(shop.NewName()));
  shop.Note("with impacts");
  const KIVIPrdHandleImpactsOnInstance_var stored =
      KIVPrdPrivateServices::PrdGiveFirstInstance(component);
  return SUCCEEDED(stored->RenameInstance(shop.NewName()));
}

bool RenameReference(Workshop& shop) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts(), IsLoaded);
  if (!product) return false;
  // The part number belongs to the reference, so the new one holds for all components made from
  // it. Of the two ways to set it, the first reports whether it worked, and the second is taken as
  // done.
  const KIVIProduct_var reference = product->GetReferenceProduct();
  if (shop.Below(2))
    return SUCCEEDED(KIVIPrdProperties_var(reference)->SetPartNumber(shop.NewName()));
  reference->SetPartNumber(shop.NewName());
  return true;
}

bool Move(Workshop& shop) {
  const KIVIMovable_var component = AnyComponent(shop);
  if (!component) return false;
  // A shift of 1 to 50 along the first axis. It is never 0, so the component ends up away from the
  // origin.
  const KIVMathTransformation position({}, {1.0 + shop.Below(50), 0, 0});
  KIVIProduct_var holder;
  (void)KIVPrdModelServices::GetRightMovableProduct(KIVIProduct_var(component), holder.Out());
  // Giving a copy in a rigid block a position of its own is for programs: it redraws no node.
  if (shop.hasWindow && !holder) return false;
  // With a window, a component that is not its own holder is moved by its absolute position in
  // every case. Without a window, or when it is its own holder, either of the two ways may be
  // drawn.
  if ((shop.hasWindow && holder != component) || shop.Below(2)) {
    return SUCCEEDED(component->SetAbsPosition(position));
  }
  shop.Note("against its father");
  return SUCCEEDED(component->SetPosition(position, nullptr));
}

bool Reorder(Workshop& shop) {
  const KIVIProduct_var component = AnyComponent(shop);
  // Places count from 1, so this asks for the first, second or third. Whether the component has
  // that many siblings is not tested here, and a refusal makes the step return false.
  return component &&
         SUCCEEDED(KIVPrdPrivateServices::ChangePosition(component, 1 + int(shop.Below(3))));
}

bool MakeFlexible(Workshop& shop) {
  const KIVIBlockMovable_var block = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    // A root is left out because it stands in no father, and so has no place in which its
    // components could deviate.
    return IsComponent(each) && IsAssembly(each);
  });
  if (block) block->MakeSoftAssembly(nullptr);
  return block != nullptr;
}

bool MakeRigid(Workshop& shop) {
  // Only a flexible product is drawn, so the step returns false when there is none.
  const KIVIBlockMovable_var block = shop.Any(
      shop.AllProducts(), [](const KIVIBlockMovable_var& each) { return each->IsSoft() != 0; });
  if (block) block->MakeRigidAssembly(nullptr);
  return block != nullptr;
}

bool Deactivate(Workshop& shop) {
  const KIVIPrdGhost_var component = AnyComponent(shop);
  return component && SUCCEEDED(component->Deactivate());
}

bool Activate(Workshop& shop) {
  const KIVIPrdGhost_var component =
      shop.Any(shop.AllProducts(), [](const KIVIPrdGhost_var& each) { return !each->IsActive(); });
  return component && SUCCEEDED(component->Activate());
}

// Any product will do, a root or an inactive component included. The value is set first and the
// views are told afterwards. The pair is also kept in `painted`, so the workshop knows later which
// products were given which property.
bool Paint(Workshop& shop, KIVVisPropertyType type, unsigned value) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts());
  if (!product) return false;
  KIVVisPropertiesValues values;
  values.SetValue(type, value);
  Must(KIVIVisProperties_var(product)->SetPropertiesAtt(values, type, GroupOf(type)));
  TellViews(product, type);
  shop.painted.emplace_back(product, type);
  return true;
}

// Shapes

bool HasShapes(const KIVIProduct_var& product) {
  return IsLoaded(product) && !ShapeNamesOf(product).empty();
}

KIVUnicodeString AnyShapeName(Workshop& shop, const KIVIProduct_var& product) {
  return AnyOf(shop, ShapeNamesOf(product));
}

/// One of its own for a part, or a document that others may show too.
bool AddShape(Workshop& shop) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts(), IsLoaded);
  if (!product) return false;
  // An assembly skips this branch and gets a shape from a file. A part takes either way.
  if (IsPart(product) && shop.Below(2)) {
    shop.Note("of its own");
    const KIVISpecObject_var part = product->GetReferenceProduct();
    const double size[] = {1, 1, 1};
    KIVISpecObject_var box;
    // The box is created in the container of the part's reference, so the shape lies in the part's
    // own document before it is added as a representation.
    Must(KIVShapeServices::MakeBox(part->GetFeatContainer(), "Box", size, box));
    // These calls report success as 1. SUCCEEDED would not do, since it also accepts 0.
    return product->AddShapeRepresentation(KIVILinkableObject_var(box), shop.NewName()) == 1;
  }
  const KIVUnicodeString file = shop.shapes[shop.Below(shop.shapes.size())];
  shop.Note(std::filesystem::path(file.ConvertToChar()).stem());
  return product->AddShapeRepresentation("KIVShape", file, shop.NewName()) == 1;
}

/// A part keeps its first one, whose faces others point at.
bool RemoveShape(Workshop& shop) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    // A part needs two shapes before it loses one. An assembly may lose its last.
    return HasShapes(each) && (!IsPart(each) || ShapeNamesOf(each).size() > 1);
  });
  if (!product) return false;
  // Taking the last name in the list leaves the first shape in place, which AnyFace needs for its
  // faces.
  const KIVUnicodeString name = ShapeNamesOf(product).back();
  shop.Note(name.ConvertToChar());
  Must(product->RemoveShapeRep(name));
  return true;
}

bool RenameShape(Workshop& shop) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts(), HasShapes);
  // Done on the reference, so the new name holds for all components made from it.
  return product && SUCCEEDED(KIVIProductRep_var(product->GetReferenceProduct())
                                  ->Rename(AnyShapeName(shop, product), shop.NewName()));
}

/// Of an assembly: a part has none that could be chosen.
bool ChooseDefaultShape(Workshop& shop) {
  const KIVIProduct_var product = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    return IsAssembly(each) && HasShapes(each);
  });
  return product && SUCCEEDED(product->SetDefaultRep(AnyShapeName(shop, product)));
}

/// Stored with the document that holds the component.
bool ChooseShape(Workshop& shop) {
  // HasShapes is tested on each product before the draw, so AnyShapeName has a name to choose
  // from.
  const KIVIProductInSession_var product = shop.Any(shop.AllProducts(), HasShapes);
  if (!product) return false;
  const KIVUnicodeString name = shop.Below(4) ? AnyShapeName(shop, product) : "";
  // True for one number of four. The choice then goes to all instances and not just to this one.
  const bool inAll = !shop.Below(4);
  if (inAll) shop.Note("everywhere");
  return SUCCEEDED(product->SetActiveShapeRep(name, /*redraw=*/1, inAll, KIVRep3D, 1,
                                              /*persist=*/1));
}

// Publications

bool PublishFace(Workshop& shop) {
  const KIVIProduct_var root = shop.Any(Roots(shop));
  // The root may itself be a part, and then publishes a face of its own. Otherwise the face lies
  // on an active part somewhere below.
  const KIVIConnector_var connector = root ? AnyConnector(shop, root) : nullptr;
  return connector && KIVIPrdObjectPublisher_var(root)->Publish(shop.NewName(), connector);
}

bool PublishAgain(Workshop& shop) {
  const KIVIProduct_var lower = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    // The component must stand directly below a root, since its father publishes. The new
    // publication then points at a publication and not at a face, which makes a chain of two.
    return IsComponent(each) && !IsComponent(each->GetFatherProduct()) && Publishes(each);
  });
  return lower && KIVIPrdObjectPublisher_var(lower->GetFatherProduct())
                      ->Publish(shop.NewName(), PublicationOf(lower, AnyPublicName(shop, lower)));
}

bool RenamePublication(Workshop& shop) {
  const KIVIPrdObjectPublisher_var root = shop.Any(Roots(shop), Publishes);
  // Publishes has made sure that the root has a public name, so AnyPublicName has something to
  // choose from. The two steps below draw their root in the same way.
  return root && root->RenamePublication(AnyPublicName(shop, root), shop.NewName());
}

bool Unpublish(Workshop& shop) {
  const KIVIPrdObjectPublisher_var root = shop.Any(Roots(shop), Publishes);
  return root && root->Unpublish(AnyPublicName(shop, root));
}

bool UnsetPublication(Workshop& shop) {
  const KIVIPrdObjectPublisher_var root = shop.Any(Roots(shop), Publishes);
  return root && root->UnsetPublication(AnyPublicName(shop, root));
}

// Connections, links and design in context

bool Connect(Workshop& shop) {
  const KIVIProduct_var root = shop.Any(Roots(shop), IsAssembly);
  const KIVIConnector_var first = root ? AnyConnector(shop, root) : nullptr;
  // Tested before the constraint is created. Without a part to connect, nothing must be left
  // behind in the container of the root.
  if (!first) return false;
  const KIVISpecObject_var constraint =
      KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
          .Instanciate("Contact", KIVISpecObject_var(root)->GetFeatContainer());
  const KIVIPrdDiscipline_var discipline = root->GetDiscipline("ASMGEOMETRY", true);
  const KIVIConnection_var connection =
      discipline->CreateConnection(shop.NewName(), constraint, nullptr);
  connection->AddConnector(first, "First");
  // Drawn independently of the first, so both connectors may lie on the same part or even on the
  // same face.
  connection->AddConnector(AnyConnector(shop, root), "Second");
  return true;
}

bool Disconnect(Workshop& shop) {
  // Only a root with at least one connection is drawn, so the discipline exists and the draw from
  // the list below is never from an empty one.
  const KIVIProduct_var root = shop.Any(
      Roots(shop), [](const KIVIProduct_var& each) { return !ConnectionsOf(each).IsEmpty(); });
  if (!root) return false;
  const KIVListValKIVBaseUnknown_var connections = ConnectionsOf(root);
  KIVIPrdDiscipline_var(root->GetDiscipline("ASMGEOMETRY", false))
      ->RemoveConnection(connections[1 + shop.Below(connections.Size())]);
  return true;
}

/// At a product below the root of its document, at a face of one, or at a publication.
bool Aim(Workshop& shop, const KIVIPrdLink_var& link) {
  // The products are taken from the document that holds the link, so a link is aimed at something
  // in its own assembly.
  const Products below = AllBelow(PrdGiveDocRootProduct(PrdDocumentOf(link)));
  const unsigned kind = shop.Below(3);
  const KIVIProduct_var target =
      shop.Any(below, std::array{IsActive, IsActivePart, Publishes}[kind]);
  // The place in this array must match `kind`: 0 aims at an active product, 1 at a face of an
  // active part, 2 at a publication. A new order here would hand AnyFace an assembly, or
  // AnyPublicName a product without public names.
  if (!target) return false;
  if (kind == 0) return SUCCEEDED(link->SetProductValue(target));
  KIVUnicodeString name;
  if (kind == 1) return SUCCEEDED(link->SetGeometryValue(target, name, AnyFace(shop, target)));
  name = AnyPublicName(shop, target);
  return SUCCEEDED(link->SetValue(KIVIPrdObjectPublisher_var(target), name));
}

bool Link(Workshop& shop) {
  const KIVISpecObject_var root = shop.Any(Roots(shop), IsAssembly);
  return root &&
         Aim(shop,
             KIVIAsmPiecesFactory_var(root->GetFeatContainer())->CreatePrdLink(shop.NewName()));
}

bool Relink(Workshop& shop) {
  const KIVIPrdLink_var link = AnyMember(shop, "KIVIPrdLink");
  if (!link) return false;
  // 1 and 2 aim the link at something new, and 0 takes its value away.
  if (shop.Below(3)) return Aim(shop, link);
  link->UnsetValue();
  return true;
}

/// A part uses a face of another one in the same assembly.
bool DesignInContext(Workshop& shop) {
  const KIVIProduct_var root = shop.Any(Roots(shop), IsAssembly);
  const KIVIProduct_var context = root ? shop.Any(AllBelow(root), IsActivePart) : nullptr;
  if (!context) return false;
  const KIVIProduct_var neighbour = shop.Any(AllBelow(root), [&](const KIVIProduct_var& each) {
    // The references must differ, not just the components. Two components of the same part would
    // otherwise make the part depend on its own face.
    return Publishes(each) && each->GetReferenceProduct() != context->GetReferenceProduct();
  });
  if (!neighbour) return false;
  const auto published = KIVBaseUnknown_var::Adopt(
      KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject(AnyPublicName(shop, neighbour)));
  // The path leads from the part that uses the face to the one that offers it. It holds plain
  // pointers, so both handles must outlive the call of CreateInput.
  KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  // The input is created at the reference and thus belongs to the part, although the component
  // gives the context.
  const KIVIContextualLinkManager_var manager = context->GetReferenceProduct();
  if (FAILED(manager->CreateInput(&path, published, input.Out()))) return false;
  if (shop.Below(2)) return true;

  // One that is not published needs a proxy.
  const KIVIConnector_var connector = AnyConnector(shop, root);
  // The input exists by now and the step counts as done, so a refusal here is not reported. The
  // input is then left as CreateInput made it.
  if (connector) (void)KIVIPrdContextInput_var(input)->SetObject(connector);
  return true;
}

bool RemoveInput(Workshop& shop) {
  // The roots are asked, as the inputs are kept at the part and not at its components.
  const KIVIProduct_var part = shop.Any(
      Roots(shop), [](const KIVIProduct_var& each) { return each->GetContextCount() > 0; });
  if (!part) return false;
  KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
  (void)part->GetObjectsFromContext(1 + shop.Below(part->GetContextCount()), list);
  return !inputs.IsEmpty() && SUCCEEDED(KIVIContextualLinkManager_var(part)->RemoveInput(
                                  inputs[1 + shop.Below(inputs.Size())]));
}

// Declared ahead because the table names this function, and the function in turn draws from the
// table.
bool EditBesideAnIntruder(Workshop& shop);

// The step beside a broken program must stay last, because EditBesideAnIntruder leaves out the
// last entry when it draws. A step added behind it would let it draw itself. The steps that can
// take away or change what a pointer leads to are marked kRetargeting. Copy alone is kSession, as
// it fills the clipboard and changes no document.
constexpr Step kEdits[] = {
    {"add an instance", 10, Step::kEdit, AddInstance},
    {"add several", 4, Step::kEdit, AddSeveral},
    {"add a local product", 4, Step::kEdit, AddLocalProduct},
    {"share a local product", 8, Step::kRetargeting, Share},
    {"remove", 5, Step::kRetargeting, Remove},
    {"replace", 4, Step::kRetargeting, Replace},
    {"replace by a shape", 3, Step::kRetargeting, ReplaceByShape},
    {"copy and paste", 3, Step::kEdit,
     [](Workshop& shop) { return CopyAndPaste(shop, "KIVProdCont", false); }},
    {"copy and paste as new", 3, Step::kEdit,
     [](Workshop& shop) { return CopyAndPaste(shop, "KIVSpecBreakLink", false); }},
    {"cut and paste", 3, Step::kRetargeting,
     [](Workshop& shop) { return CopyAndPaste(shop, nullptr, true); }},
    {"copy a flexible assembly", 3, Step::kEdit, CopyFlexible},
    {"copy several", 3, Step::kSession, Copy},
    {"cut several", 2, Step::kRetargeting, Cut},
    {"paste", 6, Step::kEdit, Paste},
    {"merge a graph", 3, Step::kRetargeting, Merge},
    {"rename an instance", 7, Step::kEdit, RenameInstance},
    {"rename a reference", 3, Step::kEdit, RenameReference},
    {"move", 5, Step::kEdit, Move},
    {"reorder", 4, Step::kEdit, Reorder},
    {"make flexible", 6, Step::kEdit, MakeFlexible},
    {"make rigid", 8, Step::kEdit, MakeRigid},
    {"deactivate", 3, Step::kRetargeting, Deactivate},
    {"activate", 6, Step::kEdit, Activate},
    {"colour", 2, Step::kEdit,
     [](Workshop& shop) { return Paint(shop, KIVVisColor, shop.Below(0xFFFFFF)); }},
    {"hide or show", 2, Step::kEdit,
     [](Workshop& shop) { return Paint(shop, KIVVisShow, shop.Below(2)); }},
    {"add a shape", 4, Step::kEdit, AddShape},
    {"remove a shape", 2, Step::kRetargeting, RemoveShape},
    {"rename a shape", 3, Step::kEdit, RenameShape},
    {"choose the default shape", 4, Step::kEdit, ChooseDefaultShape},
    {"choose a shape", 6, Step::kEdit, ChooseShape},
    {"publish a face", 6, Step::kEdit, PublishFace},
    {"publish a publication", 4, Step::kEdit, PublishAgain},
    {"rename a publication", 3, Step::kEdit, RenamePublication},
    {"unpublish", 2, Step::kRetargeting, Unpublish},
    {"unset a publication", 1, Step::kRetargeting, UnsetPublication},
    {"connect", 5, Step::kEdit, Connect},
    {"disconnect", 2, Step::kRetargeting, Disconnect},
    {"link", 6, Step::kEdit, Link},
    {"change a link", 5, Step::kRetargeting, Relink},
    {"design in context", 8, Step::kEdit, DesignInContext},
    {"remove an input", 6, Step::kRetargeting, RemoveInput},
    {"beside a broken program", 8, Step::kRetargeting, EditBesideAnIntruder},
};

// The intruder joins first, so that it is present while the other step runs. The step is drawn
// from all entries but the last, which is this one, and its result is passed on. Since a
// retargeting step may be drawn, this one is marked as retargeting too.
bool EditBesideAnIntruder(Workshop& shop) {
  shop.LetIntruderJoin();
  return AnyOf(std::span(kEdits).first(std::size(kEdits) - 1), shop).run(shop);
}

}  // namespace

// The span refers to the table itself, which lives as long as the program, so callers may keep it.
std::span<const Step> Edits() { return kEdits; }
