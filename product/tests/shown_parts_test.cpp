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
#include "product/tests/Checks.h"

namespace {

constexpr int kStepsOfASeed = 8;

// Nothing here may ask what is loaded: the choices have to be the same both times.

bool IsComponent(const KIVIProduct_var& product) { return product->GetFatherProduct() != nullptr; }
bool IsPart(const KIVIProduct_var& product) {
  const std::string path = KIVPrdReferencePath(product).ConvertToChar();
  return path.ends_with(".KIVPart");
}
bool IsAssembly(const KIVIProduct_var& product) { return !IsPart(product); }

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

HRESULT AddNew(Workshop& shop) {
  KIVIAProduct_var added;
  const KIVIAProducts_var father = AnyAssembly(shop);
  const KIVUnicodeString number = shop.NewName();
  return shop.Below(2) ? father->AddNewProduct(number, added.Out())
                       : father->AddNewComponent("Part", number, added.Out());
}

HRESULT Replace(Workshop& shop) {
  KIVIAProduct_var successor;
  const KIVIProduct_var old = AnyComponent(shop);
  const KIVIAProduct_var reference = AnyPart(shop);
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
  const HRESULT copied = KIVSpecClipboard::Copy({AnyPart(shop)});
  return FAILED(copied) ? copied : KIVSpecClipboard::Paste(AnyAssembly(shop), format, pasted);
}

HRESULT Rename(Workshop& shop) {
  return KIVIAProduct_var(AnyComponent(shop))->SetName(shop.NewName());
}

HRESULT Move(Workshop& shop) {
  const KIVMathTransformation position({}, {1.0 + shop.Below(50), 0, 0});
  return KIVIMovable_var(AnyComponent(shop))->SetAbsPosition(position);
}

HRESULT Deactivate(Workshop& shop) { return KIVIPrdGhost_var(AnyComponent(shop))->Deactivate(); }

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

struct Command {
  const char* name;
  HRESULT (*run)(Workshop&);
};

constexpr Command kCommands[] = {
    {"add an instance", Add},
    {"add a new one", AddNew},
    {"replace", Replace},
    {"remove", Remove},
    {"copy and paste", [](Workshop& shop) { return CopyAndPaste(shop, "KIVProdCont"); }},
    {"copy and paste as new",
     [](Workshop& shop) { return CopyAndPaste(shop, "KIVSpecBreakLink"); }},
    {"rename", Rename},
    {"move", Move},
    {"deactivate", Deactivate},
    {"number", Number},
    {"link", Link},
};

std::string Bill(const KIVIAsmBom_var& assembly) {
  std::string text;
  (void)assembly->ComputeBom(nullptr);
  for (const KIVAsmBomLine& row : assembly->GetBomLine()) {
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
  scene = std::regex_replace(scene, empty, "");
  return std::regex_replace(std::regex_replace(scene, shapes, ""), picture, "Shape 1");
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
    std::string now = shop.story + (SUCCEEDED(result) && SUCCEEDED(ended) ? "\n" : " (refused)\n");
    now += Drawn(*shop.window);
    if (shop.Below(2)) now += Bill(shop.plant.Root());

    shop.SaveAll();
    shop.CloseAll();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    for (const TestDocument& document : shop.documents) shop.Open(document);
    now += Describe(shop) + Numbers(shop);
    shop.CloseAll();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(hasCache);
    shop.OpenAll();
    seen.push_back(std::move(now));
  }
  return seen;
}

TEST(ShownParts, AreForTheUserLikeLoadedOnes) {
  ForEachSeed(1, [](unsigned seed) {
    const std::vector<std::string> loaded = Work(seed, false);
    KIVResetSession();
    const std::vector<std::string> shown = Work(seed, true);
    for (int step = 0; step < kStepsOfASeed; ++step) {
      RequireEqual(loaded[step], shown[step], "step " + std::to_string(step + 1));
    }
  });
}

}  // namespace
