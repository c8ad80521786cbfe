// Adding, finding, replacing and removing components, the way a command does.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVVariant.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/object/KIVProductExt.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// A line with two pumps, each with a bolt; three documents.
class Components : public testing::Test {
 protected:
  // The pump is one assembly inserted twice, so both instances share its single bolt. A change
  // made below Pump.1, Pump.2 or the pump itself therefore shows under both, which many
  // expectations here build on.
  Components() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  // Hands back the raw result instead of passing it to Must, so that a refusal can be read with
  // ErrorKeyOf. The component that a success would yield is dropped.
  static HRESULT Insert(const KIVIProduct_var& father, const KIVIProduct_var& product) {
    KIVIAProduct_var component;
    return KIVIAProducts_var(father)->AddComponent(KIVIAProduct_var(product), component.Out());
  }

  // The request goes to the father of the old product, so it must be an instance that has one and
  // not a root. The tests pass 0 to exchange this instance alone and -1 to exchange its siblings
  // of the same design too.
  static HRESULT Replace(const KIVIProduct_var& old, const TestDocument& by, short allInstances) {
    KIVIAProduct_var successor;
    return KIVIAProducts_var(old->GetFatherProduct())
        ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(by.Root()), allInstances,
                         successor.Out());
  }

  // Compared before and after a call, this shows whether a refused creation or insertion left a
  // document open.
  static int CountDocuments() { return KIVSession::GetPtrSession()->GetDocuments().Size(); }

  static constexpr const char* kAsBuilt = "Line\n  Pump.1\n    Bolt.1\n  Pump.2\n    Bolt.1\n";

  // Members are built in this order and destroyed in reverse, so the documents go before the
  // application, and the folder goes last.
  TemporaryFolder folder;
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"};
  TestPart bolt{"Bolt"};
};

// The step is undone through the line and redone through the pump, which shows that it belongs to
// both documents and not just to the one that was asked.
TEST_F(Components, AnAdditionThroughOneInstanceShowsInAllAndIsOneStep) {
  const std::string withValves =
      "Line\n  Pump.1\n    Bolt.1\n    Valve.1\n  Pump.2\n    Bolt.1\n    Valve.1\n";
  NotificationLog log;
  KIVIProduct_var valve;
  application.Do([&] {
    valve = line.Add(line.Find("Pump.2"), "Valve");
    // Checked while the command is still running: the notification goes out at its end, not at the
    // moment of the addition.
    EXPECT_THAT(log.Lines(), IsEmpty());
  });
  EXPECT_EQ(valve, line.Find("Pump.2/Valve.1"));
  EXPECT_EQ(line.Dump(), withValves);
  // The valve appears below two instances but is announced once, under the instance through which
  // it was added, and "end" closes the batch.
  EXPECT_THAT(log.Lines(), ElementsAre("KIVPrdProductAddedNotification Pump.2", "end"));

  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);
  pump.Redo();
  EXPECT_EQ(line.Dump(), withValves);

  line.Save(folder);
  // A new process has nothing in memory, so the dump can come from the saved files alone. The path
  // is captured when the lambda is made, before that process runs.
  EXPECT_TRUE(InNewProcess(
      [&, path = line.Path()] { EXPECT_EQ(TestAssembly::Open(path).Dump(), withValves); }));
}

TEST_F(Components, ARemovalThroughOneInstanceShowsInAllAndFreesTheDocument) {
  NotificationLog log;
  application.Do([&] { Must(KIVIAProducts_var(line.Find("Pump.1"))->Remove("Bolt.1")); });
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n  Pump.2\n");
  EXPECT_THAT(log.Lines(), ElementsAre("KIVPrdProductRemovedNotification Pump.1", "end"));
  // The bolt was the pump's sole link to that document, so removing it ends the document's part in
  // the pump's undo. Undoing the removal must restore the link as well as the tree, which the last
  // line checks.
  EXPECT_FALSE(pump.Document()->IsDocForUndo(bolt.Document()));

  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);
  EXPECT_TRUE(pump.Document()->IsDocForUndo(bolt.Document()));
}

TEST_F(Components, AnAdditionMakesNoCopiesThatNobodyAskedFor) {
  pump.Add(pump.Root(), "Valve");
  // Lists the copies that exist already and walks no tree below Pump.1, so that the check does not
  // itself ask for the child it hopes not to find.
  for (const KIVISpecObject_var& copy :
       KIVSpecCopies::ListExisting(KIVISpecObject_var(line.Find("Pump.1")))) {
    EXPECT_FALSE(copy->Answers<KIVIProduct>() && NameOf(copy) == "Valve.1");
  }
}

// The lowest free number is taken, whatever the position: with Pump.1 removed, the new instance is
// called Pump.1 but stands last, after Pump.2.
TEST_F(Components, AFreedNumberIsUsedAgainAndUndoKeepsTheNamesUnique) {
  const auto add = [&] { application.Do([&] { line.Add(line.Root(), pump); }); };
  const KIVIProduct_var first = line.Find("Pump.1");
  application.Do([&] { line.Remove(first); });
  add();
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Pump.2", "Pump.1"));

  // The first undo takes the new Pump.1 away and the second brings the old one back. In this order
  // the two never bear the same name at once.
  line.Undo();
  line.Undo();
  // Undo must revive the same object and not make an equal one, so that handles taken before the
  // removal stay usable. With 1 and 2 both in use again, the next addition gets 3.
  EXPECT_EQ(line.Find("Pump.1"), first);
  add();
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Pump.1", "Pump.2", "Pump.3"));
}

TEST_F(Components, ARefusedInsertionChangesNothing) {
  const TestAssembly impostor("Other");
  // Gives a product with its own document the number of the bolt, which lies two levels below the
  // line. The clash must thus be found in the whole structure and not just among direct children.
  impostor.Root()->SetPartNumber("Bolt");
  // The first three rows close a circle in different ways: directly, through an instance of the
  // product itself, and from a component up to what contains it. The handles are fetched once for
  // all rows, which works because no row may change the tree.
  const struct {
    const char* what;
    KIVIProduct_var father, product;
    const char* error;
  } cases[] = {
      {"into itself", line.Root(), line.Root(), "ProductERR_35"},
      {"into its own instance", line.Find("Pump.1"), pump.Root(), "ProductERR_35"},
      {"into what it contains", pump.Root(), line.Root(), "ProductERR_35"},
      {"a part number that is taken", line.Root(), impostor.Root(), "ProductERR_34"},
      {"into a part", line.Find("Pump.1/Bolt.1"), impostor.Root(), "ProductERR_820"},
      {"nothing", line.Root(), nullptr, "ProductERR_832"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(ErrorKeyOf(Insert(c.father, c.product)), c.error);
    // Compared after each row, so that a refusal with side effects is reported under its own trace
    // and not under a later one.
    EXPECT_EQ(line.Dump(), kAsBuilt);
  }
}

// These calls sit below the command interface used by Insert, and they report the circle by
// throwing instead of by a result.
TEST_F(Components, NoOperationOfTheModelPutsAnAssemblyIntoItself) {
  const std::function<void()> operations[] = {
      [&] { pump.Root()->AddProduct(line.Root(), nullptr); },
      [&] {
        // The list starts with a bolt that could be added and ends with the line that could not.
        // The unchanged dump afterwards shows that the bolt did not stay behind.
        KIVIContainer_var container;
        KIVListValKIVBaseUnknown_var* created = nullptr;
        (void)pump.Root()->AddProducts({bolt.Root(), line.Root()}, container, created);
      },
      [&] {
        KIVIProduct_var successor;
        (void)pump.Root()->ReplaceProduct(pump.Find("Bolt.1"), line.Root(), successor);
      }};
  for (const auto& operation : operations) {
    EXPECT_THROW(operation(), KIVThrownError);
    EXPECT_EQ(line.Dump(), kAsBuilt);
  }
}

TEST_F(Components, AVetoedNewProductLeavesNeitherReferenceNorPartNumber) {
  // The rules of a type are asked in the order of their adding, so this one has the last word.
  struct Veto : KIVIInstanceListener {
    // Reacts to events with three arguments and lets the others pass. The lists count from 1, so
    // the middle argument is the parameter that carries the answer, and setting it to 0 refuses
    // the product.
    HRESULT SpecificEvent(const KIVIInstance_var&, const KIVBaseUnknown_var&,
                          const KIVListValKIVBaseUnknown_var& arguments) override {
      return arguments.Size() == 3 ? KIVICkeParm_var(arguments[2])->Valuate(0) : S_OK;
    }
    HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString&,
                             const KIVIValue_var&) override {
      return S_OK;
    }
  };
  const KIVIListenedType_var products = KIVParmDictionary::GetType("Product");
  // The listener hangs on the type and not on one product, so it is asked both for the existing
  // bolt and for the new valve below.
  Must(products->AddInstanceListener(KIVNew<Veto>()));
  EXPECT_EQ(ErrorKeyOf(Insert(line.Root(), bolt.Root())), "ProductERR_60");

  // A new product needs a reference before an instance of it can be refused. Equal member counts
  // before and after show that this reference was cleared away again.
  const int before = line.Container()->ListMembersHere("KIVISpecObject").Size();
  EXPECT_FALSE(line.Root()->AddProduct(KIVUnicodeString("Valve"), nullptr));
  EXPECT_EQ(line.Container()->ListMembersHere("KIVISpecObject").Size(), before);
  // S_OK means that the number is free, so a later product may still be called Valve.
  EXPECT_EQ(PrdTestUniquePartNumberInContainer(line.Container(), "Valve"), S_OK);
}

TEST_F(Components, OneThatIsGoneCannotBeAddedAgain) {
  const KIVIProduct_var gone = line.Add(line.Root(), "Valve");
  line.Remove(gone);
  // The handle outlives the removal but no longer stands for a usable product. The call answers
  // with an empty handle instead of making an instance of it.
  EXPECT_FALSE(line.Root()->AddProduct(gone, nullptr));
}

TEST_F(Components, OneWhoseDocumentWasClosedTellsThatInsteadOfTakingAName) {
  const TestAssembly plant("Plant");
  const KIVIAProduct_var stale(plant.Add(plant.Root(), "Line"));
  // Closes the document while a handle to one of its components is still held. The renaming must
  // then return an error, not act on content that is gone.
  Must(KIVDocumentServices::Remove(plant.Document()));
  EXPECT_EQ(ErrorKeyOf(stale->SetName("Line B")), "ProductERR_832");
}

TEST_F(Components, RulesHearOfEachThatComesOrGoes) {
  struct Listener : KIVIInstanceListener {
    HRESULT SpecificEvent(const KIVIInstance_var& target, const KIVBaseUnknown_var& event,
                          const KIVListValKIVBaseUnknown_var& arguments) override {
      // Insertions and removals carry the component as their one argument. Events of another
      // shape, such as the question with three arguments, are left out of the record.
      if (arguments.Size() != 1) return S_OK;
      const std::string name = KIVICkeSignature_var(event)->Name().ConvertToChar();
      heard.push_back(NameOf(target) + " " + name + " " + NameOf(arguments[1]));
      return S_OK;
    }
    HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString&,
                             const KIVIValue_var&) override {
      return S_OK;
    }
    std::vector<std::string> heard;
  };
  const auto listener = KIVNew<Listener>();
  Must(KIVIListenedType_var(KIVParmDictionary::GetType("Product"))->AddInstanceListener(listener));
  line.Remove(line.Add(line.Find("Pump.2"), "Valve"));
  // The targets are called Pump and Valve, without instance numbers: the events reach the designs
  // and not the instance Pump.2. Each is also heard once, although the pump has two instances.
  EXPECT_THAT(listener->heard,
              ElementsAre("Pump Insert Valve.1", "Valve Inserted Valve.1", "Pump Remove Valve.1"));
}

TEST_F(Components, ARemovalIsLoggedByTheFatherAndByTheComponent) {
  const KIVIProduct_var component = line.Find("Pump.1");
  RecordingDataManager manager;
  line.Remove(component);
  // Father and component each log the removal with the component as the object, so exactly two
  // matching entries are expected. The manager is created just before the removal and sees nothing
  // of the setup.
  const auto isItsRemoval = [&](const RecordingDataManager::Entry& entry) {
    return entry.operation == "removal" && entry.object == component;
  };
  EXPECT_THAT(manager.Take(), testing::Contains(testing::Truly(isItsRemoval)).Times(2));
}

TEST_F(Components, OneWhoseFileIsLostIsRenamedRemovedAndBroughtBack) {
  line.Save(folder);
  CloseAllDocuments();
  const std::string file = pump.Path().ConvertToChar(), away = file + ".away";
  // Hides the pump's file so that the line opens without it. If the renaming failed, the rest
  // would pass on an ordinary loaded pump and prove nothing, hence the assertion.
  ASSERT_EQ(std::rename(file.c_str(), away.c_str()), 0);
  TestAssembly::Open(line.Path());
  application.Do([&] { Must(line.Find("Pump.1")->SetPrdInstanceName("Spare")); });
  // Moves and removes in one command, so the undo must take back both. That is why the last dump
  // shows Spare without a position.
  application.Do([&] { line.Remove(Place(line.Find("Spare"), 1, 0, 0)); });
  line.Undo();
  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  line.Save(folder);

  CloseAllDocuments();
  // With the file back in place, the component finds its design and its bolt again under the name
  // it was given while the file was away.
  ASSERT_EQ(std::rename(away.c_str(), file.c_str()), 0);
  EXPECT_EQ(TestAssembly::Open(line.Path()).Dump(), "Line\n  Spare (Pump)\n    Bolt.1\n");
}

TEST_F(Components, ANewDocumentStaysOnlyWhenItsRootIsInserted) {
  const KIVIAProducts_var components(line.Root());
  KIVIAProduct_var added;
  const int before = CountDocuments();
  application.Do([&] {
    // Three refusals come first: a number taken further down, and two numbers with characters that
    // are not accepted. None may leave its document open, which is counted before the additions
    // that succeed.
    EXPECT_EQ(ErrorKeyOf(components->AddNewComponent("Part", "Bolt", added.Out())),
              "ProductERR_34");
    EXPECT_EQ(components->AddNewComponent("Part", "a:b", added.Out()), E_FAIL);
    EXPECT_EQ(components->AddNewProduct("a!b", added.Out()), E_FAIL);
    EXPECT_EQ(CountDocuments(), before);
    Must(components->AddNewComponent("Part", "Nut", added.Out()));
    Must(components->AddNewComponent("Product", "Frame", added.Out()));
    // An empty number asks for a generated one. The second part must see the first, so they become
    // Part1 and Part2 though both are made in the same command.
    for (int i = 0; i < 2; ++i) Must(components->AddNewComponent("Part", "", added.Out()));
  });
  // Nut, Frame and the two numbered parts make four new documents.
  EXPECT_EQ(CountDocuments(), before + 4);
  // The pointer is used after the undo, so this relies on the document staying open while its root
  // is in no assembly.
  const KIVDocument* const nut = PrdDocumentOf(line.Find("Nut.1")->GetReferenceProduct());
  line.Undo();
  // An undone document must not count as modified, or a save would try to write it. The redo has
  // to mark it again, because the reopening below depends on its file being written.
  EXPECT_FALSE(nut->GetDirty()) << "it has no name to save it under";
  line.Redo();
  EXPECT_TRUE(nut->GetDirty());
  line.Reopen(folder);
  EXPECT_THAT(ChildNamesOf(line.Root()),
              ElementsAre("Pump.1", "Pump.2", "Nut.1", "Frame.1", "Part1.1", "Part2.1"));
  EXPECT_TRUE(folder.Has("Nut.KIVPart") && folder.Has("Part1.KIVPart"));
}

// The fathers are asked in the order pump, frame, line, pump and get Part1 to Part4. The frame
// holds no part of its own, yet skips Part1, because the line above it reaches that number through
// the pump.
TEST_F(Components, ANewPartGetsANumberThatNoAssemblyAboveHas) {
  const TestAssembly frame("Frame");
  line.Add(line.Root(), frame);
  for (const KIVIAProducts_var father : {pump.Root(), frame.Root(), line.Root(), pump.Root()}) {
    KIVIAProduct_var added;
    Must(father->AddNewComponent("Part", "", added.Out()));
  }
  EXPECT_THAT(ChildNamesOf(pump.Root()), ElementsAre("Bolt.1", "Part1.1", "Part4.1"));
  EXPECT_THAT(ChildNamesOf(frame.Root()), ElementsAre("Part2.1"));
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Pump.1", "Pump.2", "Frame.1", "Part3.1"));
}

TEST_F(Components, ANewPartLeavesTheFileOfAnotherAlone) {
  const auto addPart = [&] {
    KIVIAProduct_var added;
    Must(KIVIAProducts_var(line.Root())->AddNewComponent("Part", "", added.Out()));
  };
  addPart();
  line.Reopen(folder);
  // Takes the part out of the line, but its file from the first save remains in the folder. The
  // next generated number may not lead to overwriting it.
  line.Remove(line.Find("Part1.1"));
  line.Reopen(folder);
  addPart();
  const TestAssembly frame("Frame");  // It will be saved beside the line, and its part beside it.
  line.Add(line.Root(), frame);
  KIVIAProduct_var added;
  Must(KIVIAProducts_var(frame.Root())->AddNewComponent("Part", "", added.Out()));
  EXPECT_EQ(KIVDocumentServices::Save(line.Document()), S_OK);
  EXPECT_TRUE(folder.Has("Part1.KIVPart") && folder.Has("Part2.KIVPart"));

  // Without a folder to look into, the plant's part simply becomes Part1.
  const TestAssembly plant("Plant");  // Nobody knows yet where it will be saved.
  Must(KIVIAProducts_var(plant.Root())->AddNewComponent("Part", "", added.Out()));
  EXPECT_EQ(KIVDocumentServices::SaveAs(plant.Document(), folder.File("Plant.KIVProduct")), S_OK);
  EXPECT_EQ(plant.Dump(), "Plant\n  Part1.1\n");
  // The clash with the existing Part1.KIVPart comes up only at saving. It is settled in the file
  // name, and the part number stays Part1, as the dump shows.
  EXPECT_TRUE(folder.Has("Part1 (2).KIVPart"));
}

TEST_F(Components, AFileIsInsertedOrLeftClosed) {
  line.Save(folder);
  CloseAllDocuments();
  const TestAssembly plant("Plant"), clash("Pump");

  EXPECT_EQ(ErrorKeyOf(KIVIAProduct_var(clash.Root())->AddFile(line.Path())), "ProductERR_34");
  // Just the plant and the clashing product are open: the refused file and the documents below it
  // did not stay in the session.
  EXPECT_EQ(CountDocuments(), 2);
  EXPECT_TRUE(FAILED(KIVIAProduct_var(plant.Root())->AddFile(folder.File("Gone.KIVProduct"))));

  Must(KIVIAProduct_var(plant.Root())->AddFile(line.Path()));
  // Walks three levels down from the inserted file to show that its whole structure is connected,
  // not just its root.
  EXPECT_EQ(plant.Find("Line.1/Pump.2/Bolt.1")->GetReferenceProduct(), bolt.Root());
}

TEST_F(Components, AFileOfShapesIsInsertedThroughALocalReference) {
  const KIVUnicodeString path = folder.File("Housing.KIVShape");
  // Leaves the shape file on disk with its document closed, so that AddFile has to load it.
  Must(KIVDocumentServices::Remove(NewShapeDocument(path)));

  application.Do([&] { Must(KIVIAProduct_var(line.Root())->AddFile(path)); });
  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);
  line.Redo();
  line.Reopen(folder);
  EXPECT_TRUE(line.Find("Housing.1")->GetShapeRep(-1));
}

// Frame has two instances, Beam is used in Frame alone, Foot also directly in the line, and the
// bolt has its own document. These are the four cases that the removals below tell apart.
TEST_F(Components, LocalReferencesGoWithTheirLastInstance) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  const KIVIProduct_var secondFrame = line.Add(line.Root(), frame);
  const KIVIProduct_var beam = line.Add(frame, "Beam")->GetReferenceProduct();
  const KIVIProduct_var foot = line.Add(frame, "Foot")->GetReferenceProduct();
  line.Add(line.Root(), foot);
  line.Add(frame, bolt);
  // An inactive child must go with its father too, so the beam is switched off before the
  // removals.
  Must(KIVIPrdGhost_var(line.Find("Frame.1/Beam.1"))->Deactivate());
  const KIVIProduct_var design = frame->GetReferenceProduct();

  line.Remove(frame);
  EXPECT_FALSE(design->IsNull());
  // With the second instance the frame's design goes, and with it the beam that nothing else uses.
  // The foot lives on through its instance in the line, and the bolt through its document.
  application.Do([&] { line.Remove(secondFrame); });
  EXPECT_TRUE(design->IsNull());
  EXPECT_TRUE(beam->IsNull());
  EXPECT_FALSE(foot->IsNull());
  EXPECT_FALSE(bolt.Root()->IsNull());

  application.Do([&] { EXPECT_EQ(NameOf(line.Add(line.Root(), "Frame")), "Frame.1"); });
  // Undoes the new Frame first and then the removal. The order matters, since both use the number
  // Frame, which is taken again afterwards, so the last addition has to get another.
  line.Undo();
  line.Undo();
  EXPECT_EQ(line.Find("Frame.2/Beam.1")->GetReferenceProduct(), beam);
  EXPECT_NE(line.Add(line.Root(), "Frame")->GetPartNumber(), "Frame");
}

TEST_F(Components, OnlyWhatLiesBelowIsRemoved) {
  const KIVIProduct_var first = line.Find("Pump.1");
  application.Do([&] {
    // Tries what is above, the component itself, a child of its sibling, and nothing. The bolt
    // below Pump.2 is refused although both pumps share one design.
    for (const auto& foreign :
         {line.Root(), first, line.Find("Pump.2/Bolt.1"), KIVIProduct_var()}) {
      EXPECT_EQ(KIVIAProducts_var(first)->Remove(foreign), E_FAIL);
      first->RemoveProduct(foreign);
    }
    EXPECT_EQ(KIVIAProducts_var(first)->Remove("Nut.1"), E_FAIL);
  });
  EXPECT_EQ(line.Dump(), kAsBuilt);
  // S_FALSE says that there is nothing to undo: a command made of refusals leaves no step.
  EXPECT_EQ(line.Document()->Undo(), S_FALSE);

  // The component need not be a direct child: the line may remove a bolt two levels down, and it
  // disappears from the pump's design.
  line.Root()->RemoveProduct(line.Find("Pump.2/Bolt.1"));
  EXPECT_EQ(pump.Dump(), "Pump\n");
}

TEST_F(Components, TheActivationParameterWorksAfterARefusedOrUndoneRemoval) {
  const KIVIProduct_var first = line.Find("Pump.1"), second = line.Find("Pump.2");
  // The pump does not contain its own instance, so this is refused. Together with the undone
  // removal it gives two ways in which the link between parameter and component could have been
  // lost.
  pump.Root()->RemoveProduct(first);
  application.Do([&] { line.Remove(second); });
  line.Undo();
  for (const KIVIProduct_var& component : {first, second}) {
    ASSERT_TRUE(KIVIPrdGhost_var(component)->IsActive());
    KIVICkeParm_var isActive;
    Must(KIVPrdGhostServices::GetComponentActivationParm(component, isActive));
    // Sets the parameter and then asks the component, so a parameter that is merely found but no
    // longer connected would fail here.
    Must(isActive->Valuate(0));
    EXPECT_FALSE(KIVIPrdGhost_var(component)->IsActive()) << NameOf(component);
  }
}

TEST_F(Components, TheReplaceIndexKeepsTheRank) {
  // Asks the next removal to record the rank of what it removes. Pump.1 stood first, so the index
  // becomes 1 and the following addition lands there.
  const KIVScopedValue index(KIVProductExt::_CurrentReplaceIndex(), KIVProductExt::kRankWanted);
  line.Root()->RemoveProduct(line.Find("Pump.1"));
  EXPECT_EQ(KIVProductExt::_CurrentReplaceIndex(), 1);
  line.Root()->AddProduct(bolt.Root(), nullptr);
  // Seven lies beyond the end of the list, and the component is then appended: Bolt.2 comes after
  // Pump.2.
  KIVProductExt::ModifyCurrentReplaceIndex(7);
  line.Root()->AddProduct(bolt.Root(), nullptr);
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Bolt.1", "Pump.2", "Bolt.2"));
}

TEST_F(Components, SeveralAreAddedAtOnce) {
  const KIVIProduct_var father = line.Find("Pump.2");
  // Mixes a root, a document and an instance. The document is skipped without an error, and the
  // instance adds another one of its design, so three entries give Bolt.2 and Bolt.3.
  const KIVListValKIVBaseUnknown_var products{bolt.Root(), line.Document(), pump.Find("Bolt.1")};
  KIVIContainer_var container;
  KIVListValKIVBaseUnknown_var* created = nullptr;
  ASSERT_EQ(father->AddProducts(products, container, created), S_OK);
  // The list is allocated by the call and belongs to the caller.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> owner(created);
  EXPECT_THAT(*created, ElementsAre(line.Find("Pump.2/Bolt.2"), line.Find("Pump.2/Bolt.3")));
  // New components live with the design of their father, hence in the pump's container, although
  // they were added through an instance in the line.
  EXPECT_EQ(container, pump.Container());

  line.Remove(father);
  EXPECT_EQ(father->AddProducts(products, container, created), E_FAIL);
  // The variable still held the first list, which the owner above will delete. The failing call
  // must clear it, not leave the old address as if it were a result.
  EXPECT_EQ(created, nullptr);
}

TEST_F(Components, InactiveOnesAreFoundByNameButNotListed) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> all(
      line.Root()->GetAllChildren("KIVIProduct"));
  // Deeper levels come first: both bolts stand before the pumps that contain them.
  EXPECT_THAT(*all, ElementsAre(line.Find("Pump.1/Bolt.1"), line.Find("Pump.2/Bolt.1"),
                                line.Find("Pump.1"), line.Find("Pump.2")));

  Must(KIVIPrdGhost_var(line.Find("Pump.1"))->Deactivate());
  EXPECT_EQ(line.Root()->GetChildrenCount(), 1);
  const std::unique_ptr<KIVListValKIVISpecObject_var> features(
      line.Root()->GetChild("KIVIProduct"));
  EXPECT_THAT(*features, ElementsAre(line.Find("Pump.2")));
  EXPECT_TRUE(FindBelow(line.Root(), "Pump.1/Bolt.1"));
  // A part without children gives no list at all, not an empty one, so callers have to test the
  // pointer.
  EXPECT_EQ(bolt.Root()->GetChildren("KIVIProduct"), nullptr);
}

TEST_F(Components, WhatLiesBelowAnInactiveOneIsOutOfTheStructureThroughUndoAndReopen) {
  const auto ghost = [&](const char* path) { return KIVIPrdGhost_var(line.Find(path)); };
  // Counts the components at all levels, four at the start: two pumps and their bolts. A bolt's
  // state is shared through the pump's design, so switching it below Pump.2 leaves 2, and
  // switching Pump.1 off then leaves 1.
  const auto listed = [&] {
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> all(
        line.Root()->GetAllChildren("KIVIProduct"));
    return all->Size();
  };
  application.Do([&] { Must(ghost("Pump.2/Bolt.1")->Deactivate()); });
  application.Do([&] { Must(ghost("Pump.1")->Deactivate()); });
  EXPECT_EQ(listed(), 1);
  application.Do([&] { Must(ghost("Pump.1/Bolt.1")->Activate()); });
  // The bolt itself is active again, but its father is not, so it stays out of the structure here.
  // Below Pump.2 the same change brings it back, which makes the count 2.
  EXPECT_FALSE(ghost("Pump.1/Bolt.1")->IsActiveInStructure());
  EXPECT_EQ(listed(), 2);

  // The counts return in reverse order of the three commands: 1, 2 and 4.
  for (const int expected : {1, 2, 4}) {
    line.Undo();
    EXPECT_EQ(listed(), expected);
  }
  application.Do([&] { Must(ghost("Pump.1")->Activate()); });  // it is active already
  line.Undo();
  EXPECT_EQ(listed(), 4);

  Must(ghost("Pump.1/Bolt.1")->Deactivate());
  EXPECT_EQ(ErrorKeyOf(KIVIPrdGhost_var(line.Root())->Deactivate()), "ProductERR_839");
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Bolt.1 inactive\n  Pump.2\n    Bolt.1 inactive\n");
}

TEST_F(Components, AnInactiveOneStillCountsForACircle) {
  // Switches both pumps off, so a check that walked active children alone would miss the circle.
  for (const auto& each : ChildrenOf(line.Root())) Must(KIVIPrdGhost_var(each)->Deactivate());
  EXPECT_EQ(ErrorKeyOf(Insert(pump.Root(), line.Root())), "ProductERR_35");
}

TEST_F(Components, AConflictNamesTheProductsOfEachTakenPartNumber) {
  const TestAssembly otherPump("OtherPump"), otherBolt("OtherBolt");
  otherPump.Root()->SetPartNumber("Pump");
  otherBolt.Root()->SetPartNumber("Bolt");
  otherPump.Add(otherPump.Root(), otherBolt);

  std::vector<KIVIProduct_var> existing;
  // The failure holds one error for each taken number, linked through GetPreviousError. Here Pump
  // and Bolt clash, so the loop runs twice. Adopt takes over the reference that each getter hands
  // out.
  KIVNameConflictError_var conflict =
      KIVError::KIVGetLastError(Insert(line.Root(), otherPump.Root()));
  for (; conflict; conflict = KIVError_var::Adopt(conflict->GetPreviousError())) {
    // The conflict of the deeper bolt also names the pump that was being inserted, not the bolt
    // inside it.
    EXPECT_TRUE(otherPump.Root() == conflict->GetImportedProduct());
    existing.push_back(KIVIAlias_var::Adopt(conflict->GetExistingProduct()));
  }
  EXPECT_THAT(existing, testing::UnorderedElementsAre(pump.Root(), bolt.Root()));
}

TEST_F(Components, ListingInLoadModeOneStopsLoadingUntilTheModeIsLeft) {
  KIVPSPlixorServices::SetYBTLoadMode(1);
  EXPECT_FALSE(KIVNoLoadScope::IsActive());
  // Setting the mode does not stop loading by itself, the first listing does. The second listing
  // makes sure that leaving the mode once is enough, however often something was listed.
  ChildrenOf(line.Root());
  ChildrenOf(line.Root());
  EXPECT_TRUE(KIVNoLoadScope::IsActive());
  KIVPSPlixorServices::SetYBTLoadMode(0);
  EXPECT_FALSE(KIVNoLoadScope::IsActive());
}

TEST_F(Components, ANewOneFollowsItsDesignAlsoBelowFlexibleFathers) {
  KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  line.Reopen(folder);
  {
    // Index 1 puts the valve before the bolt. The block ends before the placing, so the index no
    // longer applies there.
    const KIVScopedValue index(KIVProductExt::_CurrentReplaceIndex(), 1);
    pump.Add(pump.Root(), "Valve");
  }
  // The position is set in the design after the valve was added. It must reach Pump.2 as well,
  // though a flexible instance may have positions of its own.
  Place(pump.Find("Valve.1"), 0, 0, 5);
  EXPECT_EQ(line.Dump(),
            "Line\n  Pump.1\n    Valve.1 at 0 0 5\n    Bolt.1\n"
            "  Pump.2 flexible\n    Valve.1 at 0 0 5\n    Bolt.1\n");
}

TEST_F(Components, AReplaceKeepsNamesUnlessAskedAndStaysInItsStructure) {
  const TestAssembly motor("Motor"), elsewhere("Elsewhere");
  elsewhere.Add(elsewhere.Root(), pump);
  // With 0 just this instance changes. It keeps the name Pump.1, and the dump adds the new design
  // in brackets.
  application.Do([&] { Must(Replace(line.Find("Pump.1"), motor, 0)); });
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1 (Motor)\n  Pump.2\n    Bolt.1\n");
  line.Undo();

  // The variable asks for new names, and -1 takes Pump.1 along although Pump.2 was named. The pump
  // in the other assembly has another father and stays as it is.
  const ScopedEnv rename("ChangeNameOnReplace", "1");
  Must(Replace(line.Find("Pump.2"), motor, -1));
  EXPECT_EQ(line.Dump(), "Line\n  Motor.1\n  Motor.2\n");
  EXPECT_EQ(elsewhere.Dump(), "Elsewhere\n  Pump.1\n    Bolt.1\n");
}

TEST_F(Components, ANewVersionReplacesAllInstancesOfTheOldOneOrNone) {
  const TestAssembly version2("Version2");
  version2.Root()->SetPartNumber("Pump");
  // Replacing one instance would leave the old and the new product side by side under the number
  // Pump, so it is refused. With -1 the old one leaves the line entirely and its number is free
  // for the successor.
  EXPECT_EQ(ErrorKeyOf(Replace(line.Find("Pump.1"), version2, 0)), "ProductERR_34");
  EXPECT_EQ(ErrorKeyOf(Replace(line.Find("Pump.1"), line, -1)), "ProductERR_35");
  EXPECT_EQ(line.Dump(), kAsBuilt);

  Must(Replace(line.Find("Pump.1"), version2, -1));
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n  Pump.2\n");
}

}  // namespace
