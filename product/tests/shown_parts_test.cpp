// The same user works twice, with the parts loaded and with the parts only shown. He must not see a
// difference, neither at once nor in the files.

#include <gtest/gtest.h>

#include <regex>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/testing/ForEachSeed.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/tests/Checks.h"

namespace {

// A step saves, closes and reopens the documents twice, so it costs far more than its one command.
// The test also uses this number to walk through both lists of results.
constexpr int kStepsOfASeed = 8;

// Nothing here may ask what is loaded: the choices have to be the same both times.

bool IsComponent(const KIVIProduct_var& product) { return product->GetFatherProduct() != nullptr; }
// Goes by the ending of the reference's file name, which is known without the part's content.
bool IsPart(const KIVIProduct_var& product) {
  const std::string path = KIVPrdReferencePath(product).ConvertToChar();
  return path.ends_with(".KIVPart");
}
// Whatever has no path ending in .KIVPart counts as an assembly, so the two tests never both hold
// or both fail for a product.
bool IsAssembly(const KIVIProduct_var& product) { return !IsPart(product); }

// Leaves out the roots, because callers such as Replace and Remove go on to ask for the father.
KIVIProduct_var AnyComponent(Workshop& shop) { return shop.Any(shop.AllProducts(), IsComponent); }
KIVIProduct_var AnyPart(Workshop& shop) {
  return shop.Any(shop.AllProducts(),
                  [](const auto& each) { return IsPart(each) && IsComponent(each); });
}
KIVIProduct_var AnyAssembly(Workshop& shop) { return shop.Any(shop.AllProducts(), IsAssembly); }

HRESULT Add(Workshop& shop) {
  KIVIAProduct_var added;
  const KIVIAProducts_var father = AnyAssembly(shop);
  return father->AddComponent(KIVIAProduct_var(AnyPart(shop)), added.Out());
}

/// An assembly too.
HRESULT AddFile(Workshop& shop) {
  const KIVIAProduct_var father = AnyAssembly(shop);
  // The father's own file can be drawn too. What AddFile answers to that is returned like any
  // other result, and Work notes a failure as refused.
  const KIVUnicodeString path = shop.documents[shop.Below(shop.documents.size())].Path();
  shop.Note(FileNameOf(path));
  return father->AddFile(path);
}

HRESULT AddNew(Workshop& shop) {
  KIVIAProduct_var added;
  const KIVIAProducts_var father = AnyAssembly(shop);
  // With only three numbers to draw from, the same one soon comes again, so new products also meet
  // others with their number.
  const char* const numbers[] = {"Bolt", "Nut", "Spare"};
  const KIVUnicodeString number = numbers[shop.Below(std::size(numbers))];
  shop.Note(number.ConvertToChar());
  return shop.Below(2) ? father->AddNewProduct(number, added.Out())
                       : father->AddNewComponent("Part", number, added.Out());
}

HRESULT Replace(Workshop& shop) {
  KIVIAProduct_var successor;
  const KIVIProduct_var old = AnyComponent(shop);
  // Two times in three the successor is a part, otherwise an assembly, which may be a root.
  const KIVIAProduct_var reference = shop.Below(3) ? AnyPart(shop) : AnyAssembly(shop);
  const short allInstances = shop.Below(2) ? -1 : 0;
  if (allInstances) shop.Note("everywhere");
  return KIVIAProducts_var(old->GetFatherProduct())
      ->ReplaceProduct(KIVIAProduct_var(old), reference, allInstances, successor.Out());
}

HRESULT Remove(Workshop& shop) {
  const KIVIProduct_var old = AnyComponent(shop);
  return KIVIAProducts_var(old->GetFatherProduct())->Remove(KIVVariant(old));
}

HRESULT CopyAndPaste(Workshop& shop, const char* format) {
  KIVListValKIVBaseUnknown_var pasted;
  // Paste runs only when the copy has succeeded; otherwise the failure of the copy is the result.
  // The format alone tells the two paste commands in kCommands apart.
  const HRESULT copied = KIVSpecClipboard::Copy({AnyPart(shop)});
  return FAILED(copied) ? copied : KIVSpecClipboard::Paste(AnyAssembly(shop), format, pasted);
}

HRESULT CutAndPaste(Workshop& shop) {
  KIVListValKIVBaseUnknown_var pasted;
  const HRESULT cut = KIVSpecClipboard::Cut({AnyComponent(shop)});
  // The target is drawn after the cut, so from the products as they are then.
  return FAILED(cut) ? cut : KIVSpecClipboard::Paste(AnyAssembly(shop), nullptr, pasted);
}

/// One that others may have, or had.
KIVUnicodeString AnyName(Workshop& shop, const char* common) {
  return shop.Below(2) ? shop.NewName() : KIVUnicodeString(common);
}

HRESULT Rename(Workshop& shop) {
  const KIVIAProduct_var component = AnyComponent(shop);
  // Half of the names are new and a quarter each are Nut.1 and Bracket.1, so that a rename can run
  // into a name already given.
  return component->SetName(AnyName(shop, shop.Below(2) ? "Nut.1" : "Bracket.1"));
}

HRESULT SetProperty(Workshop& shop) {
  const KIVIProduct_var component = AnyComponent(shop);
  const KIVIPrdProperties_var properties(component);
  switch (shop.Below(4)) {
    case 0:
      // The part number is set on the reference that PrdLoadedReferenceOf gives. The other three
      // properties are set through the component that was drawn.
      return KIVIPrdProperties_var(PrdLoadedReferenceOf(component))
          ->SetPartNumber(AnyName(shop, "Nut"));
    case 1:
      return properties->SetRevision(shop.NewName());
    case 2:
      return properties->SetNomenclature(shop.NewName());
    default:
      return properties->SetDescriptionInst(shop.NewName());
  }
}

HRESULT Move(Workshop& shop) {
  // The x runs from 1 to 50, so a moved component never ends at the origin.
  const KIVMathTransformation position({}, {1.0 + shop.Below(50), 0, 0});
  return KIVIMovable_var(AnyComponent(shop))->SetAbsPosition(position);
}

HRESULT MakeFlexible(Workshop& shop) {
  // Only a component that is itself an assembly qualifies. Without one the command fails, which
  // has to happen in both runs alike.
  const KIVIBlockMovable_var block = shop.Any(
      shop.AllProducts(), [](const auto& each) { return IsAssembly(each) && IsComponent(each); });
  if (!block) return E_FAIL;
  block->MakeSoftAssembly(nullptr);
  return S_OK;
}

HRESULT Paint(Workshop& shop) {
  const KIVIProduct_var product = AnyComponent(shop);
  const KIVVisPropertyType type = shop.Below(2) ? KIVVisShow : KIVVisColor;
  KIVVisPropertiesValues values;
  values.SetValue(type, shop.Below(2));
  const HRESULT result =
      KIVIVisProperties_var(product)->SetPropertiesAtt(values, type, GroupOf(type));
  // The views are told, and the product is entered in painted, whether or not the property could
  // be set.
  TellViews(product, type);
  shop.painted.emplace_back(product, type);
  return result;
}

HRESULT Deactivate(Workshop& shop) { return KIVIPrdGhost_var(AnyComponent(shop))->Deactivate(); }

HRESULT Activate(Workshop& shop) {
  // Draws among the inactive ones only, since a free draw would mostly hit components that are
  // active already.
  const KIVIPrdGhost_var inactive =
      shop.Any(shop.AllProducts(), [](const KIVIPrdGhost_var& each) { return !each->IsActive(); });
  return inactive ? inactive->Activate() : E_FAIL;
}

HRESULT Number(Workshop& shop) {
  const KIVIProductNumbering_var root = shop.plant.Root();
  return root->NumberProducts(/*integerMode=*/1, /*keepExisting=*/shop.Below(2));
}

HRESULT Link(Workshop& shop) {
  const KIVISpecObject_var root = shop.plant.Root();
  const KIVIPrdLink_var link =
      KIVIAsmPiecesFactory_var(root->GetFeatContainer())->CreatePrdLink(shop.NewName());
  return link->SetProductValue(shop.Any(AllBelow(root)));
}

HRESULT Relink(Workshop& shop) {
  const KIVISpecObject_var root = shop.plant.Root();
  for (const KIVIPrdLink_var link : MembersOf(shop.plant, "KIVIPrdLink")) {
    // Takes the first link that is neither a copy nor of a family. Only the new target is drawn,
    // so the order of the members decides which link is changed.
    if (!IsCopy(KIVISpecObject_var(link)) && !IsFamily(KIVISpecObject_var(link))) {
      return link->SetProductValue(shop.Any(AllBelow(root)));
    }
  }
  return E_FAIL;
}

// Geometry and publications can be picked only on a part that is there.

void OpenForDesign(const KIVIProduct_var& part) {
  Must(KIVIPrdWorkMode_var(part)->ChangeWorkMode("EditMode"));
}

/// Below a document's root, with the geometry of its design.
KIVIProduct_var AnyDesigned(Workshop& shop, const KIVIProduct_var& root,
                            const KIVIProduct_var& other = nullptr) {
  // The choice uses the path and the active state, and the part is opened for design only
  // afterwards, so loading cannot influence the draw. With other given, parts from the same file
  // are left out, so a pair has two different references.
  const KIVIProduct_var part = shop.Any(AllBelow(root), [&](const KIVIProduct_var& each) {
    return IsPart(each) && KIVIPrdGhost_var(each)->IsActiveInStructure() &&
           (!other || KIVPrdReferencePath(each) != KIVPrdReferencePath(other));
  });
  if (part) OpenForDesign(part);
  return part;
}

KIVIProduct_var AnyRoot(Workshop& shop) {
  return shop.Any(shop.AllProducts(),
                  [](const auto& each) { return IsAssembly(each) && !IsComponent(each); });
}

KIVIConnector_var AnyFace(Workshop& shop, const KIVIProduct_var& part) {
  // The number is drawn before the shapes are looked at, so a part without a shape uses up as many
  // random numbers as one with a shape. Such a part gives null, and the shapes count from 1.
  const std::string name = "Face." + std::to_string(1 + shop.Below(3));
  const auto shapes = KIVShapeServices::ListShapes(PrdDocumentOf(part->GetReferenceProduct()));
  if (shapes.IsEmpty()) return nullptr;
  const KIVISpecObject_var box = shapes[1];
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, name.c_str());
  return part->AddConnector(face, nullptr);
}

KIVUnicodeString AnyPublicName(Workshop& shop, const KIVIProduct_var& product) {
  const std::vector<KIVUnicodeString> names = PublicNamesOf(product);
  // Without publications the name is empty and nothing is drawn. RenamePublication and Unpublish
  // then pass on the empty name, and a refusal becomes E_FAIL.
  return names.empty() ? "" : names[shop.Below(names.size())];
}

HRESULT Publish(Workshop& shop) {
  const KIVIProduct_var root = AnyRoot(shop), part = AnyDesigned(shop, root);
  if (!part) return E_FAIL;
  const KIVIConnector_var face = AnyFace(shop, part);
  if (!face) return E_FAIL;
  return KIVIPrdObjectPublisher_var(root)->Publish(shop.NewName(), face) ? S_OK : E_FAIL;
}

/// Of an assembly or of a part.
KIVIPrdObjectPublisher_var AnyPublisher(Workshop& shop) {
  const KIVIProduct_var root = AnyRoot(shop);
  if (shop.Below(2)) return root;
  const KIVIProduct_var part = AnyDesigned(shop, root);
  // The reference is returned, not the instance, so the change is made in the part itself and
  // concerns its other instances too.
  return part ? part->GetReferenceProduct() : nullptr;
}

HRESULT RenamePublication(Workshop& shop) {
  const KIVIPrdObjectPublisher_var publisher = AnyPublisher(shop);
  if (!publisher) return E_FAIL;
  return publisher->RenamePublication(AnyPublicName(shop, publisher), AnyName(shop, "Head"))
             ? S_OK
             : E_FAIL;
}

HRESULT Unpublish(Workshop& shop) {
  const KIVIPrdObjectPublisher_var publisher = AnyPublisher(shop);
  return publisher && publisher->Unpublish(AnyPublicName(shop, publisher)) ? S_OK : E_FAIL;
}

HRESULT Connect(Workshop& shop) {
  const KIVIProduct_var root = AnyRoot(shop);
  const KIVIProduct_var first = AnyDesigned(shop, root), second = AnyDesigned(shop, root, first);
  if (!first || !second) return E_FAIL;
  // The constraint is made first, in the root's own container, because the connection is created
  // around it. The connection then gets one face of each part.
  const KIVISpecObject_var constraint =
      KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
          .Instanciate("Contact", KIVISpecObject_var(root)->GetFeatContainer());
  const KIVIPrdDiscipline_var discipline = root->GetDiscipline("ASMGEOMETRY", true);
  const KIVIConnection_var connection =
      discipline->CreateConnection(shop.NewName(), constraint, nullptr);
  connection->AddConnector(AnyFace(shop, first), "First");
  connection->AddConnector(AnyFace(shop, second), "Second");
  return S_OK;
}

HRESULT Disconnect(Workshop& shop) {
  const KIVIProduct_var root = AnyRoot(shop);
  const KIVListValKIVBaseUnknown_var connections = ConnectionsOf(root);
  if (connections.IsEmpty()) return E_FAIL;
  KIVIPrdDiscipline_var(root->GetDiscipline("ASMGEOMETRY", false))
      ->RemoveConnection(connections[1 + shop.Below(connections.Size())]);
  return S_OK;
}

HRESULT DesignInContext(Workshop& shop) {
  const KIVIProduct_var root = AnyRoot(shop);
  // Passing part as the third argument keeps the neighbour from being an instance of the same
  // file.
  const KIVIProduct_var part = AnyDesigned(shop, root), neighbour = AnyDesigned(shop, root, part);
  if (!part || !neighbour) return E_FAIL;
  const auto published = KIVBaseUnknown_var::Adopt(
      KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject(AnyPublicName(shop, neighbour)));
  if (!published) return E_FAIL;
  // The path names the part that follows first and the neighbour second, as instances, whereas the
  // input itself is created in the part's reference.
  KIVListPtrIUnknown path{part.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  return KIVIContextualLinkManager_var(part->GetReferenceProduct())
      ->CreateInput(&path, published, input.Out());
}

struct Command {
  const char* name;
  HRESULT (*run)(Workshop&);
};

// The seed picks by index, so adding, removing or moving an entry changes what a seed does.
constexpr Command kCommands[] = {
    {"add an instance", Add},
    {"add a file", AddFile},
    {"add a new one", AddNew},
    {"replace", Replace},
    {"remove", Remove},
    {"copy and paste", [](Workshop& shop) { return CopyAndPaste(shop, "KIVProdCont"); }},
    {"copy and paste as new",
     [](Workshop& shop) { return CopyAndPaste(shop, "KIVSpecBreakLink"); }},
    {"cut and paste", CutAndPaste},
    {"rename", Rename},
    {"set a property", SetProperty},
    {"move", Move},
    {"make flexible", MakeFlexible},
    {"paint", Paint},
    {"deactivate", Deactivate},
    {"activate", Activate},
    {"number", Number},
    {"link", Link},
    {"change a link", Relink},
    {"publish", Publish},
    {"rename a publication", RenamePublication},
    {"unpublish", Unpublish},
    {"connect", Connect},
    {"disconnect", Disconnect},
    {"design in context", DesignInContext},
};

std::string Bill(const KIVIAsmBom_var& assembly) {
  std::string text;
  (void)assembly->ComputeBom(nullptr);
  for (const KIVAsmBomLine& row : assembly->GetBomLine()) {
    // A row without data gives just an empty line, so its place still counts in the comparison. A
    // row with Bolt and 2 gives "Bolt|2|".
    for (int i = 1; row.IsData() && i <= row.Size(); ++i) {
      text += std::string(row.GetElement(i).ConvertToChar()) + "|";
    }
    text += "\n";
  }
  return text;
}

std::string Numbers(const Workshop& shop) {
  std::string text;
  for (const KIVIProduct_var& product : shop.AllProducts()) {
    KIVICkeParm_var number;
    // Products without a number are left out, so a number that is missing in one run shows as a
    // missing line.
    if (FAILED(KIVIAccessNumbering_var(product)->GetNumber(number)) || !number) continue;
    text += PathOf(product) + " is " + number->AsString().ConvertToChar() + "\n";
  }
  return text;
}

/// The scene without the difference between a shape and its picture, which a part without a shape
/// has too.
std::string Drawn(const Window& window) {
  std::string scene = window.Scene();
  const std::regex empty(" *KIVVirtualRep\\n( *cgr triangles\\(0\\)\\n)?(?! *cgr)"),
      picture("KIVVirtualRep"), shapes(" *(Box|KIVShape|cgr triangles.*)\\n");
  // The empty pictures must go first, because they are told by the cgr line that does not follow,
  // and the next replacement removes those lines. A picture with "cgr triangles(12)" below it
  // loses that line and becomes "Shape 1", while one with "cgr triangles(0)" and no further cgr
  // line disappears.
  scene = std::regex_replace(scene, empty, "");
  return std::regex_replace(std::regex_replace(scene, shapes, ""), picture, "Shape 1");
}

/// The last word of each name: a part that is not loaded has another text, and nothing below it.
std::string ComponentsInTree(Window& window) {
  // Takes the word before a closing bracket, or before one note in square brackets, if an icon
  // beginning with I_PRD follows. Both "Nut (Nut.1) [I_PRD" and "Nut.1 [x] [I_PRD" give Nut.1.
  const std::regex component("([^ ()]+)(?:\\)| \\[[^\\]]*\\]) \\[I_PRD");
  const std::string tree = window.Tree().ConvertToChar();
  std::string text;
  for (std::sregex_iterator each(tree.begin(), tree.end(), component), end; each != end; ++each) {
    text += each->str(1) + "\n";
  }
  return text;
}

/// What the user sees after each step: at once, and when he opens the files with all parts loaded.
std::vector<std::string> Work(unsigned seed, bool hasCache) {
  Workshop shop(seed, hasCache, /*hasWindow=*/true, /*hasRing=*/false);
  std::vector<std::string> seen;
  for (int step = 1; step <= kStepsOfASeed; ++step) {
    shop.BeginStep(step);
    const Command& command = kCommands[shop.Below(std::size(kCommands))];
    shop.Note(command.name);
    HRESULT result = E_FAIL;
    const HRESULT ended = shop.application.Transaction([&] { result = command.run(shop); });
    // The command may succeed and the end of its transaction still fail, so both results count.
    // E_FAIL is the value for a command that never got to run.
    const bool isDone = SUCCEEDED(result) && SUCCEEDED(ended);
    if (!isDone) shop.Note("(refused)");
    // A refused step draws no number here. If only one run refuses, the runs draw differently from
    // then on, but the story already differs by "(refused)".
    if (isDone && shop.Below(3) == 0) {
      const bool isRedone = shop.Below(2);
      shop.Note(isRedone ? "(redone)" : "(undone)");
      // The plant may have nothing to undo. What counts is that he sees the same then.
      const bool isUndone = shop.plant.Document()->Undo() == S_OK;
      // Redone only if something was undone, because Must would turn an empty redo into a failure
      // of the test if it reports one.
      if (isUndone && isRedone) Must(shop.plant.Document()->Redo());
      shop.TellViewsOfLooks();
    }
    std::string now = shop.story + "\n";
    now += Drawn(*shop.window);
    now += ComponentsInTree(*shop.window);
    if (shop.Below(2)) now += Bill(shop.plant.Root());

    shop.SaveAll();
    shop.CloseAll();
    // Both runs read the saved files with the cache off. A difference in this half of the text
    // therefore comes from what was written and not from the way of looking at it.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    for (const TestDocument& document : shop.documents) shop.Open(document);
    now += Describe(shop) + Numbers(shop);
    shop.CloseAll();
    // Restored while the documents are closed and before they are opened again. Otherwise the run
    // with the cache would go on with loaded parts from the second step.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(hasCache);
    shop.OpenAll();
    seen.push_back(std::move(now));
  }
  return seen;
}

TEST(ShownParts, AreForTheUserLikeLoadedOnes) {
  ForEachSeed(1, [](unsigned seed) {
    const std::vector<std::string> loaded = Work(seed, false);
    // The second run has to begin with a fresh session, like the first, or what is left of the
    // loaded parts could hide a difference.
    KIVResetSession();
    const std::vector<std::string> shown = Work(seed, true);
    for (int step = 0; step < kStepsOfASeed; ++step) {
      if (loaded[step] == shown[step]) continue;
      // The text up to the first empty line names the steps for the failure message; without an
      // empty line it is the whole text.
      RequireEqual(loaded[step], shown[step], loaded[step].substr(0, loaded[step].find("\n\n")));
    }
  });
}

}  // namespace
