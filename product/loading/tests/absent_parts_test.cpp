// An edit made while documents are away has the effect that it has when all are there, or is
// refused.

#include <gmock/gmock.h>

#include <filesystem>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVVisPropertiesValues.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/model/PrdRoots.h"
#include "product/testing/TestAssembly.h"

namespace {

namespace fs = std::filesystem;
using Line = const TestAssembly&;

// Replaces one instance only. The temporary Spare part lives until the end of the whole return
// statement, and so throughout the call that uses its root.
HRESULT Replace(Line line, const char* path) {
  const KIVIProduct_var old = line.Find(path);
  KIVIAProduct_var successor;
  return KIVIAProducts_var(old->GetFatherProduct())
      ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(TestPart("Spare").Root()), 0,
                       successor.Out());
}

// A failed copy ends here with its own result, so nothing that was on the clipboard before is
// pasted by mistake. The target is the root of the line, wherever the source was.
HRESULT CopyAndPaste(Line line, const char* path, const char* format) {
  KIVListValKIVBaseUnknown_var pasted;
  const HRESULT result = KIVSpecClipboard::Copy({line.Find(path)});
  return FAILED(result) ? result : KIVSpecClipboard::Paste(line.Root(), format, pasted);
}

HRESULT Paint(const KIVIVisProperties_var& product) {
  KIVVisPropertiesValues red;
  red.SetValue(KIVVisColor, 0xff0000);
  return product->SetPropertiesAtt(red, KIVVisColor, KIVVisLook);
}

/// Calls an operation of KIVIBlockMovable. It has no result of its own, and nothing to work on
/// while the document of the assembly is missing.
template <class... Arguments>
HRESULT OnBlock(const KIVIProduct_var& block, void (KIVIBlockMovable::*operation)(Arguments...)) {
  (KIVIBlockMovable_var(block).Get()->*operation)(Arguments()...);
  return block->GetReferenceProduct() ? S_OK : E_FAIL;
}

// Each edit must succeed and change the result when all files are there, since the test asserts
// both. That is why Pump.2 is built with a seal in a place of its own: it gives MakeRigid and
// Propagate something to change.
const struct Edit {
  const char* name;
  HRESULT (*run)(Line);
} kEdits[] = {
    {"Move",
     [](Line line) {
       return KIVIMovable_var(line.Find("Pump.1/Seal.1"))->SetAbsPosition({{}, {1, 2, 3}});
     }},
    {"Describe",
     [](Line line) {
       return KIVIPrdProperties_var(line.Find("Bolt.1"))->SetDescriptionInst("M8");
     }},
    {"Paint", [](Line line) { return Paint(line.Find("Bolt.1")); }},
    {"PaintInside", [](Line line) { return Paint(line.Find("Pump.1/Seal.1")); }},
    {"Deactivate", [](Line line) { return KIVIPrdGhost_var(line.Find("Bolt.1"))->Deactivate(); }},
    {"MakeFlexible",
     [](Line line) { return OnBlock(line.Find("Pump.1"), &KIVIBlockMovable::MakeSoftAssembly); }},
    {"MakeRigid",
     [](Line line) { return OnBlock(line.Find("Pump.2"), &KIVIBlockMovable::MakeRigidAssembly); }},
    {"Propagate",
     [](Line line) { return OnBlock(line.Find("Pump.2"), &KIVIBlockMovable::PropagatePosition); }},
    {"AddToTheFlexible",
     [](Line line) { return line.Add(line.Find("Pump.1")->GetReferenceProduct(), "Cap"), S_OK; }},
    {"AddAgain",
     [](Line line) {
       KIVIAProduct_var added;
       return KIVIAProducts_var(line.Root())
           ->AddComponent(KIVIAProduct_var(line.Find("Bolt.1")), added.Out());
     }},
    {"Replace", [](Line line) { return Replace(line, "Bolt.1"); }},
    {"ReplaceTheFlexible", [](Line line) { return Replace(line, "Pump.2"); }},
    {"MoveTheFlexible", [](Line line) { return Place(line.Find("Pump.2"), 9, 0, 0), S_OK; }},
    {"ReplaceInside", [](Line line) { return Replace(line, "Pump.1/Seal.1"); }},
    {"Paste", [](Line line) { return CopyAndPaste(line, "Pump.2", "KIVProdCont"); }},
    {"PasteAsNew", [](Line line) { return CopyAndPaste(line, "Pump.2", "KIVSpecBreakLink"); }},
    {"PasteLocalAsNew",
     [](Line line) { return CopyAndPaste(line, "Frame.1", "KIVSpecBreakLink"); }},
    {"Externalize",
     [](Line line) {
       KIVIProduct_var root;
       return KIVIPrdReferenceDocStatus_var(line.Find("Frame.1"))->Externalize(root);
     }},
};

// GoogleTest finds this by the argument's type; otherwise a failure would print the bytes of the
// struct.
void PrintTo(const Edit& edit, std::ostream* out) { *out << edit.name; }

/// What the dump leaves out.
std::string Details(const KIVIProduct_var& product) {
  // Stays empty if the query below fails, as its result is dropped. For a bolt from a file that is
  // described as "M8" and not painted, the name is followed by "M8 (from a file ) ".
  KIVUnicodeString description;
  (void)KIVIPrdProperties_var(product)->GetDescriptionInst(description);
  KIVVisPropertiesValues look;
  const bool isPainted =
      KIVIVisProperties_var(product)->GetPropertiesAtt(look, KIVVisColor, KIVVisLook) == S_OK;
  std::string text = NameOf(product) + description.ConvertToChar() + (isPainted ? " red (" : " (");
  if (KIVPrdIsItARootProduct(product->GetReferenceProduct())) text += "from a file ";
  for (const KIVIProduct_var& child : ChildrenOf(product)) text += Details(child);
  return text + ") ";
}

// With Missing, the files of the bolt and the seal are away. With MissingWithThePump, those of the
// bolt and the pump are away, and the seal's stays although the pump that uses it is gone.
enum class Parts { Loaded, Cached, Missing, MissingWithThePump };

/// The line as a later session finds it; without an edit, or after a refused one, as it was built.
std::string After(HRESULT (*edit)(Line), Parts parts, HRESULT& result) {
  // One test calls this function five times, so nothing may be left over from the call before.
  KIVResetSession();
  const TemporaryFolder folder, away;
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt"), seal("Seal");
  bolt.AddBox(1, 1, 1);
  seal.AddBox(1, 1, 1);
  pump.Add(pump.Root(), seal);
  Place(pump.Add(pump.Root(), bolt), 0, 5, 0);
  line.Add(line.Root(), pump);
  // The second pump is made soft before its seal is placed, so that the move is one inside the
  // flexible pump.
  KIVIBlockMovable_var(line.Add(line.Root(), pump))->MakeSoftAssembly(nullptr);
  Place(line.Find("Pump.2/Seal.1"), 0, 0, 7);
  Place(line.Add(line.Root(), bolt), 3, 0, 0);
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame")->GetReferenceProduct();
  line.Add(frame, seal);
  Place(line.Add(frame, bolt), 4, 0, 0);
  line.Save(folder);
  CloseAllDocuments();

  // Used once in each direction. It must pick the same two files both times, which it does as
  // "parts" does not change in between.
  const auto moveParts = [&](const TemporaryFolder& from, const TemporaryFolder& to) {
    if (parts == Parts::Loaded || parts == Parts::Cached) return;
    for (const char* file :
         {"Bolt.KIVPart", parts == Parts::Missing ? "Seal.KIVPart" : "Pump.KIVProduct"}) {
      fs::rename(from.Path() / file, to.Path() / file);
    }
  };
  moveParts(folder, away);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(parts == Parts::Cached);
  TestAssembly::Open(line.Path());
  // The edit leaves its own code in "result". A transaction that fails turns even a success of the
  // edit into E_FAIL. Without an edit, "result" is not touched.
  if (edit && FAILED(application.Transaction([&] { result = edit(line); }))) result = E_FAIL;
  // Saved also after a refused edit, so that any trace it left would show in the comparison.
  line.Save(folder);

  // All files are back and the cache is off before the line is read again, so the texts differ
  // only by what was saved and not by what can be loaded.
  moveParts(away, folder);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  line.Reopen(folder);
  return line.Dump() + Details(line.Root());
}

struct AbsentParts : testing::TestWithParam<Edit> {};

TEST_P(AbsentParts, MakeNoDifferenceToAnEditThatIsAccepted) {
  HRESULT result = S_OK;
  const std::string unchanged = After(nullptr, Parts::Loaded, result);
  const std::string edited = After(GetParam().run, Parts::Loaded, result);
  ASSERT_EQ(result, S_OK);
  // Without this, an edit that does nothing would pass the comparisons below.
  ASSERT_NE(edited, unchanged);
  for (const Parts parts : {Parts::Cached, Parts::Missing, Parts::MissingWithThePump}) {
    // The trace shows the number of the case: 1 for Cached, 2 for Missing, 3 for
    // MissingWithThePump.
    SCOPED_TRACE(static_cast<int>(parts));
    const std::string found = After(GetParam().run, parts, result);
    // An accepted edit must give the same as with all parts loaded; a refused one must leave the
    // line as it was built. An edit that is half done matches neither.
    EXPECT_EQ(found, SUCCEEDED(result) ? edited : unchanged);
  }
}

// The names become parts of test names, so they must be unique and consist of letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Edits, AbsentParts, testing::ValuesIn(kEdits),
                         [](const auto& edit) { return edit.param.name; });

}  // namespace
