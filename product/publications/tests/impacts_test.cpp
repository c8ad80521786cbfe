/*
 * Checks that whatever points at a publication by a stored path still finds its target after
 * renames, replacements, unpublishing, undo, redo, unloading and reopening. The fixture sets up
 * users of the pump's publications in several documents; Found() resolves them and Stored() reads
 * their paths as text. Check() takes one change through doing, undoing, redoing and reopening and
 * compares both. Resolving a target also registers the user with it, so a test for lost
 * registrations must not call Found() between the change and the end.
 */
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialogScript.h"
#include "platform/frame/KIVFrmDialog.h"
#include "platform/representation/KIVCacheSetting.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualProduct.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdLists.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/publications/tests/PublishedLine.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

/// Four objects point at the pump's "Seat": a link and a connection of the line, an input of a
/// guard that was designed beside the pump, and one of a cover beside the unit. An input of a gauge
/// beside the unit points at its "Size".
struct Impacts : PublishedLine {
  // Runs after PublishedLine has built the line, and after the three assemblies declared at the
  // end of this struct exist.
  Impacts() {
    KIVUnicodeString name = "Seat";
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
    Must(link->SetValue(Publisher(ShownPump()), name));

    // Takes the connector that "Seat" leads to, as seen from the line, and puts it into the "Ends"
    // of a new connection. FoundByConnection later reads it back from there.
    line.Root()
        ->GetDiscipline("ASMGEOMETRY", 1)
        ->CreateConnection("Contact", nullptr, nullptr)
        ->AddConnector(Published(ShownPump(), "Seat"), "Ends");

    // The neighbour is named relative to the assembly that receives the part: the guard sits in
    // the unit next to "Pump.1", the cover in the line, from where the pump is "Unit.1/Pump.1".
    Design(guard, unit, "Pump.1", "Seat");
    Design(cover, line, "Unit.1/Pump.1", "Seat");
    Design(gauge, line, "Unit.1/Pump.1", "Size");
    // Makes sure that all users agree before a test changes something, so a later mismatch comes
    // from the change.
    EXPECT_EQ(Found(), "Face.3 of Bolt.1");
  }

  // Adds `designed` to the assembly and gives the new instance a context. The input is created in
  // the document of `designed`, so its path is stored there and not in the assembly. AddContext
  // has to come first, because it fills in the number under which the input is added.
  static void Design(const TestAssembly& designed, const TestAssembly& assembly,
                     const char* neighbour, KIVUnicodeString name) {
    const KIVIContextualProduct_var instance = assembly.Add(assembly.Root(), designed);
    int context = 0;
    KIVISpecObject_var input;
    Must(instance->AddContext(KIVIProduct_var(instance), context));
    Must(KIVIAsmPiecesFactory_var(designed.Container())->CreateCtxInput(input.Out()));
    Must(instance->AddObjectToContext(context, input));
    Must(KIVIPrdContextInput_var(input)->SetObject(Publisher(assembly.Find(neighbour)), name));
  }

  // Answers the first member of that type, or null when the document has none. A test that makes a
  // second object of a type should keep its own pointer to it, as one below does with the link
  // "Other".
  static KIVBaseUnknown_var Member(const TestDocument& document, const char* type) {
    for (const auto& member : document.Container()->ListMembersHere("KIVISpecObject")) {
      if (member->IsAKindOf(type)) return member;
    }
    return nullptr;
  }

  KIVIPrdLink_var Link() const { return Member(line, "PRDLINK"); }

  // The link answers the element and its product separately. They are joined here into the form
  // that Describe gives for a connector, such as "Face.3 of Bolt.1", because Found() compares the
  // texts.
  std::string FoundByLink() const {
    KIVILinkableObject_var object;
    KIVIProduct_var product;
    if (FAILED(Link()->GetPointedObject(object.Out(), product.Out()))) return "nothing";
    return Describe(object) + " of " + NameOf(product);
  }

  // Lists count from 1, so connectors[1] is the first. A missing connection and one without
  // connectors both give "nothing".
  static std::string FoundByConnection(const TestDocument& document) {
    const KIVIConnection_var connection = Member(document, "CONNECTION");
    const auto connectors = TakeList(connection ? connection->ListConnectors(nullptr) : nullptr);
    return Describe(connectors.IsEmpty() ? nullptr : connectors[1]);
  }

  static KIVISpecObject_var InputOf(const TestDocument& designed) {
    return Member(designed, "PRDCTXINPUT");
  }

  // Gives "nothing" both when the document has no input and when the input cannot resolve its
  // path.
  static std::string FoundByInput(const TestDocument& designed) {
    const KIVIPrdContextInput_var input = InputOf(designed);
    KIVBaseUnknown_var object;
    return input && SUCCEEDED(input->GetObject(object.Out())) ? Describe(object) : "nothing";
  }

  /// What all four find. The parameter must be found all the while.
  std::string Found() const {
    EXPECT_EQ(FoundByInput(gauge), "L");
    const std::string link = FoundByLink(), connection = FoundByConnection(line),
                      near = FoundByInput(guard), far = FoundByInput(cover);
    // One text stands for agreement. Otherwise the text names each user with its own result, and
    // the failed comparison shows which one went astray.
    if (link == connection && link == near && link == far) return link;
    return "link: " + link + ", connection: " + connection + ", inputs: " + near + ", " + far;
  }

  /// Every stored path on the way.
  std::string Stored() const {
    // Tests look for substrings that run across the parts, such as "Publication:Seat!
    // Seat=Screw!Head", where the link's path is followed by the first publication of the pump.
    // Keep the order and the single spaces.
    std::string text;
    for (const TestAssembly* designed : {&guard, &cover, &gauge}) {
      text += TextOf(InputOf(*designed), "_CntrName") + " ";
    }
    if (const KIVISpecAttrAccess_var family = Member(line, "CONNECTORSFAMILY")) {
      // Reads the first value of the attribute; the family has one connector in this fixture.
      text += family->GetString(family->GetAttrKey("_ToPublicNames"), 1).ConvertToChar();
    }
    text += " " + TextOf(Link(), "_TechnoPath");
    for (const KIVBaseUnknown_var& each : PrdListPublications(pump.Root())) {
      text += " " + TextOf(each, "_PubName") + "=" + TextOf(each, "_Etiquette");
    }
    return text;
  }

  /// A change made in that document is found, undone exactly, done again, and kept by the files.
  void Check(const std::function<void()>& change, const TestDocument& document,
             const std::string& expected) {
    // The change must form a single undo step in `document`, since one Undo() has to restore every
    // path. It is left done at the end and the files are open anew, so checks can follow one
    // another in a test.
    const std::string before = Stored(), foundBefore = Found();
    application.Do(change);
    const std::string after = Stored();
    EXPECT_EQ(Found(), expected);
    document.Undo();
    EXPECT_EQ(Stored(), before);
    EXPECT_EQ(Found(), foundBefore);
    document.Redo();
    EXPECT_EQ(Found(), expected);
    line.Reopen(folder);
    EXPECT_EQ(Found(), expected);
    // Compares with the paths read right after the change, so a path that is repaired only on
    // loading shows up as a difference.
    EXPECT_EQ(Stored(), after);
  }

  // The closure copies the product but keeps only the pointer to the name, so the characters must
  // live until it has run. Literals do.
  static std::function<void()> RenameInstance(const KIVIProduct_var& instance, const char* name) {
    return [=] { Must(KIVIPrdHandleImpactsOnInstance_var(instance)->RenameInstance(name)); };
  }

  static std::function<void()> Rename(const KIVIProduct_var& product, const char* from,
                                      const char* to) {
    return [=] { EXPECT_EQ(Publisher(product)->RenamePublication(from, to), 1); };
  }

  // Replaces the first child of the pump whatever its name is, so it still works after renames.
  // The instance keeps its name: the tests expect "Face.6 of Bolt.1" afterwards.
  void ReplaceBolt(const TestDocument& successor) const {
    KIVIAProduct_var component;
    Must(KIVIAProducts_var(pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(ChildrenOf(pump.Root()).at(0)),
                              KIVIAProduct_var(successor.Root()), 0, component.Out()));
  }

  /// Renames every instance on the way to the target.
  void RenameInstances() {
    // Goes by position and not by name, so earlier renames do not matter. The paths then run
    // through High, Middle and Low, and each rename is an undo step of its own.
    application.Do(RenameInstance(ChildrenOf(pump.Root()).at(0), "Low"));
    application.Do(RenameInstance(ChildrenOf(unit.Root()).at(0), "Middle"));
    application.Do(RenameInstance(ChildrenOf(line.Root()).at(0), "High"));
  }

  /// Renames every publication of the pump and of its component.
  void RenamePublications() {
    // Takes the component first and the pump second. Each name gets a "2" at its end: "Head"
    // becomes "Head2", which the path of "Seat" has to follow before "Seat" itself becomes
    // "Seat2".
    for (const KIVIProduct_var& product : {ChildrenOf(pump.Root()).at(0), pump.Root()}) {
      for (const KIVBaseUnknown_var& each : PrdListPublications(product)) {
        const std::string name = TextOf(each, "_PubName");
        // The temporary string with the "2" lives until the end of this statement, which is long
        // enough because Do runs the closure within it.
        application.Do(Rename(product, name.c_str(), (name + "2").c_str()));
      }
    }
  }

  const TestAssembly guard{"Guard"}, cover{"Cover"}, gauge{"Gauge"};
};

TEST_F(Impacts, PathsFollowARenamedPublication) {
  Check(Rename(bolt.Root(), "Head", "Cap"), bolt, "Face.3 of Bolt.1");
  EXPECT_EQ(SeatPath(), "Bolt.1!Cap");
  const KIVISpecObject_var copy = PrdFindPublication(ShownPump(), "Seat");
  // The publication seen from the line is a copy. S_FALSE tells that it holds no path of its own,
  // so the rename was stored once, in the pump, and not repeated in the copy.
  EXPECT_EQ(KIVSpecIsLocalValue(copy, kPrdKeys.PUBLISHING_Etiquette), S_FALSE);

  // Asked through an instance that the link does not pass.
  const KIVIProduct_var other = unit.Add(unit.Root(), pump);
  Check(Rename(other, "Seat", "Base"), pump, "Face.3 of Bolt.1");
  EXPECT_THAT(Stored(), HasSubstr("Publication:Base!"));

  // Renames through the copy in the line. The change still belongs to the pump's document, which
  // is the one that Check undoes.
  const KIVIPrdPublication_var shown = PrdFindPublication(ShownPump(), "Base");
  Check([&] { shown->Rename("Rim"); }, pump, "Face.3 of Bolt.1");
}

TEST_F(Impacts, PathsFollowARenamedInstance) {
  Check(RenameInstance(pump.Find("Bolt.1"), "Screw"), pump, "Face.3 of Screw");
  // The instance "Pump.1" belongs to the unit, so the undo step is there and not in the pump.
  Check(RenameInstance(unit.Find("Pump.1"), "Main"), unit, "Face.3 of Screw");
  EXPECT_THAT(Stored(), HasSubstr("Unit.1!Components:Main!Publication:Seat! Seat=Screw!Head"));

  // Changes the instance name through its parameter instead of the rename service; the paths must
  // follow in the same way.
  const auto editParameter = [&] {
    KIVICkeParm_var name;
    Must(KIVPrdParmServices::GetInstanceNameAsLiteral(pump.Find("Screw"), name));
    Must(name->Valuate(KIVUnicodeString("Low")));
  };
  Check(editParameter, pump, "Face.3 of Low");
}

TEST_F(Impacts, ALevelBeyondThePathOrNoProductLeavesThePath) {
  const KIVIPublicationImpacts_var seat(Seat());
  // The path "Bolt.1!Head" crosses one instance, so 1 is the one level that fits. Levels -1, 0, 2
  // and 9 lie outside the path, and the null product below comes with the level that would fit.
  for (const int level : {-1, 0, 2, 9}) seat->ChangePath(ShownPump(), level);
  seat->ChangePath(nullptr, 1);
  seat->ChangePubName("a:b", pump.Find("Bolt.1"), "Head");
  EXPECT_EQ(SeatPath(), "Bolt.1!Head");
}

// First the bolt puts another face behind "Head", and the path stays the same. Then the pump leads
// "Seat" to "Tip", which the bolt published on Face.4.
TEST_F(Impacts, TheNameLeadsToWhatItPublishesNow) {
  Check([&] { Publisher(bolt.Root())->SetPublishedObject("Head", bolt.Connector("Face.5")); }, bolt,
        "Face.5 of Bolt.1");
  Check(
      [&] {
        Publisher(pump.Root())
            ->PublishLowerPublication("Seat", Publisher(pump.Find("Bolt.1")), "Tip");
      },
      pump, "Face.4 of Bolt.1");
}

TEST_F(Impacts, OnlyThePresentTargetDragsAPublicationAlong) {
  // "Seat" now points at "Tip", so renaming "Head" there and back must not touch it. After the
  // undo it is the other way round: "Tip" may become "End" without effect, while "Head" becoming
  // "Cap" changes the path to "Bolt.1!Cap".
  application.Do([&] { Must(KIVIPrdPublication_var(Seat())->SetPath("Bolt.1!Tip")); });
  Rename(bolt.Root(), "Head", "Cap")();
  Rename(bolt.Root(), "Cap", "Head")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Tip");
  pump.Undo();
  Rename(bolt.Root(), "Tip", "End")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Head");
  Rename(bolt.Root(), "Head", "Cap")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Cap");
}

TEST_F(Impacts, APublicationGoesOutOfDateWithWhatIsPublishedAnewUnderItsName) {
  const auto update = [&] { Seat()->Update(); };
  application.Do(update);
  // Unpublishing and publishing again make a new publication under the old name. "Seat" must
  // depend on that one, or the resized box would leave it up to date.
  application.Do([&] { Publisher(bolt.Root())->Unpublish("Head"); });
  application.Do([&] { Publisher(bolt.Root())->Publish("Head", bolt.Connector("Face.3")); });
  application.Do(update);
  // Without this the last check would also pass for a publication that had been out of date from
  // the start.
  ASSERT_TRUE(Seat()->IsUpToDate());
  const double size[] = {2, 2, 2};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(bolt.box, size)); });
  EXPECT_FALSE(Seat()->IsUpToDate());
}

TEST_F(Impacts, AReplacementThatPublishesTheSameNameTakesOver) {
  // Its "Head" lies on Face.6 instead of Face.3, so the face found tells which part answered,
  // although the stored path reads the same for both.
  const PublishingPart screw("Screw", "Face.6");
  Check([&] { ReplaceBolt(screw); }, pump, "Face.6 of Bolt.1");
}

TEST_F(Impacts, APublishedParameterIsFollowedInTheReplacementOfItsComponent) {
  const PublishingPart screw("Screw");
  // Publishes the parameter itself, not the bolt's publication "Length", so no public name leads
  // from "Deep" to the value.
  ASSERT_EQ(Publisher(unit.Root())->Publish("Deep", bolt.length), 1);
  const KIVISpecObject_var deep = PrdFindPublication(unit.Root(), "Deep");
  const auto rename = [&](const PublishingPart& part, const char* name) {
    application.Do([&] { Must(KIVISpecObject_var(part.length)->SetName(name)); });
  };
  application.Do([&] { deep->Update(); });
  application.Do([&] { ReplaceBolt(screw); });
  EXPECT_FALSE(deep->IsUpToDate());
  // Both parameters were called "L" when the parts were exchanged. Renaming the screw's one
  // afterwards shows which of them "Deep" follows.
  rename(screw, "M");
  EXPECT_EQ(Describe(Published(unit.Root(), "Deep")), "M");

  // Takes back the rename in the screw and then the replacement in the pump, so the bolt's
  // parameter is the target again.
  screw.Undo();
  pump.Undo();
  rename(bolt, "N");
  EXPECT_EQ(Describe(Published(unit.Root(), "Deep")), "N");

  // The publication also follows a rename after it was removed and restored around a replacement.
  rename(screw, "N");
  application.Do([&] { Publisher(unit.Root())->Unpublish("Deep"); });
  application.Do([&] { ReplaceBolt(screw); });
  pump.Undo();
  unit.Undo();
  application.Do([&] { ReplaceBolt(screw); });
  rename(screw, "O");
  EXPECT_EQ(Describe(Published(unit.Root(), "Deep")), "O");

  // "Deep" also follows a rename after the bolt was removed and added again behind a nut.
  rename(bolt, "O");
  application.Do([&] { TestAssembly::Remove(ChildrenOf(pump.Root()).at(0)); });
  application.Do([&] { pump.Add(pump.Root(), "Nut"); });
  application.Do([&] { pump.Add(pump.Root(), bolt); });
  rename(bolt, "P");
  EXPECT_EQ(Describe(Published(unit.Root(), "Deep")), "P");
}

TEST_F(Impacts, APublicationIsOutOfDateWithAnotherPartThoughThatWasMadeInTheSameSecond) {
  // Built like the bolt, with the same box and "Head" on the same face, so neither the size nor
  // the name of the face tells the two apart.
  const PublishingPart stud("Stud");
  application.Do([&] { Seat()->Update(); });
  ASSERT_TRUE(Seat()->IsUpToDate());
  application.Do([&] {
    KIVIAProduct_var component;
    Must(KIVIAProducts_var(pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")), KIVIAProduct_var(stud.Root()),
                              0, component.Out()));
  });
  EXPECT_FALSE(Seat()->IsUpToDate());
  pump.Undo();
  // The undo brings the bolt back, and "Seat" counts as up to date again without another update.
  EXPECT_TRUE(Seat()->IsUpToDate());
}

TEST_F(Impacts, APublicationIsOutOfDateWhileTheComponentThatItPointsAtIsGone) {
  const KIVIProduct_var component = pump.Find("Bolt.1");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(bolt.box, "Face.1");
  ASSERT_EQ(Publisher(pump.Root())->Publish("Side", component->AddConnector(face, nullptr)), 1);
  // Runs once for the pump's own publication and once for its copy in the line.
  for (const KIVIProduct_var& publisher : {pump.Root(), ShownPump()}) {
    const KIVISpecObject_var side = PrdFindPublication(publisher, "Side");
    // Updates before it asks, so the check in the middle shows that even an update cannot bring
    // the publication up to date while the component is missing.
    const auto isUpToDate = [&] {
      application.Do([&] { side->Update(); });
      return side->IsUpToDate() != 0;
    };
    EXPECT_TRUE(isUpToDate());
    application.Do([&] { TestAssembly::Remove(pump.Find("Bolt.1")); });
    EXPECT_FALSE(isUpToDate());
    pump.Undo();
    EXPECT_TRUE(isUpToDate());
  }
}

TEST_F(Impacts, AnInputGoesOutOfDateWithTheParameterBehindTheNames) {
  // The input reaches the value through "Size" of the pump and "Length" of the bolt. The parameter
  // starts at 40, so both values are real changes, and the second round runs after a reopening,
  // when the dependency has to be there from the files.
  for (const int value : {50, 60}) {
    SCOPED_TRACE(value);
    application.Do([&] { InputOf(gauge)->Update(); });
    ASSERT_TRUE(InputOf(gauge)->IsUpToDate());
    application.Do(
        [&] { Must(KIVICkeParm_var(Published(bolt.Root(), "Length"))->Valuate(value)); });
    EXPECT_FALSE(InputOf(gauge)->IsUpToDate());
    line.Reopen(folder);
  }
}

TEST_F(Impacts, ALinkOnAPublishedParameterFollowsItsValueAndItsNames) {
  KIVUnicodeString name = "Size";
  application.Do([&] { Must(Link()->SetValue(Publisher(ShownPump()), name)); });
  // Renames every name and instance that the path passes before the value is changed, so the link
  // has to keep both its path and its dependency on the parameter.
  RenamePublications();
  RenameInstances();
  line.Reopen(folder);
  KIVILinkableObject_var object;
  (void)Link()->GetPointedObject(object.Out(), KIVIProduct_var().Out());
  // Compares the object directly, because the link now finds a parameter and the others a face, so
  // Found() would report a disagreement.
  ASSERT_EQ(Describe(object), "L");

  const KIVISpecObject_var link(Link());
  application.Do([&] { link->Update(); });
  ASSERT_TRUE(link->IsUpToDate());
  application.Do([&] { Must(KIVICkeParm_var(object)->Valuate(50)); });
  EXPECT_FALSE(link->IsUpToDate());
}

TEST_F(Impacts, WhatIsLoadedAgainStillPutsItsUsersOutOfDate) {
  KIVUnicodeString name = "Size";
  application.Do([&] { Must(Link()->SetValue(Publisher(ShownPump()), name)); });
  int value = 50;
  // Goes from the inside out: the bolt alone, then the pump with the bolt in it, then the whole
  // unit.
  for (KIVIProduct_var part : {pump.Find("Bolt.1"), unit.Find("Pump.1"), line.Find("Unit.1")}) {
    SCOPED_TRACE(NameOf(part));
    const KIVISpecObject_var link(Link()), input = InputOf(gauge);
    application.Do([&] {
      link->Update();
      input->Update();
    });
    // Saved first, so that what is loaded again is the present state and both users should still
    // be up to date.
    line.Save(folder);
    Must(KIVPrdLoadServices::Unload(part, nullptr));
    Must(KIVPrdLoadServices::Load(part));
    EXPECT_TRUE(link->IsUpToDate());
    EXPECT_TRUE(input->IsUpToDate());
    application.Do(
        [&] { Must(KIVICkeParm_var(Published(bolt.Root(), "Length"))->Valuate(++value)); });
    EXPECT_FALSE(link->IsUpToDate());
    EXPECT_FALSE(input->IsUpToDate());
  }
}

TEST_F(Impacts, AnUndoElsewhereLeavesALinkItsPathAfterANeighbourWasOpenedAgain) {
  const TestAssembly rotor("Rotor");
  const TestPart blade("Blade");
  rotor.Add(rotor.Root(), blade);
  line.Add(line.Root(), rotor);
  const KIVIPrdLink_var other = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Other");
  KIVUnicodeString name = "Size";
  application.Do([&] {
    Must(Link()->SetValue(Publisher(ShownPump()), name));
    // This link points at a product, not at a publication. Its path runs through the rotor, which
    // has nothing to do with the pump that is unloaded below.
    Must(other->SetProductValue(line.Find("Rotor.1/Blade.1")));
  });
  application.Do([&] { Must(bolt.length->Valuate(50)); });
  application.Do([&] { KIVISpecObject_var(Link())->Update(); });
  line.Save(folder);
  const KIVUnicodeString file = pump.Path();
  KIVIProduct_var neighbour = unit.Find("Pump.1");
  Must(KIVPrdLoadServices::Unload(neighbour, nullptr));

  // While the rotor is out of the line, its blade is exchanged for a new instance of the same
  // part, out of sight of the link "Other".
  application.Do([&] { line.Remove(line.Find("Rotor.1")); });
  application.Do([&] {
    rotor.Remove(rotor.Find("Blade.1"));
    rotor.Add(rotor.Root(), blade);
  });
  // The rotor returns with the new blade in it. The undo in the rotor, after the pump was opened
  // again, brings back the original one, whose rename to "Vane" must reach the link.
  line.Undo();
  TestAssembly::Open(file);
  rotor.Undo();
  application.Do(RenameInstance(rotor.Find("Blade.1"), "Vane"));
  EXPECT_THAT(TextOf(other, "_TechnoPath"), HasSubstr("!Components:Rotor.1!Components:Vane!"));
}

// Asking an object for its target registers it with that, and so would hide one that a change has
// left unregistered. Here nobody asks before the end.
enum class Change { RenameName, RenameInstance, Republish, PublishAnew, UnsetAndSet, Replace };
// What happens between the change and the renames that follow it.
enum class Then { Nothing, Undo, UndoAndRedo, Reopen };
// Runs each of the six changes with each of the four continuations, 24 cases in all.
struct UnaskedUsers : Impacts, testing::WithParamInterface<std::tuple<Change, Then>> {};

INSTANTIATE_TEST_SUITE_P(
    Changes, UnaskedUsers,
    testing::Combine(testing::Values(Change::RenameName, Change::RenameInstance, Change::Republish,
                                     Change::PublishAnew, Change::UnsetAndSet, Change::Replace),
                     testing::Values(Then::Nothing, Then::Undo, Then::UndoAndRedo, Then::Reopen)));

TEST_P(UnaskedUsers, StillFollowRenames) {
  const auto [change, then] = GetParam();
  const PublishingPart screw("Screw", "Face.4");
  const KIVIPrdObjectPublisher_var publisher = pump.Root();
  const KIVIProduct_var inner = pump.Find("Bolt.1");
  // `change` is a structured binding, which a lambda cannot capture by reference before C++20,
  // hence the copy under the same name.
  application.Do([&, change = change] {
    switch (change) {
      case Change::RenameName:
        return Rename(pump.Root(), "Seat", "Base")();
      case Change::RenameInstance:
        return RenameInstance(inner, "Screw")();
      case Change::UnsetAndSet:
        // Empties the publication and falls through, so that the next case fills the same
        // publication again. PublishAnew in contrast removes it and makes another.
        publisher->UnsetPublication("Seat");
        [[fallthrough]];
      case Change::Republish:
        return (void)publisher->PublishLowerPublication("Seat", Publisher(inner), "Tip");
      case Change::PublishAnew:
        publisher->Unpublish("Seat");
        return (void)publisher->Publish("Seat", PrdFindPublication(inner, "Tip"));
      case Change::Replace:
        return ReplaceBolt(screw);
    }
  });
  // Each of the changes is a step of the pump's document, so undoing there is enough for all six.
  if (then == Then::Undo || then == Then::UndoAndRedo) pump.Undo();
  if (then == Then::UndoAndRedo) pump.Redo();
  if (then == Then::Reopen) line.Reopen(folder);

  RenamePublications();
  RenameInstances();
  line.Reopen(folder);
  // "Seat" still leads to Face.3 if the change was undone or merely renamed something. Otherwise
  // it leads to Face.4, either by the bolt's "Tip" or by the "Head" of the screw. The component is
  // called "Low" in both cases, from the renames above.
  const bool isSameFace =
      then == Then::Undo || change == Change::RenameName || change == Change::RenameInstance;
  EXPECT_EQ(Found(), isSameFace ? "Face.3 of Low" : "Face.4 of Low");
}

TEST_F(Impacts, PathsFollowARenamedInstanceWhileThePartIsNotLoaded) {
  pump.Root()
      ->GetDiscipline("ASMGEOMETRY", 1)
      ->CreateConnection("Inner", nullptr, nullptr)
      ->AddConnector(Published(pump.Find("Bolt.1"), "Tip"), "Ends");
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  line.Reopen(folder);
  // Makes sure that the part really is not loaded, since the renames would prove nothing
  // otherwise.
  ASSERT_EQ(bolt.Document(), nullptr);
  RenameInstances();
  // Loads the part again, because the faces can be named only when its document is there.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  line.Reopen(folder);
  EXPECT_EQ(Found(), "Face.3 of Low");
  EXPECT_EQ(FoundByConnection(pump), "Face.4 of Low");
}

TEST_F(Impacts, PathsFollowARenamedInstanceWhileTheirNameIsUnpublished) {
  application.Do([&] { Publisher(bolt.Root())->Unpublish("Head"); });
  application.Do([&] { Publisher(bolt.Root())->Publish("Head", bolt.Connector("Face.6")); });
  // The name was published again and that is undone, so the paths lead nowhere while the instances
  // are renamed. They must follow all the same, so that the next "Head" is found under "Low".
  bolt.Undo();
  RenameInstances();
  application.Do([&] { Publisher(bolt.Root())->Publish("Head", bolt.Connector("Face.5")); });
  EXPECT_EQ(Found(), "Face.5 of Low");
}

TEST_F(Impacts, AnInputThatIsOpenBeforeItsContextFollowsARenameThere) {
  line.Save(folder);
  // The paths are collected before the documents are closed. The cover comes first, so its input
  // is open before the line in which it was designed.
  const KIVUnicodeString files[] = {cover.Path(), unit.Path(), line.Path()};
  CloseAllDocuments();
  for (const KIVUnicodeString& file : files) (void)TestAssembly::Open(file);
  application.Do(RenameInstance(unit.Find("Pump.1"), "Feeder"));
  EXPECT_THAT(TextOf(InputOf(cover), "_CntrName"), HasSubstr("!Feeder!"));
}

TEST_F(Impacts, ANamesakeWhoseRenameIsUndoneTakesNobodyAlong) {
  application.Do([&] { Publisher(bolt.Root())->Unpublish("Head"); });
  const KIVIConnection_var connection =
      unit.Root()->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Early", nullptr, nullptr);
  // Stores a path to "Head" while nothing is published under that name, so this connection waits
  // for one.
  KIVPrdPrivateServices::AddPathToConnection(connection, "Ends",
                                             Publisher(unit.Find("Pump.1/Bolt.1")), "Head");
  // "Tip" takes the awaited name for a moment. After the undo it becomes "End", and a user that
  // had attached itself to it would wrongly go along; instead all must wait for the "Head" that is
  // published next.
  application.Do(Rename(bolt.Root(), "Tip", "Head"));
  bolt.Undo();
  application.Do(Rename(bolt.Root(), "Tip", "End"));
  application.Do([&] { Publisher(bolt.Root())->Publish("Head", bolt.Connector("Face.6")); });
  EXPECT_EQ(Found(), "Face.6 of Bolt.1");
  EXPECT_EQ(FoundByConnection(unit), "Face.6 of Bolt.1");
}

TEST_F(Impacts, WhoeverMissedAnExchangeOfPublicNamesFindsWhatWasMeantAfterItsUndoAndRedo) {
  // With the unit out of the line, the users in the line cannot notice the exchange of names that
  // follows.
  application.Do([&] { line.Remove(line.Find("Unit.1")); });
  application.Do([&] {
    // "Other" serves as an intermediate name, as two publications cannot share one. Afterwards the
    // former "Seat" is called "Size" and the former "Size" is called "Seat".
    Rename(pump.Root(), "Seat", "Other")();
    Rename(pump.Root(), "Size", "Seat")();
    Rename(pump.Root(), "Other", "Size")();
  });
  line.Undo();
  pump.Undo();
  pump.Redo();
  // Renames the publication that was "Seat" at first. The cover meant that one, so its path must
  // end in "Rim", although its own stored name had been "Seat".
  application.Do(Rename(pump.Root(), "Size", "Rim"));
  EXPECT_EQ(TextOf(InputOf(cover), "_CntrName"), "..!Unit.1!Pump.1!Rim");
  // The first undo takes back "Rim", the second the exchange, which was one step.
  pump.Undo();
  pump.Undo();
  RenamePublications();
  EXPECT_EQ(Found(), "Face.3 of Bolt.1");
}

TEST_F(Impacts, APublicationThatMissedAnExchangeOfComponentsFindsTheOneThatWasMeant) {
  const KIVIProduct_var one = pump.Find("Bolt.1"), other = pump.Add(pump.Root(), bolt);
  Publisher(unit.Root())->Publish("Top", PrdFindPublication(unit.Find("Pump.1/Bolt.1"), "Head"));
  application.Do([&] { unit.Remove(unit.Find("Pump.1")); });
  application.Do([&] {
    // Swaps the names of the two bolts by way of "Nut" while the pump is out of the unit. "Top"
    // was published on `one`, so it has to follow that instance and not the name "Bolt.1".
    RenameInstance(one, "Nut")();
    RenameInstance(other, "Bolt.1")();
    RenameInstance(one, "Bolt.2")();
  });
  unit.Undo();
  for (const char* const state : {"exchanged", "undone and done again"}) {
    application.Do(RenameInstance(one, "Nut"));
    const KIVISpecObject_var top = PrdFindPublication(unit.Root(), "Top");
    EXPECT_EQ(TextOf(top, "_Etiquette"), "Pump.1!Nut!Head") << state;
    // Takes back "Nut" and then the exchange, and does the exchange again. The second round so
    // starts with the same names, but reached by undo and redo.
    pump.Undo();
    pump.Undo();
    pump.Redo();
  }
}

TEST_F(Impacts, AConnectionWaitsAgainAfterTheUndoOfThePublishingThatItWaitedFor) {
  const KIVIConnection_var connection =
      unit.Root()->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Early", nullptr, nullptr);
  KIVPrdPrivateServices::AddPathToConnection(connection, "Ends",
                                             Publisher(unit.Find("Pump.1/Bolt.1")), "Shaft");
  application.Do([&] { Publisher(bolt.Root())->Publish("Shaft", bolt.Connector("Face.6")); });
  // "Shaft" is gone again, so the connection goes back to waiting. The renames of the instances
  // must still reach its path, or it would miss the "Shaft" that is published on Face.5
  // afterwards.
  bolt.Undo();
  RenameInstances();
  application.Do([&] { Publisher(bolt.Root())->Publish("Shaft", bolt.Connector("Face.5")); });
  RenamePublications();
  line.Reopen(folder);
  EXPECT_EQ(FoundByConnection(unit), "Face.5 of Low");
}

TEST_F(Impacts, ThoseWhosePathsCrossAProductAreListed) {
  const auto impactsOf = [](KIVIProduct_var product) {
    KIVListValKIVBaseUnknown_var* objects = nullptr;
    KIVRawCollint* deltas = nullptr;
    CheckImpactsForPublication(product, 0, objects, deltas);
    const KIVRawCollint levels = TakeList(deltas);
    std::vector<std::string> impacts;
    for (const KIVBaseUnknown_var& object : TakeList(objects)) {
      // The two lists run in parallel and count from 1. The vector has not grown yet when the
      // index is formed, so the first object reads levels[1].
      impacts.push_back(Describe(object) + " " + std::to_string(levels[impacts.size() + 1]));
    }
    return impacts;
  };
  EXPECT_THAT(impactsOf(line.Root()), IsEmpty());
  // The number is the position of the product in the stored path: the link passes "Unit.1" first
  // and "Pump.1" second. The path of "Seat" begins below the pump, so "Seat" is listed for the
  // bolt and not for the pump.
  EXPECT_THAT(impactsOf(line.Find("Unit.1")), Contains("Link 1"));
  EXPECT_THAT(impactsOf(ShownPump()), Contains("Link 2"));
  EXPECT_THAT(impactsOf(ShownPump()), Not(Contains("Seat 1")));
  EXPECT_THAT(impactsOf(pump.Find("Bolt.1")), ElementsAre("Seat 1", "Size 1"));

  // A replacement also concerns those that hold a connector of the part directly.
  KIVIProduct_var inner = pump.Find("Bolt.1");
  // Publishes the connector behind "Tip" and not the publication, so "Rim" refers to the part
  // itself.
  Publisher(pump.Root())->Publish("Rim", Published(inner, "Tip"));
  KIVListValKIVBaseUnknown_var* objects = nullptr;
  EXPECT_EQ(CheckImpactsOnReplace(inner, objects), 1);
  EXPECT_THAT(TakeList(objects), testing::IsSupersetOf<KIVBaseUnknown_var>(
                                     {Seat(), PrdFindPublication(pump.Root(), "Rim")}));
}

TEST_F(Impacts, UnpublishingReachesAllAndUndoBringsTheTargetBack) {
  // All four users lose the face, while the gauge, which goes by "Size", must still find its
  // parameter in Found().
  Check([&] { Publisher(bolt.Root())->Unpublish("Head"); }, bolt, "nothing");
}

TEST_F(Impacts, UnpublishingPutsItsUsersOutOfDate) {
  const KIVISpecObject_var users[] = {Link(), InputOf(guard), InputOf(cover)};
  application.Do([&] {
    for (const KIVISpecObject_var& user : users) user->Update();
    InputOf(gauge)->Update();
  });
  application.Do([&] { Publisher(pump.Root())->Unpublish("Seat"); });
  for (const KIVISpecObject_var& user : users) EXPECT_FALSE(user->IsUpToDate()) << &user - users;
  // The gauge uses "Size", so taking "Seat" away must leave it up to date.
  EXPECT_TRUE(InputOf(gauge)->IsUpToDate());
}

TEST_F(Impacts, ARenameMayLeaveTheRepairToItsCaller) {
  KIVIProduct_var product = pump.Root();
  KIVListValKIVBaseUnknown_var users, holders;
  // "Size" is already in use, so the rename is refused and nothing is added to the lists; the
  // second call still counts exactly the link, the connection and the inputs of guard and cover.
  EXPECT_EQ(RenamePubObject(product, "Seat", "Size", &users, &holders), 0);
  ASSERT_EQ(RenamePubObject(product, "Seat", "Base", &users, &holders), 1);
  EXPECT_EQ(users.Size(), 4);
  // The new name comes before the old one here, the reverse of the order in RenamePubObject.
  ReconnectElementsAfterNameChange(product, &users, "Base", "Seat", &holders);
  line.Reopen(folder);
  EXPECT_EQ(Found(), "Face.3 of Bolt.1");
}

TEST_F(Impacts, TheDialogDecidesWhoFollowsARename) {
  Publisher(pump.Root())->Publish("Rim", PrdFindPublication(pump.Find("Bolt.1"), "Tip"));
  Publisher(pump.Root())->Publish("Toe", PrdFindPublication(pump.Find("Bolt.1"), "Tip"));
  const KIVApplicationFrame frame;
  // Rows count from 0, so this selects the second one. In the first dialog that is "Toe", which
  // follows to "End", while "Rim" keeps "Tip" in its path.
  const auto selectSecondRow = [](KIVDialog& dialog) {
    dynamic_cast<KIVFrmDialog&>(dialog).FindList("MultiList")->SetSelection({1});
    dialog.Press(dialog.GetOkNotification());
  };
  KIVDialogScript::Answer("Warning", selectSecondRow);
  application.Do(Rename(bolt.Root(), "Tip", "End"));
  EXPECT_THAT(Stored(), HasSubstr("Rim=Bolt.1!Tip Toe=Bolt.1!End"));
  EXPECT_EQ(UsersOf(pump.Find("Bolt.1"), "End").Size(), 1);
  EXPECT_THAT(
      KIVDialogScript::GetShown()[1].ConvertToChar(),
      HasSubstr("[Type | Name | Source; Publication | Rim | Pump; Publication | Toe | Pump]"));
  bolt.Undo();
  // The undo gives the bolt back its "Tip", and the user that had not followed is connected again
  // as well.
  EXPECT_EQ(UsersOf(pump.Find("Bolt.1"), "Tip").Size(), 2);

  // In the next dialogs the second row is a copy, which shares its path with the objects of other
  // rows.
  KIVDialogScript::Answer("Warning", selectSecondRow);
  application.Do(Rename(bolt.Root(), "Head", "Cap"));
  application.Do(Rename(bolt.Root(), "Cap", "Dome"));
  EXPECT_EQ(SeatPath(), "Bolt.1!Dome");

  line.Save(folder);  // from here on, others may know it by its former name
  KIVDialogScript::Answer("Warning",
                          [](KIVDialog& dialog) { dialog.Press(dialog.GetCancelNotification()); });
  // Cancelling does not stop the rename, as Rename expects an answer of 1 from it. It leaves the
  // users with the old name, so they find nothing and none is listed for "Base".
  application.Do(Rename(pump.Root(), "Seat", "Base"));
  EXPECT_EQ(Found(), "nothing");
  EXPECT_THAT(UsersOf(ShownPump(), "Base"), IsEmpty());
}

}  // namespace
