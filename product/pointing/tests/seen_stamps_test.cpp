// One second passes during all of this, as it does while one update computes a whole machine.

#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVTime.h"
#include "product/KIVProductStructure.h"
#include "product/model/PrdLists.h"
#include "product/testing/TestAssembly.h"

namespace {

/// Hall > Line.1, Foot.1; Line > Pump.1; Pump > Bolt.1. In the hall, four things follow the head of
/// the bolt.
struct Followers : testing::Test {
  Followers() {
    KIVSetClock([] { return 1'800'000'000; });
    const KIVILinkableObject_var face =
        KIVShapeServices::FindElement(bolt.AddBox(1, 1, 1), "Face.1");
    KIVIPrdObjectPublisher_var(bolt.Root())
        ->Publish("Head", bolt.Root()->AddConnector(face, nullptr));
    Place(pump.Add(pump.Root(), bolt), 1, 0, 0);
    Place(largePump.Add(largePump.Root(), bolt), 2, 0, 0);
    line.Add(line.Root(), pump);
    hall.Add(hall.Root(), line);
    hall.Add(hall.Root(), foot);
    application.Do([&] { Follow(); });
    for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
    for (const TestAssembly* each : {&hall, &largePump}) each->Save(folder);
    Must(KIVDocumentServices::SaveCopy(bolt.Document(), longBolt));
  }
  ~Followers() override { KIVSetClock({}); }

  void Follow() const {
    const KIVIProduct_var target = hall.Find("Line.1/Pump.1/Bolt.1");
    const KIVIPrdObjectPublisher_var publisher = target, top = hall.Root();
    const auto head = KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject("Head"));
    KIVListPtrIUnknown path{hall.Find("Foot.1").GetComponent(), target.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(foot.Root())->CreateInput(&path, head, input.Out()));
    KIVUnicodeString name = "Head";
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(hall.Container())->CreatePrdLink("Link");
    Must(link->SetValue(publisher, name));
    top->Publish(name, nullptr);
    top->PublishLowerPublication(name, publisher, name);
    KIVIPrdDiscipline_var(hall.Root()->GetDiscipline("ASMGEOMETRY", true))
        ->CreateConnection("Joint", nullptr, nullptr)
        ->AddConnector(head, "First");
  }

  /// An input, a link, a publication and a joint.
  std::vector<KIVISpecObject_var> List() const {
    std::vector<KIVISpecObject_var> all;
    const auto add = [&](const TestDocument& document, const char* type) {
      for (const KIVISpecObject_var each : document.Container()->ListMembersHere(type)) {
        all.push_back(each);
      }
    };
    add(foot, "KIVIPrdContextInput");
    add(hall, "KIVIPrdLink");
    add(hall, "KIVIPrdPublication");
    add(hall, "KIVIConnection");
    return all;
  }

  std::vector<std::string> OutOfDate() const {
    std::vector<std::string> types;
    for (const KIVISpecObject_var& each : List()) {
      if (!each->IsUpToDate()) types.push_back(each->GetImpl()->IsA());
    }
    return types;
  }

  TestApplication application;
  const TemporaryFolder folder;
  const KIVUnicodeString longBolt = folder.File("Long bolt.KIVPart");  // made from the bolt
  const TestPart bolt{"Bolt"}, foot{"Foot"};
  const TestAssembly hall{"Hall"}, line{"Line"}, pump{"Pump"}, largePump{"Large pump"};
};

TEST_F(Followers, NoticeWhatWasReplacedWhileTheyWereClosed) {
  const struct {
    const TestAssembly& assembly;
    const char* component;
    KIVUnicodeString successor;
  } cases[] = {{line, "Pump.1", largePump.Path()}, {largePump, "Bolt.1", longBolt}};
  EXPECT_THAT(OutOfDate(), testing::IsEmpty());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.component);
    const KIVUnicodeString assembly = c.assembly.Path();
    CloseAllDocuments();
    TestAssembly::Open(assembly);
    const KIVIAProduct_var successor = TestAssembly::Open(c.successor).Root();
    application.Do([&] {
      Must(KIVIAProducts_var(c.assembly.Root())
               ->ReplaceProduct(KIVIAProduct_var(c.assembly.Find(c.component)), successor, 0,
                                KIVIAProduct_var().Out()));
    });
    c.assembly.Save(folder);
    CloseAllDocuments();
    TestAssembly::Open(hall.Path());
    EXPECT_THAT(OutOfDate(),
                testing::ElementsAre("PRDCTXINPUT", "PRDLINK", "PUBLISHING", "CONNECTION"));
    for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
    hall.Reopen(folder);
    EXPECT_THAT(OutOfDate(), testing::IsEmpty());
  }
}

TEST_F(Followers, AreUpToDateInWhatIsPastedAsNew) {
  const KIVIProduct_var cell = hall.Add(hall.Root(), KIVUnicodeString("Cell"));
  const KIVIPrdObjectPublisher_var top = cell->GetReferenceProduct(), screw = hall.Add(cell, bolt);
  KIVUnicodeString name = "Head";
  application.Do([&] {
    top->Publish(name, nullptr);
    top->PublishLowerPublication(name, screw, name);
  });
  for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
  const std::size_t count = List().size();

  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({KIVBaseUnknown_var(cell)}));
  application.Do([&] { Must(KIVSpecClipboard::Paste(hall.Root(), "KIVSpecBreakLink", pasted)); });
  EXPECT_EQ(List().size(), count + 1);
  EXPECT_THAT(OutOfDate(), testing::IsEmpty());
}

}  // namespace
