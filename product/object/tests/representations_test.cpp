// The representations of a product: the stored ones, the active one, and what the views hear.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <optional>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVMarshalArchive.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdVisuModification.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdBags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/ForbiddenCommand.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Session-wide switch between a test and WatchedRepresentation::remove. A test that sets it has to
// set it back to false before it expects a removal to succeed.
struct WatchedRemoval {
  bool isRefused = false;
};

}  // namespace

// Registered as a code extension of "PRDREP", so the deletion of a representation passes through
// its remove. It keeps no data itself and reads whether to refuse from the session state.
class WatchedRepresentation final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(WatchedRepresentation)

 public:
  // A refusal is silent: the base class is not called and nothing can be returned. A caller can
  // notice it only from the object that is still there.
  void remove(int mode) override {
    if (!KIVSessionState<WatchedRemoval>().isRefused) KIVSpecLifeCycleObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(WatchedRepresentation, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "PRDREP")
KIV_TIE(LifeCycleObject, WatchedRepresentation)

namespace {

/// A pump with the representations "Fine" and "Coarse", twice in a line.
class Representations : public testing::Test {
 protected:
  // Both shapes are in the bag before the pump is inserted, so Pump.1 and Pump.2 start with the
  // same two representations. "Fine" comes first and is therefore the default that many tests rely
  // on.
  Representations() {
    Must(bag->AddShape(fine, "", "", "Fine", 0));
    Must(bag->AddShape(coarse, "", "", "Coarse", 0));
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  // Creates the box in the pump's own container but does not add it to the bag; that takes a
  // separate AddShape. The size is the same for each box, so tests tell them apart by handle or
  // name.
  KIVILinkableObject_var NewBox(const char* name) const {
    const double size[] = {1, 2, 3};
    KIVISpecObject_var box;
    Must(KIVShapeServices::MakeBox(pump.Container(), name, size, box));
    return box;
  }

  // ListShapeRep hands over a list that the caller must delete. The unique_ptr frees it once its
  // content has been copied into the result.
  KIVListValKIVUnicodeString Names() const {
    return *std::unique_ptr<KIVListValKIVUnicodeString>(bag->ListShapeRep());
  }

  // GetRep answers the position counted from 1, or 0 for an unknown name. The -1 keeps a missing
  // representation apart from one that exists without shapes.
  int CountShapes(const char* name) const {
    KIVIPrdRepresentation_var representation;
    return bag->GetRep(name, representation, 0) ? KIVIPrsRep_var(representation)->GetCount() : -1;
  }

  // Hands back the HRESULT unchecked, because several tests expect a refusal or S_FALSE. An empty
  // name shows nothing, and "Default" stands for whichever representation is the default at that
  // time.
  static HRESULT Show(const KIVIProductInSession_var& product, const char* name,
                      bool allInstances = false, bool persist = false) {
    return product->SetActiveShapeRep(name, 1, allInstances, KIVRep3D, 1, persist);
  }

  // Only reads the name. An empty result means that nothing is active, which is also the case for
  // a component whose default nobody has settled yet; tests that need it settled call
  // ShapeActivated first.
  KIVUnicodeString ActiveIn(const char* path) const {
    return KIVIProductRep_var(line.Find(path))->GetActiveName();
  }

  // Counts what is really in the graphic representation, as a check on what the product claims to
  // show. The tests use it only while a ShownRoot exists for the line.
  int CountDrawn(const char* path) const {
    return KIV3DBagRep_var(KIVI3DGeoVisu_var(line.Find(path))->GiveRep())->GetNbChildren();
  }

  // The order of these members matters: the application must exist before any document, the bag
  // needs the pump's root, and NewBox needs the pump's container. Destruction runs the other way,
  // so the application goes last.
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"};
  const KIVIProductRep_var bag{pump.Root()};
  KIVILinkableObject_var fine = NewBox("Fine"), coarse = NewBox("Coarse");
};

TEST_F(Representations, AShapeIsHeldOnceAndJoinsAnExistingOneOnlyByForce) {
  // Without force, the last argument being 0, a taken name is refused even for a different shape,
  // and the representation keeps its one shape.
  EXPECT_EQ(bag->AddShape(coarse, "", "", "Fine", 0), E_FAIL);
  EXPECT_EQ(CountShapes("Fine"), 1);
  // The first pass joins coarse to fine under "Fine". The second finds it already there and still
  // answers S_OK, without a second entry.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(bag->AddShape(coarse, "", "", "Fine", 1), S_OK);
  // The overload that takes a path recognises the same shape too, so the count stays at two: fine
  // and coarse.
  EXPECT_EQ(bag->AddShape(coarse->GetName_B(0), "Fine"), S_OK);
  EXPECT_EQ(CountShapes("Fine"), 2);
}

TEST_F(Representations, ANamelessOneGetsAFreeNumber) {
  // The bag holds two representations and "Shape 3" is now taken, so the nameless third one
  // becomes "Shape 4" and not the equally free "Shape 1".
  Must(bag->Rename("Coarse", "Shape 3"));
  Must(bag->AddShape(fine->GetName_B(0), ""));
  EXPECT_THAT(Names(), ElementsAre("Fine", "Shape 3", "Shape 4"));
  EXPECT_EQ(KIVIProductRep_var(line.Find("Pump.2"))->GetSize(), 3);
}

TEST_F(Representations, AFormerNameLeadsToTheLastOneThatHadIt) {
  // Resolves a name as a link from another document would and returns the present name of what it
  // finds, so a former name shows where it leads. The result code is dropped because a null handle
  // already says that nothing was found.
  const auto foundByPath = [&](const KIVWChar* name) {
    KIVBaseUnknown_var found;
    (void)KIVITechnoLinkableProdToRep_var(pump.Root())
        ->GetNamedObject(name, IID_KIVBaseUnknown, &found.Out());
    return found ? KIVIPrdRepresentation_var(found)->GetName() : "nothing";
  };
  // One representation goes from "Coarse" through "Shape 3" to "Hull". Both earlier names must
  // lead to it, and "Shape 3" stays reserved although no representation bears it now.
  Must(bag->Rename("Coarse", "Shape 3"));
  Must(bag->Rename("Shape 3", "Hull"));
  Must(bag->AddShape(fine->GetName_B(0), ""));
  EXPECT_THAT(Names(), ElementsAre("Fine", "Hull", "Shape 4"));  // closed documents may know a 3
  EXPECT_EQ(foundByPath(u"Coarse"), "Hull");

  // "Coarse" is now a present name and a former name of "Hull" at once; the present owner wins.
  Must(bag->Rename("Shape 4", "Coarse"));
  EXPECT_EQ(foundByPath(u"Coarse"), "Coarse");
  // After this rename "Coarse" is a former name of both "Hull" and "Rough". The one that gave it
  // up last is found.
  application.Do([&] { Must(bag->Rename("Coarse", "Rough")); });
  EXPECT_EQ(foundByPath(u"Coarse"), "Rough");
  pump.Undo();
  // The undo has given the name back to the third representation. When that owner is removed, the
  // search does not fall back to "Hull", which had the name earlier, while "Shape 3" still leads
  // there.
  application.Do([&] { Must(bag->RemoveShape("Coarse")); });
  EXPECT_EQ(foundByPath(u"Coarse"), "nothing");
  EXPECT_EQ(foundByPath(u"Shape 3"), "Hull");
}

TEST_F(Representations, WhatCannotBeAddedIsAFailureAndLeavesNothing) {
  KIVILinkableObject_var none;
  // A null shape fails even with force, and no empty representation called "Empty" may remain from
  // the attempt.
  EXPECT_TRUE(FAILED(bag->AddShape(none, "", "", "Empty", 1)));
  EXPECT_THAT(Names(), ElementsAre("Fine", "Coarse"));

  // Only the first of these three commands changes anything, so a single undo has to take back the
  // rename. Had a refused addition recorded a step, the undo would use that up and "Hull" would
  // still be listed.
  application.Do([&] { Must(bag->Rename("Fine", "Hull")); });
  application.Do([&] { EXPECT_EQ(bag->AddShape(coarse, "", "", "Hull", 0), E_FAIL); });
  application.Do([&] { EXPECT_TRUE(FAILED(bag->AddShape(none, "", "", "Empty", 1))); });
  pump.Undo();
  EXPECT_THAT(Names(), ElementsAre("Fine", "Coarse")) << "a refusal is no step of undo";

  const KIVISpecAttrAccess_var attributes(pump.Root());
  // Without the attribute that holds the list there is nowhere to store a representation. Both
  // overloads must then report a failure, with force as well, and the size reads as zero.
  Must(attributes->RemoveAll(attributes->GetAttrKey("_BagRepsList")));
  EXPECT_EQ(bag->AddShape(fine->GetName_B(0), "Fine"), E_FAIL);
  EXPECT_EQ(bag->AddShape(fine, "", "", "Fine", 1), E_FAIL);
  EXPECT_EQ(bag->GetSize(), 0);
}

TEST_F(Representations, TheFirstRemainingOneFollowsARemovedDefault) {
  EXPECT_EQ(bag->GetDefaultName(), "Fine");
  // "Default" is an alias here and is resolved to "Fine" before the removal. This is why removing
  // "Fine" by its own name fails afterwards, and why the undo restores the default along with the
  // representation.
  application.Do([&] { Must(bag->RemoveShape("Default")); });
  EXPECT_EQ(bag->GetDefaultName(), "Coarse");
  EXPECT_EQ(bag->RemoveShape("Fine"), E_FAIL);
  pump.Undo();
  EXPECT_EQ(bag->GetDefaultName(), "Fine");
}

TEST_F(Representations, ARenamedOneStaysDefaultAndActive) {
  // The default is moved first, so activating "Default" activates "Coarse". Default and active
  // state belong to the representation and not to its name, so both read "Envelope" after the
  // rename.
  Must(bag->SetDefaultRep("Coarse"));
  Must(bag->SetActiveRep("Default"));
  Must(bag->Rename("Coarse", "Envelope"));
  EXPECT_EQ(bag->GetActiveName(), "Envelope");
  EXPECT_EQ(KIVIProductRep_var(line.Find("Pump.1"))->GetDefaultName(), "Envelope");
  EXPECT_EQ(bag->Rename("Envelope", "Fine"), E_FAIL);
  EXPECT_THAT(Names(), ElementsAre("Fine", "Envelope"));

  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  // The alias works as the source of a rename as well: the part's only representation is reached
  // as "Default" and becomes "Solid".
  EXPECT_EQ(KIVIProductRep_var(nut.Root())->Rename("Default", "Solid"), S_OK);
}

// An instance has no bag of its own: what is added, renamed or removed through Pump.1 is seen
// through Pump.2 and in the pump itself.
TEST_F(Representations, AreAddedRenamedAndRemovedForAllThroughAnyInstance) {
  const KIVIProductRep_var first = line.Find("Pump.1"), second = line.Find("Pump.2");
  KIVILinkableObject_var hull = NewBox("Hull");
  Must(first->AddShape(hull, "", "", "Hull", 0));
  // The same shape may be held by two representations. Each of them has to be removed under its
  // own name.
  Must(first->AddShape(hull->GetName_B(0), "Skin"));
  EXPECT_THAT(Names(), ElementsAre("Fine", "Coarse", "Hull", "Skin"));
  for (const char* const name : {"Hull", "Skin"}) Must(second->RemoveShape(name));

  Must(first->Rename("Default", "Solid"));
  EXPECT_THAT(Names(), ElementsAre("Solid", "Coarse"));
  EXPECT_EQ(second->GetDefaultName(), "Solid");

  // This command ran through a component of the line, and the line's undo takes it back although
  // the bag belongs to the pump.
  application.Do([&] { Must(first->RemoveShape("Default")); });
  EXPECT_THAT(Names(), ElementsAre("Coarse"));
  EXPECT_EQ(second->GetDefaultName(), "Coarse");
  line.Undo();
  EXPECT_THAT(Names(), ElementsAre("Solid", "Coarse"));
}

TEST_F(Representations, TheDefaultOneStandsInForARemovedChoiceAlsoAfterTheNextOpen) {
  const TemporaryFolder folder;
  // The stored choice outlives the representation it names. It must not bring "Coarse" back or
  // leave the component empty, neither at once nor when the line is read again.
  Must(Show(line.Find("Pump.1"), "Coarse", false, /*persist=*/true));
  Must(bag->RemoveShape("Coarse"));
  EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
  line.Reopen(folder);
  (void)KIVIPrdActivation_var(line.Find("Pump.1"))->ShapeActivated();
  EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
}

TEST_F(Representations, ARemovedOneLeavesTheViewsAlsoWhereNobodyMayChooseAnother) {
  Must(Show(line.Find("Pump.1"), "Coarse"));
  // The ban starts after the choice has been made and lasts to the end of the test. Replacing a
  // removed shape by the default is not a user's choice, so it has to work in spite of the ban.
  const ForbiddenCommand noChoice("RepActivatation");
  Must(bag->RemoveShape("Coarse"));
  EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
}

TEST_F(Representations, OneThatStaysIsShownAsBefore) {
  const KIVIPrd3DVisuRepresentations_var instance = line.Find("Pump.1");
  KIVListValKIVUnicodeString shown;
  // With 1 the call switches the other links off, with 0 it leaves them on. The list that follows
  // is therefore in the order of activation, "Coarse" before "Fine", and not in the order of the
  // bag.
  Must(instance->ActivateRepLink("Coarse", 1));
  Must(instance->ActivateRepLink("Fine", 0));
  // With the deletion refused, both ways of removing must report a failure. They must also leave
  // the shown links as they were, in the same order, which rules out hiding first and deleting
  // afterwards without a way back.
  KIVSessionState<WatchedRemoval>().isRefused = true;
  EXPECT_TRUE(FAILED(bag->RemoveShape("Coarse")));
  EXPECT_TRUE(FAILED(pump.Root()->RemoveShapeRep("Coarse")));
  Must(instance->ListActiveRepLinksNames(shown));
  EXPECT_THAT(shown, ElementsAre("Coarse", "Fine"));

  KIVSessionState<WatchedRemoval>().isRefused = false;
  Must(bag->RemoveShape("Fine"));
  Must(instance->ListActiveRepLinksNames(shown));
  EXPECT_THAT(shown, ElementsAre("Coarse"));
}

TEST_F(Representations, ATakenOrReservedNameIsRefusedAndMeansItsOwnerInOlderFiles) {
  // The two refusals have different messages: 834 for a name that another representation has, 830
  // for an empty or reserved one.
  EXPECT_EQ(ErrorKeyOf(bag->Rename("Coarse", "Fine")), "ProductERR_834");
  for (const char* name : {"", "Any", "Default"}) {
    EXPECT_EQ(ErrorKeyOf(bag->Rename("Coarse", name)), "ProductERR_830") << name;
  }
  KIVIPrdRepresentation_var second;
  ASSERT_EQ(bag->GetRep("Coarse", second, 0), 2);
  // SetName goes past the check in Rename and so imitates a file in which a representation is
  // really called "Default". The real name then comes before the alias: "Coarse" is removed and
  // the actual default "Fine" stays.
  KIVIPrsRep_var(second)->SetName("Default");
  Must(bag->RemoveShape("Default"));
  EXPECT_THAT(Names(), ElementsAre("Fine"));
}

TEST_F(Representations, AStoredChoiceSurvivesARename) {
  const TemporaryFolder folder;
  // After an open nothing is active until somebody asks, so ShapeActivated has to come first to
  // apply the stored choice.
  const auto shownAfterOpen = [&] {
    KIVIPrdActivation_var(line.Find("Pump.2"))->ShapeActivated();
    return ActiveIn("Pump.2");
  };
  Must(Show(line.Find("Pump.2"), "Coarse", false, /*persist=*/true));
  Must(bag->Rename("Coarse", "Envelope"));
  line.Reopen(folder);
  EXPECT_EQ(shownAfterOpen(), "Envelope");

  // A rename is followed also when it is made while the line, which has stored the choice, is
  // closed.
  CloseAllDocuments();
  // Only the pump is open here, so the line cannot be told of the rename. The name it has stored
  // must be followed to "Hull" when it is opened next, which works only if the pump keeps its
  // former names.
  const TestAssembly alone = TestAssembly::Open(pump.Path());
  Must(KIVIProductRep_var(alone.Root())->Rename("Envelope", "Hull"));
  alone.Save(folder);
  CloseAllDocuments();
  TestAssembly::Open(line.Path());
  EXPECT_EQ(shownAfterOpen(), "Hull");
}

TEST_F(Representations, OneIsActiveAtATimeAndASceneKeepsItsOwn) {
  const KIVIProductRep_var instance(line.Find("Pump.1"));
  EXPECT_EQ(instance->SetActiveRep("Fine"), S_OK);
  // Choosing "Coarse" ends the activity of "Fine", since only one representation is active at a
  // time unless the activation mode is switched on.
  EXPECT_EQ(instance->SetActiveRep("Coarse"), S_OK);
  EXPECT_EQ(instance->IsActive("Fine"), E_FAIL);
  {
    // The scene lives as long as this handle. A choice made inside belongs to the scene, and when
    // the block ends the component returns to "Coarse", which was chosen before.
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    EXPECT_EQ(instance->SetActiveRep("Fine"), S_OK);
    EXPECT_EQ(instance->IsActive("Coarse"), E_FAIL);
  }
  EXPECT_EQ(instance->GetActiveName(), "Coarse");
  // Nobody has chosen for Pump.2 or asked what it shows, so its name is still empty. Reading it
  // does not settle the default.
  EXPECT_EQ(ActiveIn("Pump.2"), "");
}

TEST_F(Representations, WhatIsShownDoesNotDependOnEarlierQuestions) {
  const auto links = [](KIVIProduct* product) { return KIVIPrd3DVisuRepresentations_var(product); };
  // Each entry pairs the expected name with a way to get there: no choice at all, a shown shape,
  // an empty choice, a switched link and all links off. The empty string means that nothing may be
  // shown.
  const std::pair<const char*, std::function<void(KIVIProduct*)>> choices[] = {
      {"Fine", [](KIVIProduct*) {}},
      {"Coarse", [](KIVIProduct* product) { Must(Show(product, "Coarse")); }},
      {"", [](KIVIProduct* product) { Must(Show(product, "")); }},
      {"Coarse", [&](KIVIProduct* product) { Must(links(product)->ActivateRepLink("Coarse", 1)); }},
      {"", [&](KIVIProduct* product) { Must(links(product)->DeactivateAllLinks()); }}};
  for (const bool isInScene : {false, true}) {
    for (const auto& [shown, choose] : choices) {
      SCOPED_TRACE(testing::Message() << "'" << shown << "', in a scene: " << isInScene);
      // Each case gets a component of its own, so no earlier question or choice can have settled
      // anything for it.
      const KIVIProductInSession_var instance(line.Add(line.Root(), pump));
      KIVITransientModel_var scene;
      if (isInScene) Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      choose(KIVIProduct_var(instance));
      // The first question may settle the default, so it is asked twice; both answers must agree.
      // The shape must also be null exactly when the name is empty.
      for (int i = 0; i < 2; ++i) {
        KIVUnicodeString name;
        Must(instance->GetActiveShapeName(name));
        EXPECT_EQ(name, shown);
        EXPECT_EQ(!instance->GetActiveShapeRep(), name.IsEmpty());
      }
    }
  }
}

TEST(SeveralRepresentations, AreActiveTogetherWhereThatIsSwitchedOn) {
  // Set before the part is created and put back when the test ends, so that the other tests keep
  // the mode with a single active representation.
  const ScopedEnv several("PRD_ACTIVATION_MODE", "GKR");
  const TestPart nut;
  const KIVIProductRep_var bag(nut.Root());
  Must(bag->AddShape(KIVILinkableObject_var(nut.AddBox(1, 1, 1))->GetName_B(0), "Second"));
  EXPECT_EQ(bag->SetActiveRep("Second"), S_OK);
  EXPECT_EQ(bag->SetActiveRep("Default"), S_OK);
  // S_FALSE says that nothing had to change: "Second" was still active after "Default" had been
  // added. With a single active representation this call would have answered S_OK.
  EXPECT_EQ(bag->SetActiveRep("Second"), S_FALSE);
}

TEST_F(Representations, ShowingAnotherOneIsAnnouncedAndAnUnknownNameChangesNothing) {
  // Gives both instances a settled shape before the log starts, so the log holds only what the
  // next command causes.
  application.Do([&] { Must(Show(pump.Root(), "Fine", /*allInstances=*/true)); });
  const KIVIProductInSession_var instance(line.Find("Pump.1"));
  NotificationLog log;
  application.Do([&] {
    EXPECT_EQ(Show(instance, "Coarse"), S_OK);
    // The unknown name fails inside the same command. It must add no notification, hide nothing
    // and leave "Coarse" active; the log therefore holds just one removal, one addition and the
    // end.
    EXPECT_EQ(Show(instance, "Lost", false, /*persist=*/true), E_FAIL);
  });
  EXPECT_THAT(log.Lines(), ElementsAre("KIVPrdRepRemovedNotification Pump.1",
                                       "KIVPrdRepAddedNotification Pump.1", "end"));
  EXPECT_EQ(ActiveIn("Pump.1"), "Coarse");
  EXPECT_EQ(ActiveIn("Pump.2"), "Fine");
}

TEST_F(Representations, UndoShowsTheFormerShapeAgain) {
  const KIVIProductInSession_var instance(line.Find("Pump.1"));
  // Two commands make two steps, so one undo leads back to "Fine" and not to the state before any
  // choice.
  application.Do([&] { Must(Show(instance, "Fine")); });
  application.Do([&] { Must(Show(instance, "Coarse")); });
  EXPECT_EQ(instance->GetActiveShapeRep(), coarse);
  line.Undo();
  EXPECT_EQ(instance->GetActiveShapeRep(), fine);
}

TEST_F(Representations, AChoiceThatWasStoredOnceFollowsTheLaterOnes) {
  const KIVIProduct_var instance = line.Find("Pump.1");
  // Reads the stored name straight from the component's feature, so the test can tell what is
  // stored from what is merely shown.
  const auto stored = [&] {
    return KIVPrdRealPrivateServices::GetShapeNamePersistActivation(
        GetBagRepFeature(instance, KIVRep3D, 1, 0, 0));
  };
  // A choice for the session alone creates no stored name. Once there is one, a later choice
  // overwrites it even without persist, so "Fine" is stored after the last call.
  Must(Show(instance, "Coarse"));
  EXPECT_EQ(stored(), "");
  Must(Show(instance, "Coarse", false, /*persist=*/true));
  EXPECT_EQ(stored(), "Coarse");
  Must(Show(instance, "Fine"));
  EXPECT_EQ(stored(), "Fine");
}

TEST_F(Representations, OnlyCurrentDataCanBeShown) {
  const KIVISpecAttrAccess_var old(line.Add(line.Root(), "Old")->GetReferenceProduct());
  // Without its version attribute the product counts as version 1. Showing a single component then
  // fails, while the call for all instances answers S_FALSE.
  Must(old->Unset(old->GetAttrKey("_PrdVersion")));
  EXPECT_EQ(KIVProductExtCalls_var(old)->GetPrdVersion(), KIVPrdVersion1);
  EXPECT_EQ(Show(old, "Default"), E_FAIL);
  EXPECT_EQ(Show(old, "Default", /*allInstances=*/true), S_FALSE);
}

TEST_F(Representations, AreAddedAndRemovedByNameThroughAnyInstance) {
  const KIVIProduct_var first = line.Find("Pump.1"), second = line.Find("Pump.2");
  const KIVILinkableObject_var master = NewBox("Master");
  application.Do(
      [&] { EXPECT_EQ(first->AddShapeRepresentation(master, "Master3D", KIVRep3D, 1), 1); });
  KIVUnicodeString name;
  // The added master takes over as default from "Fine", and the other instance sees it at once
  // because both share the pump's bag.
  Must(second->GetDefaultRepName(name, KIVRep3D, 1));
  EXPECT_EQ(name, "Master3D");
  EXPECT_EQ(second->GetShapeRep(0), master);
  // A null shape gives 0 instead of 1 and leaves no entry under its name.
  EXPECT_EQ(first->AddShapeRepresentation(KIVILinkableObject_var(), "None", KIVRep3D, 1), 0);
  EXPECT_EQ(second->IsAssociatedToShape("None", KIVRep3D, 1), E_FAIL);

  // "Default" now means "Master3D", which is also what Pump.2 shows. Its removal makes "Fine" the
  // default again and has to replace the shown shape in the same step.
  Must(Show(second, "Master3D"));
  application.Do([&] { Must(first->RemoveShapeRep("Default", KIVRep3D, 1)); });
  EXPECT_THAT(Names(), ElementsAre("Fine", "Coarse"));
  EXPECT_EQ(ActiveIn("Pump.2"), "Fine");
  line.Undo();
  EXPECT_EQ(second->GetShapeRep(0), master);

  // Unlike RemoveShape, this call accepts an unknown name with S_OK. After the loop only "Coarse"
  // is left, and it is then removed by its index.
  for (const char* const each : {"Master3D", "Fine", "Unknown"}) {
    EXPECT_EQ(first->RemoveShapeRep(each, KIVRep3D, 1), S_OK);
  }
  EXPECT_EQ(second->GetShapeRep(0), coarse);
  first->RemoveShapeRep(0);
  EXPECT_EQ(second->IsAssociatedToShape(1), 0);
}

TEST_F(Representations, TheFirstQuestionActivatesTheStoredChoiceOrTheDefault) {
  const TemporaryFolder folder;
  line.Add(line.Root(), pump);
  Must(Show(line.Find("Pump.2"), "Coarse", false, /*persist=*/true));
  // An empty stored choice is a choice too: Pump.3 is to show nothing and must not fall back to
  // the default as Pump.1 does, which has stored nothing.
  Must(Show(line.Find("Pump.3"), "", false, /*persist=*/true));
  line.Reopen(folder);
  for (const auto& [path, shown] :
       {std::pair{"Pump.1", "Fine"}, {"Pump.2", "Coarse"}, {"Pump.3", ""}}) {
    SCOPED_TRACE(path);
    // The answer says whether anything is shown, so it is true for "Fine" and "Coarse" and false
    // for the empty name.
    EXPECT_EQ(KIVIPrdActivation_var(line.Find(path))->ShapeActivated(), *shown != 0);
    EXPECT_EQ(ActiveIn(path), shown);
  }
}

TEST_F(Representations, AChangeOfTheActiveOneIsRedoneFromItsLoggedRecord) {
  const KIVIProduct_var instance = line.Find("Pump.1");
  Must(Show(instance, "Coarse"));
  // Taken while "Coarse" is still shown. The record is created after the component has been
  // hidden, so it gets the former shapes as an argument and finds the new, empty state in place.
  const PrdShownShapes shown = KIVProductExtCalls_var(instance)->GetShownShapes();
  Must(Show(instance, ""));
  KIVMarshalArchive written;
  Must(written.WriteRecord(KIVNew<KIVPrdVisuModification>(instance, shown)));
  // Shows the shape again so that Redo has something to change. The record is read back from
  // bytes, so it has to find its component without any pointer from the first one.
  Must(Show(instance, "Coarse"));

  const KIVSpecModification_var read = KIVMarshalArchive(written.GetBytes()).ReadRecord();
  ASSERT_TRUE(read);
  read->Redo();
  EXPECT_EQ(ActiveIn("Pump.1"), "");
}

TEST_F(Representations, AreShownAsByAnOpenUnlessSomebodyHasChosenForTheSession) {
  Must(bag->AddShape(fine->GetName_B(0), "Hull"));
  // Three kinds of components: the follower has neither a stored nor a session choice, the storing
  // one has "Hull" in its document, and the chosen one was set to "Fine" for the session.
  const KIVIProduct_var follower = line.Find("Pump.1"), storing = line.Find("Pump.2");
  const KIVIProduct_var chosen = line.Add(line.Root(), pump);
  Must(Show(storing, "Hull", false, /*persist=*/true));
  Must(Show(chosen, "Fine"));

  // Each case holds a change to the pump and the names that the three kinds of components must
  // show after it. Before it they show "Fine", "Hull" and "Fine".
  const struct {
    const char* what;
    std::function<void()> change;
    const char *followed, *stored, *chosen;
  } cases[] = {
      {"another default", [&] { Must(bag->SetDefaultRep("Coarse")); }, "Coarse", "Hull", "Fine"},
      {"no default", [&] { Must(bag->RemoveShape("Fine")); }, "Coarse", "Hull", "Coarse"},
      {"no stored one", [&] { Must(bag->RemoveShape("Hull")); }, "Fine", "Fine", "Fine"},
      {"another of that name",
       [&] {
         // The stored choice is kept as a name, so the former "Coarse" takes it over when it is
         // renamed to "Hull". The others stay with the default "Fine".
         Must(bag->RemoveShape("Hull"));
         Must(bag->Rename("Coarse", "Hull"));
       },
       "Fine", "Hull", "Fine"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto shown = [](const KIVIProduct_var& product) {
      (void)KIVIPrdActivation_var(product)->ShapeActivated();
      return KIVIProductRep_var(product)->GetActiveName();
    };
    application.Do(c.change);
    // Added after the change and never asked before it, this component still has to go back to
    // "Fine" with the pump's undo, like the follower that was there all along.
    const KIVIProduct_var late = line.Add(line.Root(), pump);  // no step of this undo
    // The passes check the state after the change, an undo, a redo and another undo. The last pass
    // ends with a redo, so the undo behind the loop restores the pump for the next case.
    for (const bool isChanged : {true, false, true, false}) {
      EXPECT_EQ(shown(follower), isChanged ? c.followed : "Fine");
      EXPECT_EQ(shown(late), isChanged ? c.followed : "Fine");
      EXPECT_EQ(shown(storing), isChanged ? c.stored : "Hull");
      EXPECT_EQ(shown(chosen), isChanged ? c.chosen : "Fine");
      isChanged ? pump.Undo() : pump.Redo();
    }
    pump.Undo();
  }
}

TEST_F(Representations, OnlyAChoiceForTheSessionStaysWhenOthersAreShownByDefault) {
  Must(bag->Rename("Coarse", "Shape 1"));
  Must(bag->AddShape(fine->GetName_B(0), "Hull"));
  const KIVIProduct_var byApplication = line.Find("Pump.1"), overStored = line.Find("Pump.2");
  const KIVIProduct_var untouched = line.Add(line.Root(), pump);
  // SetActiveRep counts as a choice for the session, so this component keeps "Shape 1" when the
  // default moves on.
  Must(KIVIProductRep_var(byApplication)->SetActiveRep("Shape 1"));
  Must(Show(overStored, "Shape 1", false, /*persist=*/true));
  Must(Show(overStored, "Default"));  // may mean "Shape 1" too: the stored choice stays
  KIVIPrdRepresentation_var hidden;
  ASSERT_TRUE(KIVIProductRep_var(untouched)->GetRep("Hull", hidden, 0));
  // "Hull" was not shown, so switching it off chooses nothing. The component goes on following the
  // default and shows "Hull" as soon as that becomes the default.
  Must(KIVIPrd3DVisuRepresentations_var(untouched)->DeactivateRepLink(hidden));

  Must(bag->SetDefaultRep("Hull"));
  EXPECT_EQ(KIVIProductRep_var(byApplication)->GetActiveName(), "Shape 1");
  // "Default" was chosen here against a stored "Shape 1", which makes it a choice for the session
  // of what was the default then. It remains "Fine" after the default has changed.
  EXPECT_EQ(KIVIProductRep_var(overStored)->GetActiveName(), "Fine");
  EXPECT_EQ(KIVIProductRep_var(untouched)->GetActiveName(), "Hull");
}

TEST_F(Representations, ShowingWhatIsShownAnywayBelongsToNoHistoryWhoeverHasLookedBefore) {
  for (const bool looks : {true, false}) {
    SCOPED_TRACE(looks);
    const TestAssembly cell(looks ? "Cell" : "Hall");
    const KIVIPrdActivation_var instance(cell.Add(cell.Root(), pump));
    // One pass settles the default before the command and the other leaves that to Show. In
    // neither may the cell record a step.
    if (looks) (void)instance->ShapeActivated();
    application.Do([&] {
      line.Add(line.Root(), pump);
      Must(Show(instance, "Default"));
    });
    // The command also changed the line. If showing the default had entered the cell's history,
    // its undo would take the whole command back and the line would lose the component just added.
    const int count = line.Root()->GetChildrenCount();
    (void)cell.Document()->Undo();
    EXPECT_EQ(line.Root()->GetChildrenCount(), count);
  }
}

TEST_F(Representations, AFailedCommandLeavesNothingShownThatItSettled) {
  const KIVIProduct_var product = line.Find("Pump.1");
  // The exception leaves Do and the command is rolled back. The default returns to "Fine", and the
  // shape that was settled from the short-lived default must not stay behind.
  EXPECT_THROW(application.Do([&] {
    Must(bag->SetDefaultRep("Coarse"));
    Must(Show(product, "Default"));
    throw std::runtime_error("on purpose");
  }),
               std::runtime_error);
  EXPECT_TRUE(KIVIPrdActivation_var(product)->ShapeActivated());
  EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
}

TEST_F(Representations, AWindowWithoutDefaultShapesKeepsApartWhatFollowsAndWhatStays) {
  const TemporaryFolder folder;
  Must(bag->AddShape(fine->GetName_B(0), "Hull"));
  // Has to be set before the line is reopened, since it decides what an open shows. Components
  // then start without a shape, and each gets one only by a call.
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  line.Reopen(folder);
  Must(Show(line.Find("Pump.1"), "Coarse"));
  Must(Show(line.Find("Pump.2"), "Default"));
  const ShownRoot view(line.Root());
  // The default is changed through the very component that shows "Coarse" by choice. It keeps its
  // shape, while Pump.2, which was asked for "Default", moves on to "Hull".
  Must(line.Find("Pump.1")->SetDefaultRep("Hull", KIVRep3D, 1));
  EXPECT_EQ(ActiveIn("Pump.1"), "Coarse");
  EXPECT_EQ(ActiveIn("Pump.2"), "Hull");
}

TEST_F(Representations, AComponentThatAnUndoBringsBackShowsThePresentDefault) {
  const TestAssembly cell("Cell");
  const KIVIPrdActivation_var instance(cell.Add(cell.Root(), pump));
  EXPECT_TRUE(instance->ShapeActivated());
  // The default changes in the pump while the component is gone. The cell's undo brings back only
  // the component, which must show "Coarse" and not the "Fine" it showed when it was removed.
  application.Do([&] { TestAssembly::Remove(instance); });
  application.Do([&] { Must(bag->SetDefaultRep("Coarse")); });
  cell.Undo();
  EXPECT_TRUE(instance->ShapeActivated());
  EXPECT_EQ(KIVIProductRep_var(instance)->GetActiveName(), "Coarse");
}

TEST_F(Representations, AllAreShownInAWindowWhereADataManagementHostAllowsIt) {
  // The host is wanted for its presence here and not for what it forbids. It has to exist before
  // the component is connected, because it decides whether all shapes may be shown.
  const ForbiddenCommand host("Nothing");
  const KIVIProductInSession_var instance(line.Find("Pump.1"));
  const auto shown = [&] {
    KIVListValKIVUnicodeString names;
    Must(KIVIPrd3DVisuRepresentations_var(instance)->ListActiveRepLinksNames(names));
    return names;
  };
  KIVPSPlixorServices::SetFlagForMultiRep(1);  // as the window does while it opens
  instance->ConnectAndVisualize(nullptr, 0, 0);
  // The flag is set by a static call and belongs to no component, so it is put back right after
  // the connection it is meant for.
  KIVPSPlixorServices::SetFlagForMultiRep(0);
  EXPECT_THAT(shown(), ElementsAre("Fine", "Coarse"));
  // The shown set follows the bag: the removal leaves "Coarse", and the undo puts "Fine" back in
  // front of it.
  application.Do([&] { Must(bag->RemoveShape("Fine")); });
  EXPECT_THAT(shown(), ElementsAre("Coarse"));
  pump.Undo();
  EXPECT_THAT(shown(), ElementsAre("Fine", "Coarse"));
}

TEST_F(Representations, AHostThatHasAllShownSeesAnUnloadedPartFromTheCache) {
  const TemporaryFolder folder;
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  line.Add(line.Root(), nut);
  // The cache must be on before the line is reopened, so that the nut stays unloaded. The last
  // check shows that neither the connection nor the question has loaded its document.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  line.Reopen(folder);
  const ForbiddenCommand host("Nothing");
  KIVPSPlixorServices::SetFlagForMultiRep(1);
  KIVIProductInSession_var(line.Find("Nut.1"))->ConnectAndVisualize(nullptr, 0, 0);
  KIVPSPlixorServices::SetFlagForMultiRep(0);
  EXPECT_TRUE(KIVIPrdActivation_var(line.Find("Nut.1"))->ShapeActivated());
  EXPECT_FALSE(nut.Document());
}

TEST_F(Representations, AComponentShowsThePresentDefaultAfterAScene) {
  const KIVIPrdActivation_var instance(line.Find("Pump.1"));
  // The second pass starts with the default "Coarse" left by the first and sets it back to "Fine".
  // So in both passes the default really changes while the scene is open.
  for (const bool isOnView : {false, true}) {
    std::optional<ShownRoot> view;
    if (isOnView) view.emplace(line.Root());
    EXPECT_TRUE(instance->ShapeActivated());
    {
      KIVITransientModel_var scene;
      Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      Must(bag->SetDefaultRep(isOnView ? "Fine" : "Coarse"));
    }
    EXPECT_TRUE(instance->ShapeActivated());
    EXPECT_EQ(KIVIProductRep_var(instance)->GetActiveName(), isOnView ? "Fine" : "Coarse");
  }
}

TEST_F(Representations, ShapesThatAnOpenHasPutOffComeWithTheNextLoadWhateverASceneShows) {
  const TemporaryFolder folder;
  const TestAssembly other("Other");
  other.Save(folder);
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  for (const bool isLoadedInScene : {false, true}) {
    SCOPED_TRACE(isLoadedInScene);
    line.Reopen(folder);
    const ShownRoot view(line.Root());
    // Opens a document that has nothing to do with the line and removes it again. The mere event
    // of a load is what makes the shapes appear that the open has put off.
    const auto load = [&] {
      TestAssembly::Open(other.Path());
      Must(KIVDocumentServices::Remove(other.Document()));
    };
    const auto expectShown = [&](const char* first, const char* second) {
      EXPECT_EQ(ActiveIn("Pump.1"), first);
      EXPECT_EQ(ActiveIn("Pump.2"), second);
      EXPECT_EQ(CountDrawn("Pump.1"), *first ? 1 : 0);
      EXPECT_EQ(CountDrawn("Pump.2"), *second ? 1 : 0);
    };
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    Must(Show(line.Find("Pump.1"), "Coarse"));
    if (isLoadedInScene) load();
    // Pump.1 shows the scene's own choice in either case. Pump.2 has none, so it stays empty until
    // the load and shows "Fine" after it.
    expectShown("Coarse", isLoadedInScene ? "Fine" : "");
    scene = nullptr;
    if (!isLoadedInScene) {
      expectShown("", "");
      load();
    }
    // The scene's "Coarse" ended with the scene. Whether the load came during it or afterwards,
    // both components show the default and each is drawn once.
    expectShown("Fine", "Fine");
  }
}

TEST_F(Representations, WhatAComponentShowsIsBackWhenItsRemovalIsUndone) {
  const ShownRoot view(line.Root());
  // The component is looked up by its path each time instead of being kept in a handle, because it
  // is removed and brought back in between. The name and the drawing must both be as before.
  const auto expectBack = [&](const char* shown) {
    application.Do([&] { TestAssembly::Remove(line.Find("Pump.1")); });
    line.Undo();
    EXPECT_EQ(ActiveIn("Pump.1"), shown);
    EXPECT_EQ(CountDrawn("Pump.1"), *shown ? 1 : 0);
  };
  for (const bool isInScene : {false, true}) {
    SCOPED_TRACE(isInScene);
    KIVITransientModel_var scene;
    if (isInScene) Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    Must(KIVIPrd3DVisuRepresentations_var(line.Find("Pump.1"))->DeactivateAllLinks());
    expectBack("");
    // The walk goes from hidden to shown, to hidden by an empty name, and to shown again, so that
    // each return is checked after a different earlier state.
    for (const char* const shown : {"Coarse", "", "Fine"}) {
      Must(Show(line.Find("Pump.1"), shown));
      expectBack(shown);
    }
  }
}

TEST_F(Representations, OneThatWasChosenBeforeAnybodyAskedIsShown) {
  // The choice comes before the first question. ShapeActivated must find it and not settle the
  // default "Fine" over it.
  Must(KIVIProductRep_var(line.Find("Pump.1"))->SetActiveRep("Coarse"));
  EXPECT_TRUE(KIVIPrdActivation_var(line.Find("Pump.1"))->ShapeActivated());
  EXPECT_EQ(ActiveIn("Pump.1"), "Coarse");
}

TEST_F(Representations, AShapeThatIsRemovedInASceneIsDrawnAloneWhenItIsBackAfterTheScene) {
  const ShownRoot view(line.Root());
  for (const char* const before : {"Fine", "Coarse"}) {
    Must(Show(line.Find("Pump.1"), before));
    for (const char* const shown : {"Fine", "Coarse"}) {
      KIVITransientModel_var scene;
      Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      Must(Show(line.Find("Pump.1"), shown));
      application.Do([&] { Must(bag->RemoveShape(shown)); });
      // The scene ends while its shape is missing, and only then does the undo bring the shape
      // back. The component must return to what it showed before the scene, drawn once, even where
      // that is the very shape that was removed.
      scene = nullptr;
      pump.Undo();
      EXPECT_EQ(ActiveIn("Pump.1"), before);
      EXPECT_EQ(CountDrawn("Pump.1"), 1);
    }
  }
}

TEST_F(Representations, ALinkThatIsSwitchedInASceneLeavesTheOthersAsTheyAre) {
  const ShownRoot view(line.Root());
  const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1"));
  for (const bool isAdded : {true, false}) {
    // To switch a link off in the scene it has to be on beforehand, so the second pass adds
    // "Coarse" outside the scene. The first pass starts with the default alone.
    if (!isAdded) Must(links->ActivateRepLink("Coarse", 0));
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    KIVIPrdRepresentation_var second;
    ASSERT_EQ(KIVIProductRep_var(links)->GetRep("Coarse", second, 0), 2);
    Must(isAdded ? links->ActivateRepLink("Coarse", 0) : links->DeactivateRepLink(second));
    KIVListValKIVBaseUnknown_var active;
    Must(links->ListActiveRepLinks(active));
    // The list and the drawing are two separate records of what is shown. Comparing their sizes
    // finds a link that is listed without being drawn, or the reverse.
    EXPECT_EQ(active.Size(), CountDrawn("Pump.1"));
  }
}

TEST_F(Representations, ALinkIsDrawnAsItIsListedWheneverTheSceneOfItsSwitchEnds) {
  const ShownRoot view(line.Root());
  const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1"));
  KIVIPrdRepresentation_var second;
  ASSERT_EQ(KIVIProductRep_var(links)->GetRep("Coarse", second, 0), 2);
  const auto choose = [&](bool isShown) {
    application.Do([&] {
      Must(isShown ? links->ActivateRepLink("Coarse", 0) : links->DeactivateRepLink(second));
    });
  };
  // Step 0 switches the link, then undo and redo alternate in steps 1 to 4. With end 0 the scene
  // is over before the switch; with end 5 it lasts through all the steps and closes with the
  // iteration.
  for (const bool isAdded : {true, false}) {
    for (int end = 0; end <= 5; ++end) {  // the step before which the scene ends, if any
      // Brings the link into the opposite state before the scene opens, so that the switch in step
      // 0 changes something.
      choose(!isAdded);
      KIVITransientModel_var scene;
      Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      for (int step = 0; step < 5; ++step) {
        SCOPED_TRACE(testing::Message() << isAdded << ", end " << end << ", step " << step);
        if (step == end) scene = nullptr;
        step == 0 ? choose(isAdded) : step % 2 ? line.Undo() : line.Redo();
        KIVListValKIVBaseUnknown_var active;
        Must(links->ListActiveRepLinks(active));
        EXPECT_EQ(active.Size(), CountDrawn("Pump.1"));
      }
    }
  }
}

TEST_F(Representations, ASceneWithoutAChoiceFollowsTheShapesThatThereAre) {
  const ShownRoot view(line.Root());
  Must(bag->AddShape(fine->GetName_B(0), "Hull"));
  KIVIPrdRepresentation_var hidden;
  ASSERT_TRUE(bag->GetRep("Hull", hidden, 0));
  // Removed and restored before the scene opens, so that the loop can take "Fine" away and bring
  // it back by redo and undo without a new command.
  application.Do([&] { Must(bag->RemoveShape("Fine")); });
  pump.Undo();
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  for (const bool isLast : {false, true}) {
    pump.Redo();
    if (isLast) scene = nullptr;
    EXPECT_EQ(ActiveIn("Pump.1"), "Coarse");
    EXPECT_EQ(CountDrawn("Pump.1"), 1);
    const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1"));
    EXPECT_EQ(links->ActivateRepLink("Coarse", 0), S_FALSE) << "no choice either: it is shown";
    // "Hull" is not shown, so switching it off leaves the component without a choice. If either of
    // these link calls had counted as one, "Coarse" would still be shown after the undo below
    // instead of "Fine".
    Must(links->DeactivateRepLink(hidden));  // this makes no choice either
    pump.Undo();
    EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
    EXPECT_EQ(CountDrawn("Pump.1"), 1);
  }
}

TEST_F(Representations, WithoutAChoiceTheDefaultThatThereIsShowsWheneverASceneEnds) {
  const ShownRoot view(line.Root());
  const auto show = [&](const char* name, bool persist) {
    Must(Show(line.Find("Pump.1"), name, false, persist));
  };
  for (int end = 0; end <= 3; ++end) {  // the step before which the scene ends, if any
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    // The first command hides the component in the scene and also changes the pump's default. The
    // second shows and stores the default. The two undos of the loop therefore pass through three
    // states: "Coarse", the scene's empty choice, and "Fine".
    application.Do([&] {
      show("", false);
      Must(bag->SetDefaultRep("Coarse"));
    });
    application.Do([&] { show("Default", true); });
    for (int step = 0; step <= 2; ++step) {
      SCOPED_TRACE(testing::Message() << "end " << end << ", step " << step);
      if (step == end) scene = nullptr;
      if (step > 0) line.Undo();
      // The empty choice belongs to the scene alone. With the second command undone, the component
      // is hidden while the scene lasts and shows the default "Coarse" once it has ended.
      const bool isHidden = scene && step == 1;
      EXPECT_EQ(ActiveIn("Pump.1"), isHidden ? "" : step == 2 ? "Fine" : "Coarse");
      EXPECT_EQ(CountDrawn("Pump.1"), isHidden ? 0 : 1);
    }
  }
}

TEST_F(Representations, AChoiceThatIsUndoneInASceneStaysUndoneAfterIt) {
  const auto links = [&] { return KIVIPrd3DVisuRepresentations_var(line.Find("Pump.1")); };
  const std::pair<const char*, std::function<void()>> choices[] = {
      {"Coarse", [&] { Must(Show(line.Find("Pump.1"), "Coarse")); }},
      {"", [&] { Must(Show(line.Find("Pump.1"), "")); }},
      {"", [&] { Must(links()->DeactivateAllLinks()); }}};
  for (const bool isOnView : {false, true}) {
    std::optional<ShownRoot> view;
    if (isOnView) view.emplace(line.Root());
    for (const bool hasSceneChosen : {false, true}) {
      for (const auto& [chosen, choose] : choices) {
        SCOPED_TRACE(testing::Message() << "'" << chosen << "', on view: " << isOnView
                                        << ", chosen in the scene: " << hasSceneChosen);
        const auto expectShown = [&](const KIVUnicodeString& shown) {
          (void)KIVIPrdActivation_var(line.Find("Pump.1"))->ShapeActivated();
          EXPECT_EQ(ActiveIn("Pump.1"), shown);
          if (isOnView) {
            EXPECT_EQ(CountDrawn("Pump.1"), shown.IsEmpty() ? 0 : 1);
          }
        };
        expectShown("Fine");
        // Made outside any scene, so the undo and redo below cross a boundary: they run inside a
        // scene and must count for the session after it as well.
        application.Do(choose);
        for (const bool isUndo : {true, false, true}) {
          KIVITransientModel_var scene;
          Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
          // The scene makes a choice of its own and takes it back, so the next undo reaches the
          // one from outside. This is done only before an undo, because a new command would
          // discard the step that the redo pass needs.
          if (hasSceneChosen && isUndo) {
            application.Do([&] { Must(Show(line.Find("Pump.1"), "Fine")); });
            line.Undo();
          }
          isUndo ? line.Undo() : line.Redo();
          expectShown(isUndo ? "Fine" : chosen);
          scene = nullptr;
          expectShown(isUndo ? "Fine" : chosen);
        }
      }
    }
  }
}

TEST_F(Representations, LinksThatAreOffStayOffAfterASceneThatShowsOne) {
  const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1"));
  for (const bool isOnView : {false, true}) {
    SCOPED_TRACE(isOnView);
    std::optional<ShownRoot> view;
    if (isOnView) view.emplace(line.Root());
    // Switching all links off is a choice to show nothing. The scene's "Coarse" may cover it only
    // while the scene lasts.
    Must(links->DeactivateAllLinks());
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    Must(Show(line.Find("Pump.1"), "Coarse"));
    scene = nullptr;
    // Removal and undo make the component rebuild what it shows. It must come back empty, with
    // neither the scene's shape nor the default.
    application.Do([&] { TestAssembly::Remove(line.Find("Pump.1")); });
    line.Undo();
    (void)KIVIPrdActivation_var(line.Find("Pump.1"))->ShapeActivated();
    EXPECT_EQ(ActiveIn("Pump.1"), "");
  }
}

TEST_F(Representations, AChoiceOfOneSceneIsNotRedoneInAnother) {
  const ShownRoot view(line.Root());
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  application.Do([&] { Must(Show(line.Find("Pump.1"), "Coarse")); });
  scene = nullptr;
  // The step was recorded in a scene that is gone. Undo and redo still run through it, but its
  // choice must not be carried over into this scene, where the component shows the default.
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  line.Undo();
  line.Redo();
  EXPECT_EQ(ActiveIn("Pump.1"), "Fine");
  EXPECT_EQ(CountDrawn("Pump.1"), 1);
}

TEST_F(Representations, ASceneGoesOnFollowingAProductWhenAChoiceIsUndoneInIt) {
  for (const bool isOfScene : {false, true}) {
    SCOPED_TRACE(isOfScene);
    // The previous pass has left "Coarse" as the default. Without this reset the change at the end
    // of the second pass would change nothing.
    Must(bag->SetDefaultRep("Fine"));
    const ShownRoot view(line.Root());
    const auto choose = [&] { Must(Show(line.Find("Pump.1"), "Coarse")); };
    if (!isOfScene) application.Do(choose);
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    if (isOfScene) application.Do(choose);
    line.Undo();
    // Shows that the undo has really left the component without a choice: it follows the new
    // default. Had the undo fixed "Fine" as the scene's choice, the name would not change here.
    application.Do([&] { Must(bag->SetDefaultRep("Coarse")); });
    EXPECT_EQ(ActiveIn("Pump.1"), "Coarse");
    EXPECT_EQ(CountDrawn("Pump.1"), 1);
  }
}

TEST_F(Representations, AChoiceThatIsUndoneInItsSceneLeavesItWithoutOne) {
  const KIVIPrdActivation_var product(line.Find("Pump.1"));
  EXPECT_TRUE(product->ShapeActivated());
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  // The number is only compared with itself and not interpreted. The undo must bring back exactly
  // the state in which the scene had no choice, not one that merely looks the same.
  const int before = product->GetShapeActivated();
  application.Do([&] { Must(Show(product, "Coarse")); });
  line.Undo();
  EXPECT_EQ(product->GetShapeActivated(), before);
}

TEST_F(Representations, WhatASceneHasStoredIsUndoneAndRedoneAfterIt) {
  const ShownRoot view(line.Root());
  application.Do([&] { Must(Show(line.Find("Pump.1"), "Coarse")); });
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  // A stored choice goes into the document and so outlasts the scene, unlike a choice for the
  // scene alone. After the scene, undo leads to "Coarse" and redo to "Fine" again.
  application.Do([&] { Must(Show(line.Find("Pump.1"), "Fine", false, /*persist=*/true)); });
  scene = nullptr;
  for (const bool isUndo : {true, false}) {
    isUndo ? line.Undo() : line.Redo();
    EXPECT_EQ(ActiveIn("Pump.1"), isUndo ? "Coarse" : "Fine");
    EXPECT_EQ(CountDrawn("Pump.1"), 1);
  }
}

TEST_F(Representations, ASceneShowsWhatTakesThePlaceOfTheLastShape) {
  const ShownRoot view(line.Root());
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  Must(Show(line.Find("Pump.1"), "Coarse"));
  // First the default goes and then the scene's own choice, until the bag is empty. The shape
  // added next becomes the default and must be drawn although the scene once had a different one
  // chosen.
  for (const char* const name : {"Fine", "Coarse"}) {
    application.Do([&] { Must(bag->RemoveShape(name)); });
  }
  application.Do([&] { Must(bag->AddShape(fine, "", "", "New", 0)); });
  EXPECT_EQ(ActiveIn("Pump.1"), "New");
  EXPECT_EQ(CountDrawn("Pump.1"), 1);
}

TEST_F(Representations, ASceneFollowsAComponentThatIsNewOrWhoseRemovalIsUndone) {
  const ShownRoot view(line.Root());
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  application.Do([&] { TestAssembly::Remove(line.Find("Pump.1")); });
  line.Undo();
  // Pump.1 is back by then, so the new component becomes Pump.3. Both entered the product while
  // the scene was open, and both must follow the change of the default like any other.
  application.Do([&] { line.Add(line.Root(), pump); });
  application.Do([&] { Must(bag->SetDefaultRep("Coarse")); });
  for (const char* const path : {"Pump.1", "Pump.3"}) {
    EXPECT_EQ(ActiveIn(path), "Coarse");
    EXPECT_EQ(CountDrawn(path), 1);
  }
}

TEST_F(Representations, APartThatIsLoadedAnewInASceneIsShownAfterIt) {
  const TemporaryFolder folder;
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  line.Add(line.Root(), nut);
  line.Save(folder);
  const ShownRoot view(line.Root());
  // "none" is a mark for this test and never reaches Show: the scene then has no choice. The empty
  // string is passed on and hides the nut in the scene only.
  for (const char* const chosen : {"none", "Default", ""}) {
    SCOPED_TRACE(chosen);
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    if (chosen != std::string("none")) Must(Show(line.Find("Nut.1"), chosen));
    Must(KIVDocumentServices::Unload({nut.Document()}));
    TestAssembly::Open(nut.Path());
    EXPECT_EQ(CountDrawn("Nut.1"), *chosen ? 1 : 0);
    scene = nullptr;
    // The document was replaced while the scene was open. In all three cases the nut must be drawn
    // once afterwards, even where the scene had hidden it and so never drew the new document.
    EXPECT_EQ(CountDrawn("Nut.1"), 1);
  }
}

TEST_F(Representations, AnotherDefaultOneIsLoadedWhenAWindowOpens) {
  const TemporaryFolder folder;
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  nut.Save(folder);
  const KIVUnicodeString path = nut.Path();
  // The nut is saved and leaves the session, so that the pump can refer to it by path without
  // having it loaded.
  Must(KIVDocumentServices::Remove(nut.Document()));
  ASSERT_EQ(pump.Root()->AddShapeRepresentation("KIVPart", path, "Nut"), 1);
  EXPECT_TRUE(KIVIPrdActivation_var(line.Find("Pump.1"))->ShapeActivated());
  application.Do([&] { Must(bag->SetDefaultRep("Nut")); });
  // Undo and redo settle the new default once more. Naming "Nut" as active must not load its
  // document; only the window that opens below does that.
  pump.Undo();
  pump.Redo();
  EXPECT_EQ(ActiveIn("Pump.1"), "Nut");
  EXPECT_FALSE(nut.Document());
  const ShownRoot view(line.Root());
  EXPECT_TRUE(nut.Document());
}

TEST_F(Representations, TheShapeOfAnUnloadedPartIsFoundAgainAlsoOffView) {
  const TemporaryFolder folder;
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  const KIVIProductInSession_var instance(line.Add(line.Root(), nut));
  line.Save(folder);
  EXPECT_TRUE(instance->GetActiveShapeRep());
  for (const bool isAskedMeanwhile : {false, true}) {
    SCOPED_TRACE(isAskedMeanwhile);
    Must(KIVDocumentServices::Unload({nut.Document()}));
    EXPECT_FALSE(instance->GetActiveShapeRep());
    // In the second pass the default is asked for while its shape is missing. The result does not
    // matter, but the failed attempt must not keep the shape from being found once the part is
    // open again.
    if (isAskedMeanwhile) (void)Show(instance, "Default");
    TestAssembly::Open(nut.Path());
    EXPECT_TRUE(instance->GetActiveShapeRep());
  }

  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  // The empty choice must survive the unloading and reopening of the part; the shape that is found
  // again may not override it.
  Must(Show(instance, ""));
  Must(KIVDocumentServices::Unload({nut.Document()}));
  TestAssembly::Open(nut.Path());
  EXPECT_FALSE(instance->GetActiveShapeRep()) << "the scene hides it";
}

TEST_F(Representations, SeveralCanBeActiveAtOnce) {
  const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1"));
  EXPECT_EQ(links->ActivateRepLink("Coarse", /*deactivateOthers=*/1), S_OK);
  EXPECT_EQ(links->ActivateRepLink("Fine", 0), S_OK);
  EXPECT_EQ(links->ActivateRepLink("Fine", 0), S_FALSE);
  // The name has to be looked up before the others are switched off. Otherwise a failed call with
  // 1 would leave the component empty.
  EXPECT_EQ(links->ActivateRepLink("Unknown", 1), E_FAIL) << "and hides none";
  KIVListValKIVBaseUnknown_var shapes;
  Must(links->ListAccessibleShapes(shapes));
  // The shapes come in the order in which their links were switched on, coarse first, although
  // "Fine" is first in the bag.
  EXPECT_THAT(shapes, ElementsAre(coarse, fine));

  Must(links->ActivateRepLink("Fine", 1));
  KIVListValKIVUnicodeString names;
  Must(links->ListActiveRepLinksNames(names));
  EXPECT_THAT(names, ElementsAre("Fine"));

  const KIVIProductInSession_var shown(links);
  EXPECT_TRUE(shown->GetActiveShapeRep());
  Must(links->DeactivateAllLinks());
  EXPECT_FALSE(shown->GetActiveShapeRep());
  Must(links->ListActiveRepLinksNames(names));
  EXPECT_THAT(names, IsEmpty());
}

TEST_F(Representations, OneThatHoldsAFatherOfTheProductIsRefused) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVIProduct_var instance = line.Find("Pump.1");
  // Adding the plant as a representation is still allowed. Only showing it would close the circle,
  // as the plant contains the line and the line contains this pump.
  ASSERT_EQ(
      instance->AddShapeRepresentation(KIVILinkableObject_var(plant.Root()), "Plant", KIVRep3D, 1),
      1);
  EXPECT_EQ(ErrorKeyOf(Show(instance, "Plant")), "ProductERR_37");
  EXPECT_EQ(ErrorKeyOf(KIVIPrd3DVisuRepresentations_var(instance)->ActivateRepLink("Plant", 0)),
            "ProductERR_37");
  // The refused calls have neither shown "Plant" nor settled the default along the way.
  EXPECT_EQ(ActiveIn("Pump.1"), "");

  // With the line taken out of the plant, the plant no longer holds a father of the pump, and the
  // same call succeeds.
  TestAssembly::Remove(plant.Find("Line.1"));
  EXPECT_EQ(Show(instance, "Plant"), S_OK);
}

TEST_F(Representations, AProductThatComesBackBringsItsFathersAlong) {
  const KIVIPrdActivation_var father(line.Root()), child(line.Find("Pump.1"));
  Must(child->SetInactive());
  // Switching off twice is a failure, not S_FALSE. The father is not affected by what happens to
  // its child.
  EXPECT_EQ(child->SetInactive(), E_FAIL);
  EXPECT_TRUE(father->IsActive());
  Must(father->SetInactive());
  // The father was switched off itself, so activating the child alone would leave it under an
  // inactive product. The call therefore activates the father as well.
  Must(child->SetActive());
  EXPECT_TRUE(father->IsActive());
}

}  // namespace
