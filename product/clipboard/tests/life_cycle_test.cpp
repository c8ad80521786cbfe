// The clipboard while documents are saved, closed and undone around it.

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialogScript.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVFiles.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVVisPropertiesValues.h"
#include "product/clipboard/tests/Pasting.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/model/PrdRoots.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A line as a user opens it: only its links keep the pump and the bolt in the session.
class OpenedLine : public testing::Test {
 protected:
  // The bolt stands at z 5 in the pump and the pump at y 20 in the line, so the tests can tell a
  // position in the pump from one in the line. The dump is taken after Reopen, because the tests
  // compare with the state that comes from the files.
  OpenedLine() {
    bolt.AddBox(1, 1, 1);
    Place(pump.Add(pump.Root(), bolt), 0, 0, 5);
    pump.Add(pump.Root(), "Seal");
    Place(line.Add(line.Root(), pump), 0, 20, 0);
    line.Add(line.Root(), "Shelf");
    line.Reopen(folder);
    before = line.Dump();
  }

  // Members are destroyed in reverse order, so the folder outlives the application and the
  // documents declared after it.
  TemporaryFolder folder;
  TestApplication application;
  TestPart bolt{"Bolt"};
  TestAssembly line{"Line"}, pump{"Pump"};
  // What the reopened line looks like before a test touches it.
  std::string before;
};

TEST_F(OpenedLine, ACopyIsNoChangeAndAPasteChangesOnlyItsTarget) {
  // The undone addition leaves a step to redo, which a copy must not use up.
  application.Do([&] { line.Add(line.Root(), "Undone"); });
  line.Undo();
  // Saving after the undo clears the dirty state, so the check below sees only what Copy does.
  line.Save(folder);
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1"), line.Find("Shelf.1")}));
  EXPECT_FALSE(line.Document()->GetDirty());
  line.Redo();

  // The linked paste comes first, which settles the positions that the index below counts on.
  for (const char* const format : {kLinked, kAsNew}) {
    SCOPED_TRACE(format);
    Must(TryPaste(line.Root(), format));
    EXPECT_FALSE(pump.Document()->GetDirty());
    EXPECT_FALSE(bolt.Document()->GetDirty());
  }
  // Child 5 is the new pump: 0 and 1 are Pump.1 and Shelf.1, 2 is the redone addition, 3 and 4
  // came from the linked paste. Had the redo brought nothing back, the index would point at
  // another component.
  KIVDocument* const duplicate = PrdDocumentOf(ChildrenOf(line.Root())[5]->GetReferenceProduct());
  EXPECT_NE(duplicate, pump.Document());
  EXPECT_EQ(KIVPrdDocServices::IsDocUsedAsProduct(line.Document(), duplicate), S_OK);
}

TEST_F(OpenedLine, ACutComponentKeepsWhatWasItsOwnThroughASave) {
  KIVVisPropertiesValues red;
  red.SetValue(KIVVisColor, 0xff0000);
  // Gives the pump a moved bolt, a colour, an inactive seal and a bolt whose shape is off, all set
  // through the component in the line and so all to be carried by the cut.
  application.Do([&] {
    KIVIBlockMovable_var(line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
    Place(line.Find("Pump.1/Bolt.1"), 7, 0, 0);
    Must(
        KIVIVisProperties_var(line.Find("Pump.1"))->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
    (void)KIVIPrdActivation_var(line.Find("Pump.1/Seal.1"))->SetInactive();
    Must(KIVIAProduct_var(line.Find("Pump.1/Bolt.1"))->DeactivateDefaultShape());
  });
  // Cuts the component's name off the dump, as a pasted component may be named differently, and
  // keeps its position and all that is below. A dump without " at " would make substr throw.
  const auto below = [](const KIVIProduct_var& product) {
    const std::string dump = Dump(product);
    return dump.substr(dump.find(" at "));
  };
  const std::string expected = below(line.Find("Pump.1"));
  Must(KIVSpecClipboard::Cut({line.Find("Pump.1")}));
  // The save falls between cut and paste, when the component is in the clipboard but no longer in
  // the line.
  line.Save(folder);

  for (const char* const format : {kLinked, kAsNew}) {
    SCOPED_TRACE(format);
    Must(TryPaste(line.Root(), format));
    const KIVIProduct_var copy = ChildrenOf(line.Root()).back();
    EXPECT_EQ(below(copy), expected);
    // The dump is not relied on for the shape and the colour, so both are asked for separately.
    EXPECT_FALSE(KIVIPrdActivation_var(FindBelow(copy, "Bolt.1"))->ShapeActivated());
    KIVVisPropertiesValues seen;
    EXPECT_EQ(KIVIVisProperties_var(copy)->GetPropertiesAtt(seen, KIVVisColor, KIVVisLook), S_OK);
    EXPECT_EQ(seen, red);
  }
  // Taken with both pastes in place, so the comparison after reopening shows that the files hold
  // the same as the session.
  const std::string now = line.Dump();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), now);
}

TEST_F(OpenedLine, AnUndoneCutCanStillBePasted) {
  Must(KIVSpecClipboard::Cut({line.Find("Pump.1/Seal.1")}));
  line.Undo();
  EXPECT_EQ(line.Dump(), before);
  Must(TryPaste(line.Find("Shelf.1")));
  // The seal keeps its place in the line when it changes its parent. It has no offset in the pump,
  // the pump stands at 0 20 0 and the shelf at the origin, which leaves 0 20 0.
  EXPECT_EQ(Dump(line.Find("Shelf.1")), "Shelf.1\n  Seal.1 at 0 20 0\n");
}

TEST_F(OpenedLine, ACutDuplicateThatHasNoFileYetIsNotLost) {
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  Must(TryPaste(line.Root(), kAsNew));
  // From here until the next paste the new pump is in no assembly and in no file, so only the
  // clipboard can keep it.
  Must(KIVSpecClipboard::Cut({ChildrenOf(line.Root()).back()}));
  Must(TryPaste(line.Find("Shelf.1")));
  KIVOpenClipboard();
  line.Reopen(folder);
  // The copy stands at 0 20 0 like its original, and its bolt still at 0 0 5 within it, after a
  // round trip through the files.
  EXPECT_EQ(Dump(line.Find("Shelf.1")),
            "Shelf.1\n  Copy (1) of Pump.1 at 0 20 0\n    Bolt.1 at 0 0 5\n    Seal.1\n");
}

TEST(UndoneCopyAsNew, IsLeftOutWhenAllThatHasChangedIsSaved) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line("Line"), pump("Pump");
  const KIVIProduct_var component = line.Add(line.Root(), pump);
  line.Save(folder);
  // The pump already has a file from the save above, while the seal is known only to the session.
  application.Do([&] { pump.Add(pump.Root(), TestPart("Seal")); });
  // Copy and paste share one transaction, so the single Undo below takes back the whole paste.
  application.Do([&] {
    Must(KIVSpecClipboard::Copy({component}));
    Must(TryPaste(line.Root(), kAsNew));
  });
  line.Undo();
  // The copy of the pump uses the seal too. The seal gets its file only in this save.
  Must(KIVDocumentServices::SaveAll());
  // Goes through all documents of the session, so a leftover of the undone paste that is still
  // listed would have to be unchanged as well.
  for (const KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    EXPECT_FALSE(document->GetDirty()) << document->displayName();
  }
  // The redo brings the copy back after the save that left it out, and Reopen must then store it
  // with its seal.
  line.Redo();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Seal.1\n  Copy (1) of Pump.1\n    Seal.1\n");
}

TEST(UndoneCopyAsNew, IsNoChangeWhateverHappensToAPartThatItFollows) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const TestPart door("Door");
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  // The parameter lives in the line and is published by the frame, while the relation that reads
  // it lives in the door. A change in the line therefore reaches the door and whatever was copied
  // from it.
  const KIVICkeParm_var height =
      KIVICkeParmFactory_var(line.Container())->CreateInteger("Height", 10);
  KIVIParmPublisher_var(frame->GetReferenceProduct())->Append(height);
  KIVIParmPublisher_var(door.Root())
      ->Append(KIVICkeParmFactory_var(door.Container())->CreateRelation("DoorHeight", {height}));
  const KIVIProduct_var component = line.Add(line.Root(), door);
  line.Save(folder);
  Must(KIVSpecClipboard::Copy({component}));
  application.Do([&] { Must(TryPaste(line.Root(), kAsNew)); });
  line.Undo();

  // The events build on each other and must stay in this order: the undo takes back the new
  // document of the frame, not the change of the height to 20, and the redo needs that undo before
  // it.
  const std::pair<const char*, std::function<void()>> events[] = {
      {"its length changes", [&] { application.Do([&] { Must(height->Valuate(20)); }); }},
      {"it gets a document of its own",
       [&] {
         KIVIProduct_var root;
         application.Do([&] { Must(KIVIPrdReferenceDocStatus_var(frame)->Externalize(root)); });
       }},
      {"that is undone", [&] { line.Undo(); }},
      {"that is redone", [&] { line.Redo(); }},
  };
  // Saving after each event names the one that made the undone copy count as a change.
  for (const auto& [what, happens] : events) {
    happens();
    EXPECT_EQ(ErrorKeyOf(KIVDocumentServices::SaveAll()), "no failure") << what;
  }
}

TEST(UndoneCopyAsNew, ClashesWithItsOriginalOnlyWhileItIsInUse) {
  TestApplication application;
  const TestAssembly line("Line"), motor("Motor"), pump("Pump"), other("Other");
  motor.Add(motor.Root(), pump);
  line.Add(line.Root(), motor);
  Must(KIVSpecClipboard::Copy({line.Find("Motor.1")}));
  application.Do([&] { Must(TryPaste(other.Root(), kAsNew)); });
  // Puts the duplicate itself on the clipboard, so that it can be pasted as a link after its own
  // paste is undone.
  Must(KIVSpecClipboard::Copy({other.Find("Motor.1")}));
  other.Undo();
  // Now only the duplicate still has the pump below it. The original motor could go into the pump
  // without closing a circle.
  TestAssembly::Remove(motor.Find("Pump.1"));
  const auto insertMotorIntoPump = [&] {
    return ErrorKeyOf(KIVPrdDocServices::IsInsertPossible(pump.Root(), motor.Root(), 0));
  };
  EXPECT_EQ(insertMotorIntoPump(), "no failure");

  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  const int reported = reporter->GetCount();
  // Inserts for real what was only asked about above. The count of reports must stay the same
  // through the insertion, its undo and its redo.
  application.Do([&] { pump.Add(pump.Root(), motor); });
  pump.Undo();
  pump.Redo();
  EXPECT_EQ(reporter->GetCount(), reported);
  // Takes the motor out again, so that the pump is empty when the duplicate returns.
  pump.Undo();

  // The linked paste puts the duplicate back in use, with the pump below it. Inserting the
  // original motor into that pump is now refused, until the paste is undone.
  application.Do([&] { Must(TryPaste(other.Root(), kLinked)); });
  EXPECT_EQ(other.Dump(), "Other\n  Motor.1\n    Pump.1\n");
  EXPECT_EQ(insertMotorIntoPump(), "ProductERR_34");
  other.Undo();
  EXPECT_EQ(insertMotorIntoPump(), "no failure");
}

TEST(UndoneCopyAsNew, DoesNotKeepOutTheNextVersionOfAPart) {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump"), valve("Valve");
  const TestPart seal("Seal"), next("Next");
  valve.Add(valve.Root(), seal);
  pump.Add(pump.Root(), valve);
  // The seal is used twice below the pump, once directly and once through the valve.
  const KIVIAProduct_var old(pump.Add(pump.Root(), seal));
  const KIVIProduct_var component = line.Add(line.Root(), pump);
  Must(KIVSpecClipboard::Copy({component}));
  application.Do([&] { Must(TryPaste(line.Root(), kAsNew)); });
  // The reference is fetched before the undo, as the component that leads to it is gone
  // afterwards.
  const KIVIProduct_var copy = ChildrenOf(line.Root()).back()->GetReferenceProduct();
  line.Undo();
  // The new part takes the part number of the seal, so the two cannot be told apart by number.
  next.Root()->SetPartNumber("Seal");
  const KIVIAProduct_var nextVersion(next.Root());
  KIVIAProduct_var successor;
  EXPECT_EQ(ErrorKeyOf(KIVIAProducts_var(copy)->ReplaceProduct(
                KIVIAProduct_var(ChildrenOf(copy).back()), nextVersion, 0, successor.Out())),
            "ProductERR_34")
      << "the valve in the copy goes on using the old one";
  // With -1 the replacement is asked for all instances, not for one as above. It succeeds although
  // the undone copy still uses the old seal.
  Must(KIVIAProducts_var(pump.Root())
           ->ReplaceProduct(old, nextVersion, /*allInstances=*/-1, successor.Out()));
  EXPECT_EQ(KIVIProduct_var(successor)->GetReferenceProduct(), next.Root());
}

TEST_F(OpenedLine, ADuplicateKeepsTheFileNameWhereThePartNumberIsNone) {
  // A part number may hold characters that a file name cannot. The duplicate builds its number
  // from this one, but its file name from the file name of the original.
  application.Do([&] { pump.Root()->SetPartNumber("../Pump"); });
  ASSERT_EQ(pump.Root()->GetPartNumber(), "../Pump");
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  Must(TryPaste(line.Root(), kAsNew));
  const KIVIProduct_var duplicate = ChildrenOf(line.Root()).back()->GetReferenceProduct();
  EXPECT_EQ(duplicate->GetPartNumber(), "Copy (1) of ../Pump");
  EXPECT_EQ(PrdDocumentOf(duplicate)->StorageName(), "Copy (1) of Pump.KIVProduct");
}

TEST_F(OpenedLine, NoDuplicateIsNamedLikeADocumentThatAnotherHasBrought) {
  // This part takes the first name that a duplicate of the bolt would get, and it lies deep below
  // the line, not beside the bolt.
  pump.Add(pump.Root(), TestPart("Copy (1) of Bolt"));
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  plant.Add(plant.Root(), bolt);
  plant.Reopen(folder);
  Must(KIVDocumentServices::Unload({pump.Document()}));
  Must(KIVSpecClipboard::Copy({plant.Find("Line.1"), plant.Find("Bolt.1")}));
  const TestAssembly other("Other");
  Must(TryPaste(other.Root(), kAsNew));
  // The bolt was copied last, so its duplicate is the last child. Copy (1) is taken, which leads
  // to Copy (2).
  EXPECT_EQ(ChildrenOf(other.Root()).back()->GetPartNumber(), "Copy (2) of Bolt");
}

TEST_F(OpenedLine, DraggingCanBeSetToMakeNewReferences) {
  // The variable and the drag type are both set before the copy and hold until the end of the
  // test, since the paste names no format and has to find it through them.
  const ScopedEnv variable("DragAndDropFormat", "Breaklink");
  const KIVCCPTypeScope drag(KIVCCPDragAndDrop);
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  Must(TryPaste(line.Root()));
  EXPECT_EQ(ChildrenOf(line.Root()).back()->GetPartNumber(), "Copy (1) of Pump");
}

TEST_F(OpenedLine, OneWarningTellsOfAllDesignContextsThatARemovalTakes) {
  const KIVApplicationFrame frame;
  const TestPart cover("Cover"), door("Door");
  KIVListValKIVBaseUnknown_var contexts;
  // Both parts get their component in the line as context, and both components go into one list,
  // so that a single Delete meets two contexts.
  application.Do([&] {
    for (const TestPart* const part : {&cover, &door}) {
      const KIVIProduct_var component = line.Add(line.Root(), *part);
      int index = 0;
      Must(part->Root()->AddContext(component, index));
      contexts.Append(component);
    }
  });
  Must(KIVSpecClipboard::Delete(contexts));
  EXPECT_EQ(line.Dump(), before);
  const auto shown = KIVDialogScript::GetShown();
  ASSERT_EQ(std::distance(shown.begin(), shown.end()), 1);
  // SearchSubString gives a position, so 0 counts as found and a negative number means that the
  // name is missing.
  EXPECT_GE(shown.begin()->SearchSubString("Cover"), 0) << shown.begin()->ConvertToChar();
}

TEST_F(OpenedLine, AComponentWhoseFileIsLostCanBeDeletedButNotCut) {
  // The path is read first, because the document that knows it is closed in the next step.
  const KIVUnicodeString file = pump.Path();
  CloseAllDocuments();
  std::filesystem::remove(KIVToPath(file));
  const TestAssembly opened = TestAssembly::Open(folder.File("Line.KIVProduct"));
  const std::string broken = opened.Dump();
  EXPECT_EQ(ErrorKeyOf(KIVSpecClipboard::Cut({opened.Find("Pump.1")})), "ProductERR_806");
  // With a good component on the clipboard, the failure of the paste can only come from its
  // target.
  Must(KIVSpecClipboard::Copy({opened.Find("Shelf.1")}));
  EXPECT_EQ(ErrorKeyOf(TryPaste(opened.Find("Pump.1"))), "ProductERR_806");
  EXPECT_EQ(opened.Dump(), broken);

  Must(KIVSpecClipboard::Delete({opened.Find("Pump.1")}));
  EXPECT_EQ(opened.Dump(), "Line\n  Shelf.1\n");
  // The undo brings back the component without its file, just as it was opened.
  opened.Undo();
  EXPECT_EQ(opened.Dump(), broken);
}

}  // namespace
