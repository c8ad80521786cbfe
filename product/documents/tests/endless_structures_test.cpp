// Structures that test the walks: a chain that is very long, and one that has no end.

#include <gmock/gmock.h>
#include <pthread.h>

#include <cstdlib>
#include <functional>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/testing/NewProcess.h"
#include "product/KIVProductStructure.h"
#include "product/model/PrdLists.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Matches do not overlap, because the search resumes behind the piece just found. The piece must
// not be empty, or the position would never move on.
int Count(const std::string& text, const std::string& piece) {
  int count = 0;
  for (std::size_t at = 0; (at = text.find(piece, at)) != text.npos; at += piece.size()) ++count;
  return count;
}

// Takes the translation alone out of the absolute position, so a rotation would go unnoticed by
// the tests that compare places.
std::vector<double> PlaceOf(const KIVIMovable_var& product) {
  KIVMathTransformation position;
  Must(product->GetAbsPosition(position));
  KIVMathVector shift;
  position.GetVector(shift);
  return {shift.GetX(), shift.GetY(), shift.GetZ()};
}

/// Writes a structure as bills, reports and exports.
class WrittenOut : public testing::Test {
 protected:
  /// The bill of materials, as text and as a web page.
  std::vector<std::string> Bills(const TestAssembly& assembly) const {
    // The order counts: the bill is computed once, and each conversion comes right before its own
    // print, so that bill.txt holds the text and bill.html the page.
    const KIVIAsmBom_var bill = assembly.Root();
    EXPECT_EQ(bill->ComputeBom(nullptr), BomComputed);
    EXPECT_EQ(bill->ConvertToTxt(), BomConverted);
    bill->PrintBom(folder.File("bill.txt"));
    EXPECT_EQ(bill->ConvertToHtml(), BomConverted);
    bill->PrintBom(folder.File("bill.html"));
    return {folder.Read("bill.txt"), folder.Read("bill.html")};
  }

  std::string Listing(const TestAssembly& assembly) const {
    const KIVIAsmListingReport_var report = assembly.Root();
    EXPECT_EQ(report->ComputeListingReport(/*listAll=*/1, nullptr), 0);
    Must(report->PrintListingReport(folder.File("listing")));
    return folder.Read("listing");
  }

  std::string Export(const TestAssembly& assembly, const std::string& type) const {
    Must(KIVDocumentServices::SaveAs(assembly.Document(), folder.File("as." + type), type.c_str()));
    return folder.Read("as." + type);
  }

  // Members are built in this order and destroyed in reverse, so the application is there before
  // the bolt is made and outlives it.
  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bolt{"Bolt"};
  // The box gives the bolt a shape with six faces, which the count of face sets in the exported
  // scene relies on.
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
};

using Chain = WrittenOut;

// The variable KIV_CHAIN_DEPTH sets the length of the chain. With 1000, the test shows that the
// stack suffices.
TEST_F(Chain, OfDocumentsIsSavedOpenedListedExportedAndEditedAtItsEnd) {
  const char* const wanted = std::getenv("KIV_CHAIN_DEPTH");
  // The depth must be at least 1, since the first and the last level are taken from the list
  // below.
  const int depth = wanted ? std::atoi(wanted) : 200;
  // Level i sits at (1, i, 0) in the level above it, for i from 1 to depth - 1. Summed down the
  // chain, that gives x = depth - 1 and y = 1 + 2 + ... + (depth - 1). With 200 levels, x is 199
  // and y is 199 * 200 / 2 = 19900.
  const int x = depth - 1, y = x * depth / 2;
  std::vector<TestAssembly> levels;
  for (int i = 0; i < depth; ++i) levels.emplace_back(("Level" + std::to_string(i)).c_str());
  const TestAssembly &top = levels.front(), &bottom = levels.back();
  Place(bottom.Add(bottom.Root(), bolt), 0, 0, 5);
  // The chain grows from its end upwards: a level already holds everything below it when it is put
  // into its father.
  for (int i = depth - 1; i > 0; --i) {
    application.Do([&] { Place(top.Add(levels[i - 1].Root(), levels[i]), 1, i, 0); });
  }
  top.Reopen(folder);

  const KIVListValKIVBaseUnknown_var all = TakeList(top.Root()->GetAllChildren("KIVIProduct"));
  // Below the top there are depth - 1 levels and the bolt, so depth components in all. The bolt is
  // expected at index 1.
  ASSERT_EQ(all.Size(), depth);
  const KIVIProduct_var deepest = all[1];
  EXPECT_EQ(NameOf(deepest), "Bolt.1");
  EXPECT_THAT(PlaceOf(deepest), ElementsAre(x, y, 5));

  for (const std::string& bill : Bills(top)) EXPECT_THAT(bill, HasSubstr(NameOf(bottom.Root())));
  // The counts agree for different reasons. The listing names the assemblies, the top among them;
  // the text export has one entry for each component below the top, so it leaves out the top and
  // includes the bolt.
  EXPECT_EQ(Count(Listing(top), " Level"), depth);
  EXPECT_EQ(Count(Export(top, "txt"), "- Product : "), depth);
  const std::string scene = Export(top, "wrl");
  EXPECT_EQ(Count(scene, "translation"), depth);
  // One bolt with one box makes six faces, however long the chain is.
  EXPECT_EQ(Count(scene, "IndexedFaceSet"), 6);

  // This is the last level as seen from the top, whereas the nut goes into that level's own
  // document. The edit must therefore show through the whole chain, at the summed x and y with its
  // own z of 7, and vanish again with one undo.
  const KIVIProduct_var last = deepest->GetFatherProduct();
  application.Do([&] { Place(bottom.Add(bottom.Root(), "Nut"), 0, 0, 7); });
  EXPECT_THAT(PlaceOf(FindBelow(last, "Nut.1")), ElementsAre(x, y, 7));
  top.Undo();
  EXPECT_THAT(ChildNamesOf(last), ElementsAre("Bolt.1"));
}

/// Does the work in a new process, on a thread with a stack of this size.
bool InNewProcessWithStack(std::size_t size, std::function<void()> work) {
  return InNewProcess([&] {
    pthread_attr_t attributes;
    pthread_t thread;
    ASSERT_EQ(pthread_attr_init(&attributes), 0);
    ASSERT_EQ(pthread_attr_setstacksize(&attributes, size), 0);
    // The lambda captures nothing, as only then does it convert to the plain function pointer that
    // pthread_create takes. The work travels as a pointer instead, which stays valid because the
    // join waits for the thread before the work goes out of scope.
    const auto run = [](void* call) -> void* {
      (*static_cast<std::function<void()>*>(call))();
      return nullptr;
    };
    ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
    pthread_join(thread, nullptr);
  });
}

// A structure deeper than the stack allows must give an error that can be read, not a crash. The
// 4000 levels lie in one document, and 2 << 20 bytes of stack leave about 524 bytes for each
// level, too little for a walk that calls itself once per level.
TEST_F(Chain, TooDeepForTheStackIsOpenedAndReported) {
  const TestAssembly deep("Deep");
  application.Do([&] {
    KIVIProduct_var father = deep.Root();
    for (int level = 0; level < 4000; ++level) {
      // Each new component goes into the reference of the one before, so the nesting is built by a
      // loop and needs no deep stack here.
      father = father->AddProduct(("L" + std::to_string(level)).c_str(), deep.Container())
                   ->GetReferenceProduct();
    }
  });
  deep.Save(folder);
  // The path is kept before the documents are closed, because the new process opens the structure
  // from its file.
  const KIVUnicodeString path = deep.Path();
  CloseAllDocuments();
  EXPECT_TRUE(InNewProcessWithStack(2 << 20, [&] {
    const TestAssembly opened = TestAssembly::Open(path);
    const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
    ASSERT_GE(errors->GetCount(), 1);
    EXPECT_EQ(std::string(errors->GetError(1)->GetMsgId()), "ProductERR_907");
    const KIVIAsmBom_var bill = opened.Root();
    EXPECT_EQ(bill->ComputeBom(nullptr), BomNotComputed);
    EXPECT_EQ(ErrorKeyOf(E_FAIL), "ProductERR_907");
  }));
}

/// The line holds the pump and the pump the line, each with a bolt: an older file of the line has
/// been put back.
class Ring : public WrittenOut {
 protected:
  // The session never holds the ring while it is being made. The text of the line is read while it
  // still contains the pump; then the pump leaves the line, and only then does the line go into
  // the pump. Writing the old text back after closing leaves two files that contain each other,
  // and opening the line brings the ring in.
  Ring() {
    line.Add(line.Root(), pump);
    line.Add(line.Root(), bolt);
    pump.Add(pump.Root(), bolt);
    line.Save(folder);
    const std::string older = folder.Read("Line.KIVProduct");
    TestAssembly::Remove(line.Find("Pump.1"));
    pump.Add(pump.Root(), line);
    pump.Save(folder);
    CloseAllDocuments();
    folder.Write("Line.KIVProduct", older);
    TestAssembly::Open(line.Path());
  }

  const TestAssembly line{"Line"}, pump{"Pump"};
  // Line.1 closes the ring and is listed without children, which is where a walk from the line has
  // to stop.
  const std::string whole = "Line\n  Pump.1\n    Bolt.1\n    Line.1\n  Bolt.1\n";
};

TEST_F(Ring, EndsAtTheComponentThatClosesItForEveryWalk) {
  const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
  ASSERT_GE(errors->GetCount(), 1);
  EXPECT_EQ(std::string(errors->GetError(1)->GetMsgId()), "ProductERR_907");
  ASSERT_EQ(line.Dump(), whole);
  // The cut depends on where the walk starts: from the pump, it is Pump.1 inside Line.1 that stays
  // without children.
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1\n  Line.1\n    Pump.1\n    Bolt.1\n");
  EXPECT_THAT(Bills(line), testing::Each(HasSubstr("Pump")));
  EXPECT_EQ(Count(Listing(line), " Bolt"), 2);
  // The components are Pump.1, its Bolt.1 and Line.1, and the outer Bolt.1.
  EXPECT_EQ(Count(Export(line, "txt"), "- Product : "), 4);
  EXPECT_EQ(Count(Export(line, "wrl"), "DEF Bolt_1"), 2);

  KIVNavigBox tree;
  tree.AddRoot(line.Root());
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("Pump.1"));
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, 0));
  application.Do([&] { KIVISpecObject_var(line.Root())->Update(); });
  // The results are dropped on purpose, since the point is that the calls return; the dump after
  // reopening then shows that none of these walks changed the structure.
  for (const char* mode : {"VisuMode", "EditMode"}) {
    (void)KIVPrdWorkModeServices::ChangeWorkMode(mode, line.Root());
  }
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), whole);
}

TEST_F(Ring, ItsComponentsCanBeRenamedAndReplaced) {
  application.Do([&] { Must(KIVIAProduct_var(line.Find("Pump.1"))->SetName("Skid")); });
  // The dump adds the part number in brackets when the instance name is not made from it, so Skid
  // shows (Pump) while Bolt.1 shows nothing.
  EXPECT_EQ(line.Dump(), "Line\n  Skid (Pump)\n    Bolt.1\n    Line.1\n  Bolt.1\n");
  const TestAssembly valve("Valve");
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Skid")), KIVIAProduct_var(valve.Root()),
                              /*allInstances=*/0, successor.Out()));
  });
  // The valve takes over the name Skid, and the ring is gone because the valve has no children.
  EXPECT_EQ(line.Dump(), "Line\n  Skid (Valve)\n  Bolt.1\n");
}

TEST_F(Ring, IsCopiedAndCanBeBrokenUp) {
  // Each format gets a plant of its own, named after it. One child means that the copy of the ring
  // came to an end and arrived as a single component.
  for (const char* format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    const TestAssembly plant(format);
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
    Must(KIVSpecClipboard::Paste(plant.Root(), format, pasted));
    EXPECT_EQ(plant.Root()->GetChildrenCount(), 1) << format;
  }

  // Line.1 belongs to the pump's document although it is found through the line, so undo and redo
  // are called on the pump. Reopening checks that the broken ring is also what gets saved.
  application.Do([&] { TestAssembly::Remove(line.Find("Pump.1/Line.1")); });
  pump.Undo();
  EXPECT_EQ(line.Dump(), whole);
  pump.Redo();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Bolt.1\n  Bolt.1\n");
}

}  // namespace
