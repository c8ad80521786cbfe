// Structures that test the walks: a chain that is very long, and one that has no end.

#include <gmock/gmock.h>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "product/KIVProductStructure.h"
#include "product/services/PrdLists.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::HasSubstr;

int Count(const std::string& text, const std::string& piece) {
  int count = 0;
  for (std::size_t at = 0; (at = text.find(piece, at)) != text.npos; at += piece.size()) ++count;
  return count;
}

/// What can be written about a structure.
class WrittenOut : public testing::Test {
 protected:
  std::string Bill(const TestAssembly& assembly, int (KIVIAsmBom::*convert)()) const {
    const KIVIAsmBom_var bill = assembly.Root();
    EXPECT_EQ(bill->ComputeBom(nullptr), BomComputed);
    EXPECT_EQ((bill.Get()->*convert)(), BomConverted);
    bill->PrintBom(folder.File("bill"));
    return folder.Read("bill");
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

  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
};

/// The line holds the pump and the pump the line, each with a bolt: an older file of the line has
/// been put back.
class Ring : public WrittenOut {
 protected:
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
  const std::string whole = "Line\n  Pump.1\n    Bolt.1\n    Line.1\n  Bolt.1\n";
};

TEST_F(Ring, EndsAtTheComponentThatClosesItForEveryWalk) {
  const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
  ASSERT_GE(errors->GetCount(), 1);
  EXPECT_EQ(std::string(errors->GetError(1)->GetMsgId()), "ProductERR_907");
  ASSERT_EQ(line.Dump(), whole);
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1\n  Line.1\n    Pump.1\n    Bolt.1\n");
  EXPECT_THAT(Bill(line, &KIVIAsmBom::ConvertToTxt), HasSubstr("Pump"));
  EXPECT_EQ(Count(Listing(line), " Bolt"), 2);
  EXPECT_EQ(Count(Export(line, "txt"), "- Product : "), 4);
  EXPECT_EQ(Count(Export(line, "wrl"), "DEF Bolt_1"), 2);

  KIVNavigBox tree;
  tree.AddRoot(line.Root());
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("Pump.1"));
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, 0));
  application.Do([&] { KIVISpecObject_var(line.Root())->Update(); });
  for (const char* mode : {"VisuMode", "EditMode"}) {
    (void)KIVPrdWorkModeServices::ChangeWorkMode(mode, line.Root());
  }
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), whole);
}

TEST_F(Ring, IsCopiedAndCanBeBrokenUp) {
  for (const char* format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    const TestAssembly plant(format);
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
    Must(KIVSpecClipboard::Paste(plant.Root(), format, pasted));
    EXPECT_EQ(plant.Root()->GetChildrenCount(), 1) << format;
  }

  application.Do([&] { TestAssembly::Remove(line.Find("Pump.1/Line.1")); });
  pump.Undo();
  EXPECT_EQ(line.Dump(), whole);
  pump.Redo();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Bolt.1\n  Bolt.1\n");
}

}  // namespace
