#include <gtest/gtest.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A saved pump of two bolts, "A" and "B".
struct FormerNames : testing::Test {
  FormerNames() {
    Fill(pump);
    pump.Save(folder);
  }
  ~FormerNames() override { CloseAllDocuments(); }

  void Fill(const TestAssembly& assembly) {
    for (const char* const name : {"A", "B"}) {
      Must(KIVIAProduct_var(assembly.Add(assembly.Root(), bolt))->SetName(name));
    }
  }

  /// Each rename is a command of its own.
  void Rename(const TestAssembly& assembly,
              std::initializer_list<std::pair<const char*, const char*>> renames) {
    for (const auto& [from, to] : renames) {
      application.Do([&] { Must(KIVIAProduct_var(assembly.Find(from))->SetName(to)); });
    }
  }

  /// What the file tells about former names.
  std::string Stored() const {
    pump.Save(folder);
    const KIVISpecAttrAccess_var root(pump.Root());
    return root->GetString(kPrdKeys.ASMPRODUCT_Renames).ConvertToChar();
  }

  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bolt{"Bolt"};
  const TestAssembly pump{"Pump"};
};

TEST_F(FormerNames, ThatNoFileHasSeenTakeNoRoomInOne) {
  Rename(pump, {{"A", "New"}, {"New", "C"}, {"B", "New"}});
  application.Do([&] {  // a clone has to know the names of today, and leaves the original as it is
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({pump.Find("C")}));
    Must(KIVSpecClipboard::Paste(pump.Root(), "KIVSpecBreakLink", pasted));
  });
  Rename(pump, {{"New", "D"}});
  EXPECT_EQ(Stored(), "Components:A!Components:C!Components:B!Components:D!");
}

TEST_F(FormerNames, AreForgottenWithTheUndo) {
  const KIVBaseUnknown_var component = pump.Find("A").GetComponent();
  Rename(pump, {{"A", "New"}, {"New", "C"}});
  application.Do([&] { TestAssembly::Remove(pump.Find("C")); });
  pump.Save(folder);
  pump.Document()->EmptyUndo();
  Rename(pump, {{"B", "D"}});
  component->AddRef();
  EXPECT_EQ(component->Release(), 1);  // nobody else holds it
}

TEST_F(FormerNames, OfAPumpThatTakesThePlaceOfAnotherAttractNoPath) {
  for (const bool isSaved : {false, true}) {
    SCOPED_TRACE(isSaved);
    const TestAssembly line("Line"), other("Other");
    line.Add(line.Root(), pump);
    Fill(other);
    other.Save(folder);
    Rename(other, {{"A", "free"}, {"B", "A"}, {"free", "B"}});
    if (isSaved) other.Save(folder);
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
    Must(link->SetProductValue(line.Find("Pump.1/A")));
    application.Do([&] {
      KIVIAProduct_var added;
      Must(KIVIAProducts_var(line.Root())
               ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.1")),
                                KIVIAProduct_var(other.Root()), 0, added.Out()));
    });
    line.Save(folder);
    KIVIProduct_var found;
    Must(link->ResolveProduct(found.Out()));
    EXPECT_EQ(NameOf(found), "A");
    KIVDocument* const closed = line.Document();
    Must(KIVDocumentServices::Remove(closed, /*force=*/1));
    Must(KIVDocumentServices::Remove(other.Document(), /*force=*/1));
  }
}

}  // namespace
