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
  // The order matters: the followers can only be made when the hall is complete, they are updated
  // before the save, and the bolt is copied when it already has its publications.
  Followers() {
    KIVSetClock([] { return 1'800'000'000; });
    const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
    for (const auto& [name, face] : {std::pair("Head", "Face.1"), std::pair("Tip", "Face.2")}) {
      const KIVILinkableObject_var end = KIVShapeServices::FindElement(box, face);
      KIVIPrdObjectPublisher_var(bolt.Root())
          ->Publish(name, bolt.Root()->AddConnector(end, nullptr));
    }
    Place(pump.Add(pump.Root(), bolt), 1, 0, 0);
    // The large pump holds the bolt at another place, 2 instead of 1, but under the same component
    // name, Bolt.1.
    Place(largePump.Add(largePump.Root(), bolt), 2, 0, 0);
    line.Add(line.Root(), pump);
    hall.Add(hall.Root(), line);
    hall.Add(hall.Root(), foot);
    application.Do([&] { Follow(); });
    for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
    // The large pump is not part of the hall, so it is saved separately.
    for (const TestAssembly* each : {&hall, &largePump}) each->Save(folder);
    Must(KIVDocumentServices::SaveCopy(bolt.Document(), longBolt));
  }
  ~Followers() override { KIVSetClock({}); }

  void Follow() const {
    // This is the bolt as the hall sees it, not the part itself, so the whole way through line and
    // pump counts.
    const KIVIProduct_var target = hall.Find("Line.1/Pump.1/Bolt.1");
    const KIVIPrdObjectPublisher_var publisher = target, top = hall.Root();
    const auto head = KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject("Head"));
    // The path starts at the component that holds the input and ends at the one it reads from.
    KIVListPtrIUnknown path{hall.Find("Foot.1").GetComponent(), target.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(foot.Root())->CreateInput(&path, head, input.Out()));
    KIVUnicodeString name = "Head";
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(hall.Container())->CreatePrdLink("Link");
    Must(link->SetValue(publisher, name));
    // The publication of the hall is made without an object of its own; the next call makes it
    // lead to Head of the bolt.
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
    // The expected type names in the test below follow this same order.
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
  // Initialized from folder, which therefore has to be declared before it.
  const KIVUnicodeString longBolt = folder.File("Long bolt.KIVPart");  // made from the bolt
  const TestPart bolt{"Bolt"}, foot{"Foot"};
  const TestAssembly hall{"Hall"}, line{"Line"}, pump{"Pump"}, largePump{"Large pump"};
};

// Only the document of a case is open while its change happens, so the hall has to notice the
// difference when it is opened later. Each round ends with an update, so the next one starts with
// followers that are up to date.
TEST_F(Followers, NoticeWhatIsAnotherOneSinceTheyWereClosed) {
  const auto replace = [&](const TestAssembly& assembly, const char* component,
                           const KIVUnicodeString& successor) {
    const KIVIAProduct_var reference = TestAssembly::Open(successor).Root();
    Must(KIVIAProducts_var(assembly.Root())
             ->ReplaceProduct(KIVIAProduct_var(assembly.Find(component)), reference, 0,
                              KIVIAProduct_var().Out()));
  };
  // Looked up at each call, because the documents are closed and opened again between the cases.
  const auto box = [&] {
    return KIVISpecObject_var(KIVShapeServices::ListShapes(bolt.Document())[1]);
  };
  const auto face = [&](const char* name) { return KIVShapeServices::FindElement(box(), name); };
  const std::vector<std::string> none, all{"PRDCTXINPUT", "PRDLINK", "PUBLISHING", "CONNECTION"};
  // The cases build on one another, since each saves its change and the next starts from those
  // files. The last one, for instance, changes the large pump, which the hall contains only since
  // the third.
  const struct {
    const char* what;
    const TestDocument& document;
    std::function<void()> happen;
    const std::vector<std::string>& outOfDate;
  } cases[] = {
      {"a copy of the pump that gets its name", line,
       [&] {
         KIVListValKIVBaseUnknown_var pasted;
         Must(KIVSpecClipboard::Copy({KIVBaseUnknown_var(line.Find("Pump.1"))}));
         Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
         // The original goes first and leaves its name to the copy. The way Line.1/Pump.1/Bolt.1
         // then reads as before but runs through another pump.
         TestAssembly::Remove(line.Find("Pump.1"));
         Must(KIVIAProduct_var(pasted[1])->SetName("Pump.1"));
       },
       all},
      {"a pump", line, [&] { replace(line, "Pump.1", pump.Path()); }, all},
      {"a pump once more", line, [&] { replace(line, "Pump.1", largePump.Path()); }, all},
      {"a publication that gets the name", bolt,
       [&] {
         // The name Head stays, but it now belongs to the publication that was Tip, on Face.2.
         const KIVIPrdObjectPublisher_var publisher = bolt.Root();
         EXPECT_TRUE(publisher->Unpublish("Head"));
         EXPECT_TRUE(publisher->RenamePublication("Tip", "Head"));
       },
       all},
      {"a face", bolt,
       [&] {
         const KIVIConnector_var head = KIVBaseUnknown_var::Adopt(
             KIVIPrdObjectPublisher_var(bolt.Root())->GetPublishedObject("Head"));
         head->SetConnectorElement(face("Face.3"));
       },
       all},
      {"only a name", bolt,
       [&] {
         // Head points at Face.3 since the case before, so this renames the very face that is
         // followed, and its box, without exchanging either.
         Must(KIVISpecObject_var(face("Face.3"))->SetName("Top"));
         Must(box()->SetName("Body"));
       },
       none},
      {"a bolt", largePump, [&] { replace(largePump, "Bolt.1", longBolt); }, all},
  };
  EXPECT_THAT(OutOfDate(), testing::IsEmpty());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const KIVUnicodeString file = c.document.Path();
    CloseAllDocuments();
    TestAssembly::Open(file);
    application.Do(c.happen);
    c.document.Save(folder);
    CloseAllDocuments();
    TestAssembly::Open(hall.Path());
    EXPECT_EQ(OutOfDate(), c.outOfDate);
    // The followers are listed anew, since the hall was just opened. Nothing may be out of date
    // after one more reopening, so what the update noted must also have been saved.
    for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
    hall.Reopen(folder);
    EXPECT_EQ(OutOfDate(), none);
  }
}

TEST_F(Followers, AreUpToDateInWhatIsPastedAsNew) {
  const KIVIProduct_var cell = hall.Add(hall.Root(), KIVUnicodeString("Cell"));
  // top is the reference of the cell and screw the bolt component in it, so the publication made
  // below stays inside the cell.
  const KIVIPrdObjectPublisher_var top = cell->GetReferenceProduct(), screw = hall.Add(cell, bolt);
  KIVUnicodeString name = "Head";
  KIVISpecObject_var box;
  const double size[] = {1, 1, 1};
  // The box is made in the container of the hall and becomes the shape of the nut, which gives the
  // joint a face within the cell to hold on to.
  Must(KIVShapeServices::MakeBox(hall.Container(), "Box", size, box));
  const KIVIProduct_var nut = hall.Add(cell, KIVUnicodeString("Nut"));
  nut->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(box), "Box");
  application.Do([&] {
    top->Publish(name, nullptr);
    top->PublishLowerPublication(name, screw, name);
    KIVIPrdDiscipline_var(cell->GetReferenceProduct()->GetDiscipline("ASMGEOMETRY", true))
        ->CreateConnection("Joint", nullptr, nullptr)
        ->AddConnector(FindBelow(cell->GetReferenceProduct(), "Nut.1")
                           ->AddConnector(KIVShapeServices::FindElement(box, "Face.1"), nullptr),
                       "First");
  });
  for (const KIVISpecObject_var& each : List()) application.Do([&] { each->Update(); });
  const std::size_t count = List().size();

  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({KIVBaseUnknown_var(cell)}));
  application.Do([&] { Must(KIVSpecClipboard::Paste(hall.Root(), "KIVSpecBreakLink", pasted)); });
  // At least two followers are new, as the cell holds a publication and a joint. They are up to
  // date although no update follows the paste.
  EXPECT_GT(List().size(), count + 1);
  EXPECT_THAT(OutOfDate(), testing::IsEmpty());
}

}  // namespace
