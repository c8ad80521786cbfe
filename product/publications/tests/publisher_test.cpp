/*
 * Checks how products publish faces, parameters and publications of their components under names,
 * and how these names hold when something changes. The tests share a chain in which Line shows
 * Unit.1/Pump.1/Bolt.1: the pump publishes Seat through the bolt's Head, and Size through the
 * bolt's Length, which leads to the parameter L. A test usually changes one document and then asks
 * another, often the pump as Line shows it, what a name leads to now. Changes that are to be
 * undone run inside application.Do, and Undo is called on the document whose steps are meant.
 * Saving, closing and opening in between shows which links survive in the files.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVError.h"
#include "platform/tree/KIVINavigateObjectModify.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdLists.h"
#include "product/publications/PrdPublisher.h"
#include "product/publications/PrdUpperPublications.h"
#include "product/publications/tests/PublishedLine.h"

namespace {

using Publishing = PublishedLine;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

// The names come in the order of the publisher's list, which the callers compare as it is.
KIVListValKIVUnicodeString NamesOf(const KIVIProduct_var& product) {
  KIVListValKIVUnicodeString* names = nullptr;
  Publisher(product)->ListPublicationNames(names);
  return TakeList(names);
}

TEST_F(Publishing, ANameLeadsThroughEveryLevelAlsoAfterSaveAndOpen) {
  for (const char* when : {"at first", "reopened"}) {
    SCOPED_TRACE(when);
    const KIVIConnector_var seat = Published(ShownPump(), "Seat");
    EXPECT_EQ(Describe(seat), "Face.3 of Bolt.1");
    EXPECT_TRUE(seat->GiveAssociatedConnectable() == line.Find("Unit.1/Pump.1/Bolt.1"));
    EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "L");
    EXPECT_THAT(UsersOf(pump.Find("Bolt.1"), "Head"), ElementsAre(Seat()));

    KIVBaseUnknown_var lower;
    KIVUnicodeString lowerName;
    // The result 2 stands with a target that is itself a publication of a component: the call
    // hands out that component and the name there, here Bolt.1 and Head, and does not go on to the
    // face.
    EXPECT_EQ(Publisher(pump.Root())->GetPublicationTarget("Seat", lower.Out(), lowerName), 2);
    EXPECT_TRUE(lower == pump.Find("Bolt.1"));
    EXPECT_EQ(lowerName, "Head");
    // Gives the second round its newly loaded documents. That is why the objects above are looked
    // up inside the loop.
    line.Reopen(folder);
  }
}

TEST_F(Publishing, OfTwoNamesakesInOlderDataTheOneThatIsAskedIsRenamed) {
  const KIVISpecObject_var size = PrdFindPublication(pump.Root(), "Size");
  for (const char* name : {"Seat", ""}) {
    SCOPED_TRACE(name);
    // Writes the attribute directly, since Publish and Rename would refuse a name that is taken or
    // empty. In the first round the pump then has Seat twice, and a rename that looked up its
    // publication by name could hit the wrong one.
    application.Do(
        [&] { Must(KIVISpecAttrAccess_var(size)->SetString(kPrdKeys.PUBLISHING_PubName, name)); });
    application.Do([&] { KIVIPrdPublication_var(size)->Rename("Length"); });
    EXPECT_THAT(NamesOf(pump.Root()), ElementsAre("Seat", "Length"));
  }
}

TEST_F(Publishing, ARefusalChangesNothing) {
  const KIVIPrdObjectPublisher_var publisher = pump.Root();
  const KIVIPrdPublication_var seat = Seat();
  const KIVISpecObject_var tip = PrdFindPublication(pump.Find("Bolt.1"), "Tip");
  // Names are refused when they are empty, equal to the step "..", contain "!" or ":" as paths do,
  // contain an angle bracket, end in a blank, or are taken.
  for (const char* name : {"", "..", "a!b", "a:b", "<a", "a>", "a ", "Size"}) {
    SCOPED_TRACE(name);
    EXPECT_EQ(publisher->Publish(name, tip), 0);
    // A publication without a target is allowed as such, so this refusal can come from the name
    // alone.
    EXPECT_EQ(Publisher(ShownPump())->Publish(name, nullptr), 0);
    EXPECT_EQ(publisher->RenamePublication("Seat", name), 0);
    // Gives no result to check. The list of names at the end of the test shows that nothing was
    // renamed.
    seat->Rename(name);
  }
  EXPECT_EQ(publisher->Publish("Own", seat), 0);
  EXPECT_EQ(publisher->Publish("Foreign", PrdFindPublication(bolt.Root(), "Tip")), 0);
  // The face is that of the bolt, but the connectors belong to Line and to a part outside the
  // pump. The owner of the connector decides, so neither the pump nor its instance may publish
  // them.
  for (const KIVIProduct_var& outside : {line.Root(), PublishingPart("Nut").Root()}) {
    const KIVIConnector_var face =
        outside->AddConnector(KIVShapeServices::FindElement(bolt.box, "Face.5"), nullptr);
    EXPECT_EQ(publisher->Publish("Foreign", face), 0);
    EXPECT_EQ(Publisher(ShownPump())->Publish("Foreign", face), 0);
    EXPECT_EQ(publisher->SetPublishedObject("Seat", face), 0);
  }
  // The publisher named here is the pump itself and not a component, so neither Seat nor its
  // neighbour Size can serve as a lower publication.
  EXPECT_EQ(publisher->PublishLowerPublication("Seat", publisher, "Seat"), 0);
  EXPECT_EQ(publisher->PublishLowerPublication("Seat", publisher, "Size"), 0);
  EXPECT_EQ(seat->SetPath(""), E_FAIL);
  EXPECT_EQ(seat->SetTechnoPath(""), E_FAIL);
  EXPECT_EQ(seat->SetObject(bolt.box), E_FAIL);

  EXPECT_THAT(NamesOf(pump.Root()), ElementsAre("Seat", "Size"));
  EXPECT_EQ(SeatPath(), "Bolt.1!Head");
  EXPECT_EQ(Describe(Published(pump.Root(), "Size")), "L");
}

TEST_F(Publishing, ARefusalTellsTheReason) {
  const KIVIConnector_var foreign =
      line.Root()->AddConnector(KIVShapeServices::FindElement(bolt.box, "Face.5"), nullptr);
  // The message names Pump in both rounds, so it speaks of the reference even when the call went
  // to an instance.
  for (const KIVIPrdObjectPublisher_var pumps : {pump.Root(), ShownPump()}) {
    const auto expectReason = [](int result, const char* reason) {
      EXPECT_EQ(result, 0);
      // Has to be read right after the refused call, before another call can replace the last
      // error.
      const KIVError_var error = KIVError::KIVGetLastError(E_FAIL);
      // Inside a lambda this leaves the lambda alone, and it guards the use of the error in the
      // next line.
      ASSERT_TRUE(error) << reason;
      EXPECT_THAT(error->GetNLSMessage().ConvertToChar(), testing::HasSubstr(reason));
    };
    expectReason(pumps->RenamePublication("Seat", "a!b"), "\"a!b\" is not allowed");
    expectReason(pumps->RenamePublication("Seat", "Size"), "Pump has a publication Size already");
    expectReason(pumps->RenamePublication("Rim", "Edge"), "Pump has no publication Rim");
    expectReason(pumps->SetPublishedObject("Rim", foreign), "Pump has no publication Rim");
    expectReason(pumps->SetPublishedObject("Seat", foreign), "Pump cannot publish this object");
    expectReason(pumps->PublishLowerPublication("Seat", pumps, "Size"), "Pump cannot publish");
  }
}

TEST_F(Publishing, TakesAFaceOfItsOwnOrOneThatWasPickedOnAComponent) {
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(bolt.box, "Face.5");
  // The face by itself does not tell through which component it was picked. This path does: it
  // leads from the pump over Bolt.1 to the face, and that is what the pump can publish.
  KIVPathElement picked(pump.Root());
  picked.AddChildElement(pump.Find("Bolt.1"));
  picked.AddChildElement(face);
  EXPECT_EQ(Publisher(bolt.Root())->Publish("Side", face), 1);
  EXPECT_EQ(Publisher(pump.Root())->Publish("Side", &picked), 1);
  // Goes to the instance, but the loop below finds the name Shown at the reference.
  EXPECT_EQ(Publisher(ShownPump())->Publish("Shown", &picked), 1);
  for (const char* const name : {"Side", "Shown"}) {
    EXPECT_EQ(Describe(Published(pump.Root(), name)), "Face.5 of Bolt.1");
  }

  const KIVIProduct_var cap = pump.Add(pump.Root(), "Cap"), lid = pump.Add(pump.Root(), "Lid");
  Must(KIVIProductRep_var(cap->GetReferenceProduct())->AddShape(face->GetName_B(0), "Hull"));
  const PublishingPart nut("Nut");
  // Clears the state of the documents, so that the last check of the test can tell whether a
  // refused call has touched the pump.
  line.Save(folder);
  // A bare face is refused even by the pump, which does contain the bolt. The second check in the
  // loop makes sure that the refusal leaves no publication without a target behind.
  for (const KIVIProduct_var& other : {pump.Root(), lid, nut.Root()}) {
    EXPECT_EQ(Publisher(other)->Publish("Foreign", face), 0) << NameOf(other);
    EXPECT_FALSE(PrdFindPublication(other, "Foreign")) << NameOf(other);
  }
  EXPECT_EQ(Publisher(pump.Root())->Publish("Foreign", nut.length), 0);
  EXPECT_FALSE(pump.Document()->GetDirty());
}

TEST_F(Publishing, APathThatAProgramMakesLeadsToWhatHasTheNamesToday) {
  line.Save(folder);  // from here on, others may know the former names
  const KIVIProduct_var first = pump.Find("Bolt.1");
  // Frees the name Bolt.1, which the next component then gets. From here on the same text means
  // another component than it did in the saved file.
  application.Do([&] { Must(KIVIPrdProperties_var(first)->SetInstanceName("Screw")); });
  const KIVIProduct_var second = pump.Add(pump.Root(), bolt);
  ASSERT_EQ(NameOf(second), "Bolt.1");
  // Both components show the same bolt, so name and face would look alike. The component itself is
  // compared to tell them apart.
  const auto expectAt = [&](const KIVIProduct_var& component) {
    KIVBaseUnknown_var lower;
    KIVUnicodeString name;
    EXPECT_EQ(Publisher(pump.Root())->GetPublicationTarget("Seat", lower.Out(), name), 2);
    EXPECT_EQ(lower, component) << SeatPath();
  };
  Must(KIVIPrdPublication_var(Seat())->SetPath("Bolt.1!Head"));
  expectAt(second);
  // Setting the path in its stored spelling must change nothing, so the second component is
  // expected once more.
  Must(KIVIPrdPublication_var(Seat())->SetPath(SeatPath().c_str()));  // as the file spells it
  expectAt(second);
  Must(KIVIPrdPublication_var(Seat())->SetPath("Screw!Head"));
  expectAt(first);

  KIVIConnector_var connector;
  // The long form of a path follows the same rule: Bolt.1 is the component that has this name
  // today, not the one that is now called Screw.
  Must(KIVPrdServices::CreateConnectorByLink(
      pump.Root(), "CtorToProd:Product!Components:Bolt.1!Publication:Head!", connector));
  EXPECT_EQ(connector->GiveReferenceObject(), PrdFindPublication(second, "Head"));
}

TEST_F(Publishing, AProductOnTheWayMayPublishTheSameName) {
  // The Tip lies two levels down, and Pump.1 on the way has a Seat of its own. The path must pass
  // by that one and name both components, which gives the depth 2.
  const KIVISpecObject_var tip = PrdFindPublication(unit.Find("Pump.1/Bolt.1"), "Tip");
  EXPECT_EQ(Publisher(unit.Root())->Publish("Seat", tip), 1);
  const KIVISpecObject_var seat = PrdFindPublication(unit.Root(), "Seat");
  EXPECT_EQ(TextOf(seat, "_Etiquette"), "Pump.1!Bolt.1!Tip");
  EXPECT_EQ(KIVIPrdInverseLink_var(tip)->GetInverseLinkDepth(seat), 2);
}

TEST_F(Publishing, ThroughAnInstanceItIsTheReferenceThatPublishes) {
  const KIVBaseUnknown_var shown = Published(line.Find("Unit.1/Pump.1/Bolt.1"), "Tip");
  EXPECT_EQ(Publisher(ShownPump())->Publish("End", shown), 1);
  // The same publication gives two views of the Tip: through Line it is the object that was handed
  // in, and in the pump it is the one that belongs to the pump's own Bolt.1.
  EXPECT_TRUE(Published(ShownPump(), "End") == shown);
  EXPECT_TRUE(Published(pump.Root(), "End") == Published(pump.Find("Bolt.1"), "Tip"));
  const KIVIProduct_var shownBolt = line.Find("Unit.1/Pump.1/Bolt.1");
  const KIVILinkableObject_var side = KIVShapeServices::FindElement(bolt.box, "Face.5");
  EXPECT_EQ(Publisher(shownBolt)->Publish("Side", shownBolt->AddConnector(side, nullptr)), 1);

  line.Save(folder);
  // Opens the pump by itself, so what is found now can only come from the saved references and not
  // from Line.
  pump.Reopen(folder);
  EXPECT_EQ(Describe(Published(pump.Root(), "End")), "Face.4 of Bolt.1");
  EXPECT_EQ(Describe(Published(bolt.Root(), "Side")), "Face.5 of Bolt");
}

TEST_F(Publishing, AnInstanceKeepsATargetOfItsOwn) {
  const KIVIProduct_var shownBolt = line.Find("Unit.1/Pump.1/Bolt.1");
  const KIVILinkableObject_var side = KIVShapeServices::FindElement(bolt.box, "Face.5");
  for (const char* name : {"Seat", "Size"}) {
    const KIVIPrdPublication_var shown = PrdFindPublication(ShownPump(), name);
    // Called on the publication as Line shows it, so the new target belongs to that instance. The
    // pump itself still gives Face.3 after the files were opened again.
    Must(shown->SetObject(shownBolt->AddConnector(side, nullptr)));
  }
  line.Reopen(folder);
  EXPECT_EQ(Describe(Published(ShownPump(), "Seat")), "Face.5 of Bolt.1");
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "Face.5 of Bolt.1");
  EXPECT_EQ(Describe(Published(pump.Root(), "Seat")), "Face.3 of Bolt.1");

  // Leaves the instance without a target. A target that is set at the reference afterwards shows
  // through again, which is why Seat ends at Face.4 in both places.
  EXPECT_EQ(Publisher(ShownPump())->UnsetPublication("Seat"), 1);
  EXPECT_EQ(Describe(Published(ShownPump(), "Seat")), "nothing");
  const KIVBaseUnknown_var tip = Published(pump.Find("Bolt.1"), "Tip");
  EXPECT_EQ(Publisher(pump.Root())->SetPublishedObject("Seat", tip), 1);
  EXPECT_EQ(Describe(Published(ShownPump(), "Seat")), "Face.4 of Bolt.1");

  // A path goes to the reference, and shows here too.
  const KIVIPrdPublication_var size = PrdFindPublication(ShownPump(), "Size");
  Must(size->SetTechnoPath("Components:Bolt.1!Parameters:Box\\L!"));
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "L");
}

TEST_F(Publishing, FollowsItsParameterUntilItGetsAnotherTarget) {
  const KIVISpecObject_var length = PrdFindPublication(bolt.Root(), "Length");
  const KIVISpecObject_var size = PrdFindPublication(pump.Root(), "Size");
  const KIVISpecObject_var parameter(bolt.length);
  ASSERT_TRUE(size->IsUpToDate());
  application.Do([&] { Must(bolt.length->Valuate(50)); });
  // The publication next to the parameter stays up to date when the value goes to 50, while Size
  // in the assembly above has to learn of the new value by an update.
  EXPECT_TRUE(length->IsUpToDate());
  EXPECT_FALSE(size->IsUpToDate());

  application.Do([&] { Must(parameter->SetName("M")); });
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "M");
  bolt.Undo();
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "L");

  // Both changes are in one step. The rename comes after Length has moved to a face, and must not
  // pull it back to its former parameter or leave a path to it.
  application.Do([&] {
    EXPECT_EQ(KIVIPrdPublication_var(length)->SetObject(bolt.Connector("Face.1")), S_OK);
    Must(parameter->SetName("N"));
  });
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "Face.1 of Bolt.1");
  EXPECT_EQ(TextOf(length, "_PointageTechno"), "");

  // Brings the parameter back as the target. Following it has to start again too, or the rename to
  // O would leave Size behind.
  bolt.Undo();
  application.Do([&] { Must(parameter->SetName("O")); });
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "O");

  // A parameter that is taken out of its box leaves Length with an empty path.
  application.Do([&] { KIVIParmPublisher_var(bolt.box)->RemoveChild(parameter); });
  EXPECT_EQ(TextOf(length, "_PointageTechno"), "");
  application.Do(
      [&] { Publisher(bolt.Root())->SetPublishedObject("Length", bolt.Connector("Face.1")); });
  // The first undo takes back the face as target, the second the removal of the parameter. After
  // that, a rename is followed as before.
  bolt.Undo();
  bolt.Undo();
  application.Do([&] { Must(parameter->SetName("P")); });
  EXPECT_EQ(Describe(Published(ShownPump(), "Size")), "P");
}

TEST_F(Publishing, AParameterOutOfReachIsNotTakenForTheFormerTarget) {
  const KIVIPrdObjectPublisher_var publisher = pump.Root();
  ASSERT_EQ(publisher->Publish("End", Published(pump.Find("Bolt.1"), "Tip")), 1);
  ASSERT_EQ(publisher->SetPublishedObject("End", bolt.length), 1);
  // With this mode the bolt is not loaded together with the pump, as the assertion below makes
  // sure.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  pump.Reopen(folder);
  ASSERT_EQ(bolt.Document(), nullptr);
  EXPECT_EQ(Describe(Published(pump.Root(), "End")), "ParameterProxy");
}

TEST_F(Publishing, AParameterIsFoundAgainAfterItsPartWasEditedAlone) {
  const PublishingPart nut("Nut"), screw("Screw");
  const KIVIAProduct_var spare = unit.Add(unit.Root(), nut);
  ASSERT_EQ(Publisher(unit.Root())->Publish("Deep", bolt.length), 1);
  ASSERT_EQ(Publisher(unit.Root())->Publish("Replaced", nut.length), 1);
  ASSERT_EQ(Publisher(unit.Root())->Publish("Old", bolt.length), 1);
  application.Do([&] {
    // Exchanges the nut for the screw after Replaced was published, so this name has to lead to
    // the parameter of the screw from here on.
    Must(KIVIAProducts_var(unit.Root())
             ->ReplaceProduct(spare, KIVIAProduct_var(screw.Root()), 0, KIVIAProduct_var().Out()));
  });
  // Files from before there were proxies of parameters are opened, and saved again.
  const KIVISpecAttrAccess_var old = PrdFindPublication(unit.Root(), "Old");
  Must(old->Unset(old->GetAttrKey("_ToProxy")));
  unit.Reopen(folder);
  // Saves what opening has made of the older data. The parts are edited below while the unit is
  // closed, so it has to find its parameters by what is in this file.
  Must(KIVDocumentServices::Save(unit.Document()));
  for (const PublishingPart& part : {bolt, screw}) {
    CloseAllDocuments();
    const TestAssembly alone = TestAssembly::Open(part.Path());
    Must(KIVISpecObject_var(Published(alone.Root(), "Length"))->SetName("M"));
    const KIVIParmPublisher_var box(KIVShapeServices::ListShapes(alone.Document())[1]);
    // Gives the former name L to another parameter. Whoever searches by name would now find this
    // one with the value 99, so finding M proves that the parameter itself was recognised.
    box->Append(KIVICkeParmFactory_var(box->GetContainer())->CreateInteger("L", 99));
    alone.Save(folder);
  }
  const TestAssembly above = TestAssembly::Open(unit.Path());
  for (const char* name : {"Deep", "Replaced", "Old"}) {
    EXPECT_EQ(Describe(Published(above.Root(), name)), "M") << name;
    const KIVINavigateObjectModify_var node = PrdFindPublication(above.Root(), name);
    int hasPath = 0;
    const auto selected = KIVPathElement_var::Adopt(node->GetPath(hasPath));
    // The path of the node has to end at the same parameter that the publication gives.
    EXPECT_EQ(Describe(*std::prev(selected->end())), "M") << name;
  }
}

TEST_F(Publishing, AParameterThatIsLoadedAgainIsFollowedAgain) {
  ASSERT_EQ(Publisher(pump.Root())->Publish("Deep", bolt.length), 1);
  line.Save(folder);
  KIVIProduct_var inner = pump.Find("Bolt.1");
  Must(KIVPrdLoadServices::Unload(inner, nullptr));
  Must(KIVPrdLoadServices::Load(inner));
  // Looks the parameter up after loading, since the earlier one belonged to the document that was
  // unloaded. Deep has to follow the new object without being set again.
  application.Do([&] { Must(KIVISpecObject_var(Published(inner, "Length"))->SetName("M")); });
  EXPECT_EQ(Describe(Published(pump.Root(), "Deep")), "M");
}

TEST_F(Publishing, TheParameterOfAComponentStaysThatOfTheComponent) {
  // Both parts have a parameter "Box\\L", and the bolt one of its own.
  const PublishingPart screw("Screw");
  // Makes the two parameters named L distinguishable: 40 is that of the bolt, 77 that of the
  // screw.
  Must(screw.length->Valuate(77));
  const KIVIParmPublisher_var root(bolt.Root());
  const KIVICkeParm_var mass = KIVICkeParmFactory_var(root->GetContainer())->CreateInteger("M", 5);
  root->Append(mass);
  ASSERT_EQ(Publisher(bolt.Root())->Publish("Mass", mass), 1);
  EXPECT_EQ(Describe(Published(bolt.Root(), "Mass")), "M");
  ASSERT_EQ(Publisher(unit.Root())->Publish("Mass", mass), 1);
  ASSERT_EQ(Publisher(unit.Root())->Publish("Length", bolt.length), 1);
  // Gives one entry for each name, with "-" where nothing is found. "5 40 -" therefore means Mass
  // and Length of the bolt, and no target for Other.
  const auto values = [&] {
    std::string text;
    for (const char* name : {"Mass", "Length", "Other"}) {
      const KIVBaseUnknown_var object = Published(unit.Root(), name);
      text += object ? std::to_string(KIVICkeParm_var(object)->AsInteger()) + " " : "- ";
    }
    return text;
  };

  const struct {
    const char* what;
    std::function<void()> change;
    const char* found;
  } cases[] = {
      {"a like component comes", [&] { unit.Add(unit.Root(), screw); }, "5 40 - "},
      {"that is published too",
       [&] { EXPECT_EQ(Publisher(unit.Root())->Publish("Other", screw.length), 1); }, "5 40 77 "},
      {"a new part number", [&] { Must(KIVIPrdProperties_var(bolt.Root())->SetPartNumber("M8")); },
       "5 40 77 "},
      {"a new instance name",
       [&] {
         Must(KIVIPrdHandleImpactsOnInstance_var(pump.Find("Bolt.1"))->RenameInstance("Main"));
       },
       "5 40 77 "},
      {"another one above",
       [&] {
         Must(KIVIPrdHandleImpactsOnInstance_var(unit.Find("Pump.1"))->RenameInstance("Low"));
       },
       "5 40 77 "},
      {"a new parameter name", [&] { Must(KIVISpecObject_var(bolt.length)->SetName("N")); },
       "5 40 77 "},
      {"it is switched off", [&] { Must(KIVIPrdGhost_var(pump.Find("Main"))->Deactivate()); },
       "- - 77 "},
      {"and on", [&] { Must(KIVIPrdGhost_var(pump.Find("Main"))->Activate()); }, "5 40 77 "},
      {"it goes", [&] { TestAssembly::Remove(pump.Find("Main")); }, "- - 77 "},
  };
  // The changes build on each other, so their order matters: the cases that look for Main need the
  // earlier one that renames Bolt.1. While the bolt is switched off or removed, Mass and Length
  // find nothing and must not turn to the like parameter of the screw.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    application.Do(c.change);
    EXPECT_EQ(values(), c.found);
  }
  // Takes back the last case, the removal of Main, so both parameters of the bolt are found again.
  pump.Undo();
  EXPECT_EQ(values(), "5 40 77 ");
  line.Reopen(folder);
  EXPECT_EQ(values(), "5 40 77 ");

  // Older paths name no component.
  Must(KIVIPrdPublication_var(PrdFindPublication(unit.Root(), "Other"))
           ->SetTechnoPath("Parameters:Box\\N!"));
  // The bolt's parameter is called N by now and the screw's is still L, so the path fits the bolt
  // alone, and Other changes from 77 to 40.
  EXPECT_EQ(values(), "5 40 40 ");

  // In an assembly that takes the part's place, only a part has a parameter of that name.
  const TestAssembly kit("Kit");
  const PublishingPart stud("Stud");
  Must(KIVISpecObject_var(stud.length)->SetName("N"));
  kit.Add(kit.Root(), stud);
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(pump.Find("Main")), KIVIAProduct_var(kit.Root()), 0,
                              successor.Out()));
  });
  // Mass and Length belong to the component, and the kit that took its place has no such
  // parameters itself. The path of Other names no component, so it may go on to the stud, whose N
  // has the value 40.
  EXPECT_EQ(values(), "- - 40 ");
}

TEST_F(Publishing, APropertyOfAComponentGivesWayToThatOfItsSuccessor) {
  const auto addMass = [](const KIVIProduct_var& reference, int value) {
    KIVIParmPublisher_var properties;
    Must(KIVIPrdProperties_var(reference)->GetUserProperties(properties.Out(), 1));
    const KIVICkeParm_var mass =
        KIVICkeParmFactory_var(KIVISpecObject_var(reference)->GetFeatContainer())
            ->CreateInteger("Mass", value);
    properties->Append(mass);
    return mass;
  };
  const auto shown = [&] {
    const KIVICkeParm_var mass = Published(unit.Root(), "Motor mass");
    // No publication target counts as 0, which differs from the masses 10 and 20 used here.
    return mass ? mass->AsInteger() : 0;
  };
  const TestPart first("First"), second("Second");
  addMass(second.Root(), 20);
  const TestAssembly empty("Empty");  // has no mass, but its component has
  empty.Add(empty.Root(), second);
  for (const bool isLocal : {false, true}) {
    SCOPED_TRACE(isLocal);
    const KIVIAProduct_var motor =
        isLocal ? unit.Add(unit.Root(), "Local") : unit.Add(unit.Root(), first);
    // A local component has its reference in the unit, while the other one brings a document of
    // its own. In both rounds the mass is added to the reference and starts at 10.
    const KIVICkeParm_var mass = addMass(KIVIProduct_var(motor)->GetReferenceProduct(), 10);
    // In the second round the name exists already and this call adds nothing. The next line gives
    // the publication its target in either case.
    Publisher(unit.Root())->Publish("Motor mass", nullptr);
    ASSERT_EQ(Publisher(unit.Root())->SetPublishedObject("Motor mass", mass), 1);
    application.Do([&] {
      Must(KIVIAProducts_var(unit.Root())
               ->ReplaceProduct(motor, KIVIAProduct_var(second.Root()), 0,
                                KIVIAProduct_var().Out()));
    });
    EXPECT_EQ(shown(), 20);
    unit.Undo();
    EXPECT_EQ(shown(), 10);
    unit.Redo();
    EXPECT_EQ(shown(), 20);
    application.Do([&] {
      // The first exchange has replaced motor, so the component that is there now is taken from
      // the end of the list.
      const KIVIAProduct_var present = ChildrenOf(unit.Root()).back();
      Must(KIVIAProducts_var(unit.Root())
               ->ReplaceProduct(present, KIVIAProduct_var(empty.Root()), 0,
                                KIVIAProduct_var().Out()));
    });
    // The mass 20 exists one level further down, in the component of the new assembly, but must
    // not pass for a property of the assembly itself.
    EXPECT_EQ(shown(), 0);
  }
}

TEST_F(Publishing, AParameterKeepsItsPublicationWhenItIsRenamedWhileItsComponentIsCut) {
  unit.Add(unit.Root(), unit.Add(unit.Root(), "Local"));
  const KIVICkeParm_var length = KIVICkeParmFactory_var(unit.Container())->CreateInteger("L", 10);
  KIVIParmPublisher_var(unit.Find("Local.1")->GetReferenceProduct())->Append(length);
  ASSERT_EQ(Publisher(unit.Root())->Publish("Size", length), 1);
  const KIVISpecAttrAccess_var old = PrdFindPublication(unit.Root(), "Size");
  Must(old->Unset(old->GetAttrKey("_ToProxy")));  // as in files from before there were any
  Must(KIVSpecClipboard::Cut({unit.Find("Local.1")}));
  // Happens between cut and paste, while no component Local.1 is in the unit. The old name would
  // find nothing after the paste, so the publication has to show N by following the parameter
  // itself.
  application.Do([&] { Must(KIVISpecObject_var(length)->SetName("N")); });
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Paste(unit.Root(), nullptr, pasted));
  EXPECT_EQ(Describe(Published(unit.Root(), "Size")), "N");
}

TEST_F(Publishing, OfAParameterThatIsAwayOnlyANewValueCounts) {
  const PublishingPart screw("Screw");
  const TestAssembly kit("Kit");
  ASSERT_EQ(Publisher(pump.Root())->Publish("Deep", bolt.length), 1);
  const KIVISpecObject_var deep = PrdFindPublication(unit.Find("Pump.1"), "Deep");
  ASSERT_EQ(Publisher(unit.Root())->Publish("User", deep), 1);
  const KIVISpecObject_var user = PrdFindPublication(unit.Root(), "User");
  // Changes the value while the place of the bolt does not show it, and then updates User. This
  // tells apart what User has really seen from what has merely changed.
  const auto changeUnseen = [&](int length) {
    application.Do([&] { Must(bolt.length->Valuate(length)); });
    application.Do([&] { user->Update(); });
  };
  const KIVIPrdGhost_var place(pump.Find("Bolt.1"));
  application.Do([&] { Must(place->Deactivate()); });
  changeUnseen(45);
  // The value is 45 now, but nothing at the switched-off place shows it, so User has no reason to
  // be out of date. Switching the component on again reveals the difference.
  EXPECT_TRUE(user->IsUpToDate());
  application.Do([&] { Must(place->Activate()); });
  EXPECT_FALSE(user->IsUpToDate());

  const auto replaceBy = [&](const TestDocument& document) {
    application.Do([&] {
      const KIVIAProduct_var component = pump.Find("Bolt.1");
      Must(KIVIAProducts_var(pump.Root())
               ->ReplaceProduct(component, KIVIAProduct_var(document.Root()), 0,
                                KIVIAProduct_var().Out()));
    });
  };
  replaceBy(kit);
  application.Do([&] { Must(KIVISpecObject_var(bolt.length)->SetName("M")); });
  changeUnseen(50);
  EXPECT_FALSE(user->IsUpToDate()) << "the kit has no such parameter";
  replaceBy(bolt);
  // The parameter was renamed to M while the kit was there, and is recognised all the same when
  // the bolt returns. User is still out of date, because the 50 was set out of its sight.
  EXPECT_EQ(Published(pump.Root(), "Deep"), bolt.length);
  EXPECT_FALSE(user->IsUpToDate());
  application.Do([&] { user->Update(); });

  replaceBy(screw);
  Must(bolt.length->Valuate(55));  // stays when the pump is undone
  application.Do([&] { user->Update(); });
  // Two steps back put the bolt in the place of the screw again. The value 55 was set outside of
  // them and remains, so User must notice it.
  for (int step = 0; step < 2; ++step) pump.Undo();
  EXPECT_EQ(Published(pump.Root(), "Deep"), bolt.length);
  EXPECT_FALSE(user->IsUpToDate());

  replaceBy(kit);
  // Once the parameter is deleted there is nothing left to return to, and Deep may take that of
  // the screw.
  application.Do([&] { KIVISpecObject_var(bolt.length)->remove(0); });
  replaceBy(screw);
  EXPECT_EQ(Published(pump.Root(), "Deep"), screw.length);
}

TEST_F(Publishing, AParameterThatAColleagueChangedLeavesNothingToSaveToWhoOnlyLooks) {
  line.Save(folder);
  const KIVUnicodeString path = line.Path();
  bolt.Reopen(folder);
  application.Do([&] { Must(KIVICkeParm_var(Published(bolt.Root(), "Length"))->Valuate(77)); });
  bolt.Save(folder);
  CloseAllDocuments();
  TestAssembly::Open(path);
  // Size is out of date after the colleague's change to 77, but opening alone must not mark the
  // pump as changed. Only the update that follows does something worth saving, and its effect has
  // to survive the next opening.
  EXPECT_FALSE(pump.Document()->GetDirty());
  const KIVISpecObject_var size = PrdFindPublication(pump.Root(), "Size");
  EXPECT_FALSE(size->IsUpToDate());
  application.Do([&] { size->Update(); });
  EXPECT_TRUE(size->IsUpToDate());
  line.Reopen(folder);
  EXPECT_TRUE(KIVISpecObject_var(PrdFindPublication(pump.Root(), "Size"))->IsUpToDate());
}

TEST_F(Publishing, APartOpenedAloneFollowsItsParameter) {
  // There is no assembly around the part now, so the part has to see to it by itself that Length
  // hears of the rename.
  bolt.Reopen(folder);
  const KIVISpecObject_var parameter = Published(bolt.Root(), "Length");
  application.Do([&] { Must(parameter->SetName("M")); });
  EXPECT_EQ(Describe(Published(bolt.Root(), "Length")), "M");
}

TEST_F(Publishing, AParameterKeepsItsPublicationWhateverItsNewName) {
  const KIVIParmPublisher_var shape = bolt.box;
  const KIVICkeParm_var width =
      KIVICkeParmFactory_var(shape->GetContainer())->CreateInteger("W", 1);
  shape->Append(width);
  ASSERT_EQ(Publisher(bolt.Root())->Publish("Width", width), 1);
  // The values 40 and 1 tell the two parameters apart even when both are called L.
  const auto expectBoth = [&] {
    EXPECT_EQ(KIVICkeParm_var(Published(ShownPump(), "Size"))->Value()->AsInteger(), 40);
    EXPECT_EQ(KIVICkeParm_var(Published(bolt.Root(), "Width"))->Value()->AsInteger(), 1);
  };
  application.Do([&] { Must(KIVISpecObject_var(width)->SetName("a!b")); });  // unfit for a path
  expectBoth();
  application.Do([&] { Must(KIVISpecObject_var(width)->SetName("L")); });  // both have this name
  expectBoth();
  // The file now holds two parameters of the same name, and the publications still have to find
  // their own. The rename after it must move Length and leave Width alone.
  line.Reopen(folder);
  expectBoth();
  application.Do([&] { Must(KIVISpecObject_var(Published(bolt.Root(), "Length"))->SetName("M")); });
  expectBoth();
}

TEST_F(Publishing, AParameterKeepsItsPublicationWhenASetAroundItGetsAnotherName) {
  const KIVIParmPublisher_var top = pump.Root();
  const KIVICkeParmFactory_var factory(top->GetContainer());
  const KIVISpecObject_var outer = factory->CreateParameterSet("Sizes");
  const KIVISpecObject_var inner = factory->CreateRelationSet("Inlet");
  const KIVICkeParm_var width = factory->CreateInteger("W", 1);
  // Nests the parameter two sets deep, Sizes and then Inlet, so a path to W contains both names.
  top->Append(outer);
  KIVIParmPublisher_var(outer)->Append(inner);
  KIVIParmPublisher_var(inner)->Append(width);
  ASSERT_EQ(Publisher(pump.Root())->Publish("Width", width), 1);

  // Renames both sets in one step, the outer one first, so the path has to stay right after two
  // changes in a row. The undo then takes both back at once.
  application.Do([&] {
    Must(outer->SetName("Dimensions"));
    Must(inner->SetName("Intake"));
  });
  EXPECT_EQ(Describe(Published(ShownPump(), "Width")), "W");
  pump.Undo();
  EXPECT_EQ(Describe(Published(ShownPump(), "Width")), "W");
}

TEST_F(Publishing, MalformedPathsAndRingsLeadNowhere) {
  const KIVIPrdPublication_var size = PrdFindPublication(pump.Root(), "Size");
  // Prepares the rings: with Size leading to Seat, the path "Size" closes a ring of two, and the
  // path "Seat" makes one of a single publication. The others have empty elements, leave the pump,
  // lack a name or name a missing component.
  Must(size->SetPath("Seat"));
  for (const char* path : {"Seat", "Size", "!", "!!Head", "..!Head", "Bolt.1!", "Gone.1!Head"}) {
    SCOPED_TRACE(path);
    application.Do([&] {
      Must(KIVIPrdPublication_var(Seat())->SetPath(path));
      EXPECT_EQ(Describe(Published(ShownPump(), "Seat")), "nothing");
      const KIVIPublicationImpacts_var seat(Seat());
      // These calls follow the links in both directions and have to come to an end on a ring.
      seat->Reconnect();
      seat->WarnOrDelete(nullptr);
      Seat()->Update();
      KIVIPrdInverseLink_var links(seat);
      KIVListValKIVBaseUnknown_var users;
      PrdGetRecursivePubInverseLinkObjects(links, "KIVIPrdPublication", &users);
      // The pump has two publications, so a search that visits a publication once can find no more
      // than two users.
      EXPECT_LE(users.Size(), 2);
    });
  }
}

TEST_F(Publishing, ARingCanBeUnpublished) {
  Must(KIVIPrdPublication_var(PrdFindPublication(pump.Root(), "Size"))->SetPath("Seat"));
  Must(KIVIPrdPublication_var(Seat())->SetPath("Size"));
  // Unpublishing Seat has to deal with its user Size, which is also its target. The undo must
  // bring back the path into the ring as it was.
  application.Do([&] { EXPECT_EQ(Publisher(pump.Root())->Unpublish("Seat"), 1); });
  EXPECT_THAT(NamesOf(pump.Root()), ElementsAre("Size"));
  pump.Undo();
  EXPECT_EQ(SeatPath(), "Size");
}

TEST_F(Publishing, RegisteringEndsOnAProductThatContainsItself) {
  const KIVISpecObject_var root = pump.Root();
  // Hangs an instance of the pump below the pump itself, so going down the components without
  // remembering where one has been would not end.
  Must(KIVISpecAttrAccess_var(root)->AppendSpecObject(kPrdKeys.ASMPRODUCT_Component,
                                                      root->Instanciate("Self", pump.Container())));
  // Removes what is registered so far, so that the user found at the end was registered by the
  // call under test.
  Must(KIVIPrdInverseLink_var(PrdFindPublication(pump.Find("Bolt.1"), "Head"))
           ->RemoveAllInverseLinks());
  PrdInitPublicationLinks(pump.Root(), 1);
  EXPECT_THAT(UsersOf(pump.Find("Bolt.1"), "Head"), ElementsAre(Seat()));
}

TEST_F(Publishing, IsOutOfDateWhileTheParameterOfAComponentIsGone) {
  ASSERT_EQ(Publisher(pump.Root())->Publish("Direct", bolt.length), 1);
  ASSERT_EQ(
      Publisher(unit.Root())->Publish("Above", PrdFindPublication(unit.Find("Pump.1"), "Direct")),
      1);
  // Updates the lower publication before the upper one that depends on it. A 0 therefore means
  // that even an update could not help. Both are looked up in every call, because the documents
  // are closed and opened in between.
  const auto areUpToDate = [&] {
    const KIVISpecObject_var direct = PrdFindPublication(pump.Root(), "Direct"),
                             above = PrdFindPublication(unit.Root(), "Above");
    for (const KIVISpecObject_var& each : {direct, above}) each->Update();
    return std::vector<int>{direct->IsUpToDate(), above->IsUpToDate()};
  };
  EXPECT_THAT(areUpToDate(), ElementsAre(1, 1));
  application.Do([&] { TestAssembly::Remove(pump.Find("Bolt.1")); });
  EXPECT_THAT(areUpToDate(), ElementsAre(0, 0));
  pump.Undo();
  EXPECT_THAT(areUpToDate(), ElementsAre(1, 1));

  line.Save(folder);
  const KIVUnicodeString file = bolt.Path();
  CloseAllDocuments();
  const TestAssembly alone = TestAssembly::Open(file);
  // The part stays open with this change when the assembly is opened, so the assembly meets a bolt
  // whose parameter is missing. After the undo an update succeeds again.
  application.Do(
      [&] { KIVISpecObject_var(alone.Container()->ListMembersHere("KIVICkeParm")[1])->remove(0); });
  TestAssembly::Open(line.Path());
  EXPECT_THAT(areUpToDate(), ElementsAre(0, 0));
  EXPECT_FALSE(pump.Document()->GetDirty()) << "there was nothing to update";
  alone.Undo();
  EXPECT_THAT(areUpToDate(), ElementsAre(1, 1));
}

TEST_F(Publishing, IsOutOfDateAfterAnExchangeAlsoWhereAnAssemblyAboveShowsIt) {
  const PublishingPart screw("Screw");
  const KIVISpecObject_var shown = PrdFindPublication(ShownPump(), "Seat");
  ASSERT_TRUE(Seat()->IsUpToDate() && shown->IsUpToDate());
  application.Do([&] {
    KIVIAProduct_var added;
    Must(KIVIAProducts_var(pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")), KIVIAProduct_var(screw.Root()),
                              0, added.Out()));
  });
  // The screw has a Head too, so the name still leads somewhere. It is another face, however, and
  // both the pump and the view from Line have to report that.
  EXPECT_FALSE(Seat()->IsUpToDate());
  EXPECT_FALSE(shown->IsUpToDate());
}

TEST_F(Publishing, AnAssemblyAboveKnowsWhatItHasSeenWhateverVersionOfTheFileBelowIsThere) {
  // Looks the link up each time, as the documents are closed and opened between the checks.
  const auto link = [&] {
    return KIVISpecObject_var(line.Container()->ListMembersHere("KIVIPrdLink")[1]);
  };
  const auto update = [&] { application.Do([&] { link()->Update(); }); };
  KIVUnicodeString name = "Seat";
  const KIVIPrdLink_var made = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  Must(made->SetValue(Publisher(ShownPump()), name));
  update();
  line.Save(folder);
  // Keeps both files as they were before the box was resized. The test later puts them back one
  // after the other.
  const std::string formerPump = folder.Read("Pump.KIVProduct"),
                    formerBolt = folder.Read("Bolt.KIVPart");
  const double size[] = {2, 3, 4};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(bolt.box, size)); });
  update();
  line.Save(folder);

  const KIVUnicodeString file = line.Path();
  const auto setBack = [&](const char* name, const std::string& content) {
    // Closes the documents first, so that opening reads the content written here.
    CloseAllDocuments();
    folder.Write(name, content);
    (void)TestAssembly::Open(file);
  };
  setBack("Pump.KIVProduct", formerPump);
  // The pump file is older than the link, but the bolt still has its new size. What counts is the
  // geometry that the link has seen and not the state of the file between them. With the older
  // bolt, the geometry does differ.
  EXPECT_TRUE(link()->IsUpToDate()) << "the bolt is the same";
  update();
  EXPECT_FALSE(pump.Document()->GetDirty()) << "which the user may not be allowed to save";
  setBack("Bolt.KIVPart", formerBolt);
  EXPECT_FALSE(link()->IsUpToDate());
}

TEST_F(Publishing, ARenameFurtherDownReachesWhoPointsBelowTheComponentFromAbove) {
  const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  const KIVIAProduct_var component = unit.Find("Pump.1");
  const KIVIProduct_var place = line.Find("Unit.1/Pump.1/Bolt.1");
  const KIVILinkableObject_var face(KIVShapeServices::FindElement(bolt.box, "Face.5"));
  KIVUnicodeString shape;
  const std::pair<const char*, std::function<void()>> targets[] = {
      {"Face",
       [&] {
         (void)place->AddConnector(face, nullptr);
         Must(link->SetGeometryValue(place, shape, face));
       }},
      {"Product", [&] { Must(link->SetProductValue(place)); }},
  };
  for (const auto& target : targets) {
    const char* const name = target.first;
    application.Do(target.second);
    // Renames Pump.1 in the unit, while the link lies in Line and points to something below that
    // component. In the first round the path of the link has to contain "Face!Components:"
    // afterwards.
    application.Do([&] { Must(component->SetName(name)); });
    EXPECT_THAT(TextOf(link, "_TechnoPath"),
                testing::HasSubstr(name + std::string("!Components:")));
  }
}

TEST_F(Publishing, ARenameReachesThemAlsoOnceTheAssemblyBetweenWasLoadedAgain) {
  const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  application.Do(
      [&] { Must(link->SetProductValue(Place(line.Find("Unit.1/Pump.1/Bolt.1"), 1, 2, 3))); });
  line.Save(folder);
  KIVIProduct_var loaded = line.Find("Unit.1");
  // Takes away the unit between Line and the pump and loads it again. The rename below happens in
  // the new document, so the link must have been made known to it during loading.
  Must(KIVPrdLoadServices::Unload(loaded, nullptr));
  Must(KIVPrdLoadServices::Load(loaded));
  application.Do([&] { Must(KIVIAProduct_var(unit.Find("Pump.1"))->SetName("Main")); });
  EXPECT_THAT(TextOf(link, "_TechnoPath"), testing::HasSubstr("!Components:Main!"));
}

TEST_F(Publishing, FindsOlderDataWhichTheFirstLookUpConverts) {
  const KIVISpecAttrAccess_var seat(Seat());
  // Imitates the older form, with the component in one attribute and the bare name in the other.
  // Today the second one holds the whole path.
  Must(seat->SetSpecObject(seat->GetAttrKey("_Pointage"), pump.Find("Bolt.1")));
  Must(seat->SetString(seat->GetAttrKey("_Etiquette"), "Tip"));
  KIVListValKIVUnicodeString* names = nullptr;
  Publisher(pump.Root())->IsLowerPublicationPublished(Publisher(pump.Find("Bolt.1")), "Tip", names);
  EXPECT_THAT(TakeList(names), ElementsAre("Seat"));
  EXPECT_EQ(Describe(Published(pump.Root(), "Seat")), "Face.4 of Bolt.1");
  EXPECT_EQ(SeatPath(), "Bolt.1!Tip");
  // After the conversion the path is the one source, and the former attribute has to be empty.
  EXPECT_FALSE(seat->HasValue(seat->GetAttrKey("_Pointage")));
}

TEST_F(Publishing, ALookUpThatCannotConvertOlderDataLeavesNoError) {
  const KIVISpecAttrAccess_var seat(Seat());
  // The pump is not a component of itself, so no path can be written for it. The look-up still
  // reaches Size and its parameter L, and the failed conversion must not leave an error that a
  // later caller would take for its own.
  Must(seat->SetSpecObject(seat->GetAttrKey("_Pointage"), pump.Root()));  // no component
  Must(seat->SetString(seat->GetAttrKey("_Etiquette"), "Size"));
  EXPECT_EQ(Describe(Published(pump.Root(), "Seat")), "L");
  EXPECT_FALSE(KIVError::KIVGetLastError(E_FAIL));
}

TEST_F(Publishing, FindsTheUppermostPublicationsOfAConnector) {
  const KIVISpecObject_var lower = PrdFindPublication(unit.Find("Pump.1"), "Seat");
  for (const char* name : {"First", "Second"}) Publisher(unit.Root())->Publish(name, lower);
  const KIVIConnector_var connector = Published(ShownPump(), "Seat");

  KIVListValKIVBaseUnknown_var* publishers = nullptr;
  KIVListValKIVUnicodeString* names = nullptr;
  EXPECT_EQ(Publisher(line.Root())->GetUpperPublications(connector, publishers, names), 1);
  // One entry per name, so Unit.1 comes twice, and the publication made last comes first.
  EXPECT_THAT(TakeList(publishers), ElementsAre(line.Find("Unit.1"), line.Find("Unit.1")));
  // Sets the variable to null while its list is being taken, since the calls further down use it
  // again.
  EXPECT_THAT(TakeList(std::exchange(names, nullptr)), ElementsAre("Second", "First"));

  KIVISpecObject_var upper;
  // The search ends at the given product: it finds the pump's Seat here and not the two names in
  // the unit above.
  Must(FindUpperPublication(connector, KIVISpecObject_var(ShownPump()), upper.Out()));
  EXPECT_TRUE(upper == PrdFindPublication(ShownPump(), "Seat"));

  // Seat leads to the connector through Head and does not hold it directly, so the pump answers 0
  // and the bolt, which has Head, answers 1.
  EXPECT_EQ(Publisher(ShownPump())->IsObjectPublished(connector, names), 0);
  EXPECT_EQ(Publisher(line.Find("Unit.1/Pump.1/Bolt.1"))->IsObjectPublished(connector, names), 1);
  EXPECT_THAT(TakeList(names), ElementsAre("Head"));
}

TEST_F(Publishing, FindsTheUppermostPublicationAlsoWhenItWasClosedDuringARename) {
  line.Save(folder);
  CloseAllDocuments();
  const TestAssembly alone = TestAssembly::Open(bolt.Path());
  // The pump is closed and cannot be told of the new name. When Line is opened, the pump's Seat
  // still has to be found from the connector upwards.
  EXPECT_EQ(Publisher(alone.Root())->RenamePublication("Head", "Cap"), 1);
  alone.Save(folder);
  TestAssembly::Open(line.Path());

  KIVListValKIVBaseUnknown_var* publishers = nullptr;
  KIVListValKIVUnicodeString* names = nullptr;
  Publisher(line.Root())->GetUpperPublications(Published(ShownPump(), "Seat"), publishers, names);
  EXPECT_THAT(TakeList(publishers), ElementsAre(ShownPump()));
  EXPECT_THAT(TakeList(names), ElementsAre("Seat"));
}

TEST_F(Publishing, ALongListIsSearchedWithoutCopiesAndStaysRightThroughEditsAndUndo) {
  const KIVIPrdObjectPublisher_var publisher = pump.Root();
  // Seat and Size are the first two entries, so P3 gets position 3 and so on up to P40 at position
  // 40.
  for (int i = 3; i <= 40; ++i) publisher->Publish("P" + std::to_string(i), nullptr);
  // The hint goes in as a guess and comes back as the true position. A name that is not found
  // gives 0.
  const auto positionOf = [&](const char* name, int hint = 0) {
    KIVISpecObject_var publication;
    Publisher(ShownPump())->GetPublication(name, publication.Out(), hint);
    return publication ? hint : 0;
  };
  const KIVISpecObject_var shown = ShownPump();
  const int copies = KIVSpecCopies::ListExisting(shown).Size();
  EXPECT_EQ(positionOf("P30"), 30);
  // One more copy, the one for P30. Going through the list of the instance must not create copies
  // of the 29 entries before it.
  EXPECT_EQ(KIVSpecCopies::ListExisting(shown).Size(), copies + 1);

  application.Do([&] {
    publisher->Unpublish("P3");
    publisher->RenamePublication("P30", "Q");
  });
  // Without P3 the later entries move up by one, so P30, now called Q, is at 29. The hint points
  // right at it and must still not make the old name valid.
  EXPECT_EQ(positionOf("P30", 29), 0);
  // A hint beyond the end of the list has to do no harm.
  EXPECT_EQ(positionOf("Q", 99), 29);
  pump.Undo();
  EXPECT_EQ(positionOf("Q"), 0);
  EXPECT_EQ(positionOf("P30", 7), 30);

  // A name is also taken when it came by a redo or a rename, which add nothing to the list.
  pump.Redo();
  EXPECT_EQ(publisher->Publish("Q", nullptr), 0);
  publisher->RenamePublication("P20", "R");
  EXPECT_EQ(publisher->Publish("R", nullptr), 0);
  // After the redo there are 39 entries, then 38, and 39 again with S. The number is the same as
  // before, so it cannot tell whether known names are still right: S must be taken and P40 free.
  publisher->Unpublish("P40");
  // The caller owns the reference that comes back and has to release it.
  CreatePublication(publisher, "S")->Release();
  EXPECT_EQ(publisher->Publish("S", nullptr), 0);
  EXPECT_EQ(publisher->Publish("P40", nullptr), 1);
}

TEST_F(Publishing, AnUpperPublicationWaitsForANameThatIsGone) {
  const KIVIPrdObjectPublisher_var publisher = bolt.Root();
  application.Do([&] { EXPECT_EQ(publisher->Unpublish("Head"), 1); });
  EXPECT_EQ(Describe(Published(ShownPump(), "Seat")), "nothing");
  bolt.Undo();
  // With the name back, Seat has to be registered as its user again, though nobody has touched the
  // pump.
  EXPECT_THAT(UsersOf(pump.Find("Bolt.1"), "Head"), Contains(Seat()));
  bolt.Redo();

  // Another target under the same name. Seat refers to the name and not to the former object, so
  // it is registered with the newcomer and not with the Tip.
  application.Do([&] { publisher->Publish("Head", bolt.length); });
  EXPECT_THAT(UsersOf(pump.Find("Bolt.1"), "Head"), Contains(Seat()));
  EXPECT_THAT(UsersOf(pump.Find("Bolt.1"), "Tip"), IsEmpty());
}

TEST(LocalReferences, RegisterTheirPublicationsAtOpen) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  // Here the components get their references within Line, without documents of their own that
  // could do the registering when they are opened.
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump"), bolt = line.Add(pump, "Bolt");
  Publisher(bolt)->Publish("Head", nullptr);
  Publisher(pump)->Publish("Seat", PrdFindPublication(bolt, "Head"));
  const KIVIParmPublisher_var owner = pump->GetReferenceProduct();
  const KIVICkeParm_var flow = KIVICkeParmFactory_var(owner->GetContainer())->CreateInteger("Q", 1);
  owner->Append(flow);
  ASSERT_EQ(Publisher(pump->GetReferenceProduct())->Publish("Flow", flow), 1);

  line.Reopen(folder);
  // Renaming right after opening shows whether the links are there without any earlier edit: Flow
  // has to follow its parameter to R, and the path of Seat has to change to Bolt.1!Cap.
  Must(KIVISpecObject_var(Published(line.Find("Pump.1"), "Flow"))->SetName("R"));
  EXPECT_EQ(Describe(Published(line.Find("Pump.1"), "Flow")), "R");
  Publisher(line.Find("Pump.1/Bolt.1"))->RenamePublication("Head", "Cap");
  EXPECT_EQ(TextOf(PrdFindPublication(line.Find("Pump.1"), "Seat"), "_Etiquette"), "Bolt.1!Cap");
}

}  // namespace
