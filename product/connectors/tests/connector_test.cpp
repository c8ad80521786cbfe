/*
 * Checks how connectors find, watch and report the geometry they point at, across a small assembly
 * in which one bolt with one connector appears under two pumps. The fixture builds that assembly,
 * and the tests reach the connector either on the bolt itself or through an instance path such as
 * Pump.1/Bolt.1. Recording users are attached to connectors or publications; a test changes
 * something, then takes and compares what they heard. Since taking empties the record, the order
 * of changes and takes matters. Undo is called on the document that holds the change, which is
 * often the bolt and not the line.
 */
#include <gmock/gmock.h>

#include <memory>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVIProperty.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/connectors/KIVLightConnector.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIObjectCacheAccess.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIPDMStream.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnReference.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;
using testing::IsEmpty;

/// A user of a connector that writes down what it is told.
class ConnectorUser final : public KIVICstChanged,
                            public KIVIPrdContextInput,
                            public KIVIPublicationImpacts {
  KIV_CLASS(ConnectorUser)

 public:
  void OnGeometryChanged(KIVIConnector*, KIVNotification*) override { Hear("changed"); }
  void OnConnectorRemoved(KIVIConnector*) override { Hear("removed"); }
  // Writes down the name of the product too, so that a test can tell which level of the structure
  // was made soft.
  void OnSoftState(KIVIConnector*, KIVIProduct* product) override {
    Hear("soft " + NameOf(product));
  }
  void OnRigidState(KIVIConnector*, KIVIProduct*) override { Hear("rigid"); }
  // Stays silent, so that an initial call does not show up in the lists the tests compare.
  void OnInit(KIVIConnector*) override {}

  // The context input is only there to be present: its queries and setters all fail and leave
  // their arguments alone.
  HRESULT GetContext(KIVIProduct*&) override { return E_FAIL; }
  HRESULT UnsetContext() override { return E_FAIL; }
  HRESULT GetObject(KIVBaseUnknown*&) override { return E_FAIL; }
  HRESULT SetObject(KIVBaseUnknown*) override { return E_FAIL; }
  HRESULT SetObject(KIVIPrdObjectPublisher*, KIVUnicodeString&) override { return E_FAIL; }

  void WarnOrDelete(KIVBaseUnknown*) override { Hear("warned"); }
  void ChangePath(const KIVBaseUnknown_var&, int) override { Hear("path"); }
  void Reconnect() override {}
  void GetInformation(KIVUnicodeString&, KIVUnicodeString&, KIVUnicodeString&) override {}
  // Records the new name itself instead of a fixed word, so a test sees which name reached the
  // user.
  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var&,
                     const KIVUnicodeString&) override {
    Hear(newName.ConvertToChar());
  }
  KIVBaseUnknown* GetPublication() override { return nullptr; }

  // Hands over the entries and leaves the list empty, so the next call shows only what came in
  // between.
  std::vector<std::string> Take() { return std::exchange(m_heard, {}); }

  // Runs inside the notification, right after the entry is written. Tests use it to call back into
  // the connector, or to delete things, while it is still telling its users.
  std::function<void()> reaction;

 private:
  void Hear(const std::string& what) {
    m_heard.push_back(what);
    if (reaction) reaction();
  }

  std::vector<std::string> m_heard;
};

// As a data extension it keeps one record per window feature, so two users made by AddUser do not
// mix their entries.
KIV_DEFINE_CLASS(ConnectorUser, KIVBaseUnknown, KIVDataExtension, "ASMWINDOW")
KIV_TIE(KIVICstChanged, ConnectorUser)
KIV_TIE(KIVIPrdContextInput, ConnectorUser)
KIV_TIE(KIVIPublicationImpacts, ConnectorUser)

/// Gives the products that carry the property "PdmId" an identifier of the data-management side.
class IdentifiedProduct final : public KIVIPDMObject, public KIVIPDMId {
  KIV_CLASS(IdentifiedProduct)

 public:
  // Decides per object whether the interface is offered at all: a product without the property
  // does not answer to KIVIPDMObject, rather than answering with an empty identifier.
  static int HasIdentifier(KIVBaseUnknown* product) {
    return KIVIProperty_var(product)->is_property_defined("PdmId");
  }

  HRESULT GetIdentifier(KIVIPDMId*& identifier) override {
    // Detach gives up the reference held by the temporary handle, so the caller receives it and
    // has to release it.
    identifier = KIVIPDMId_var(this).Detach();
    return S_OK;
  }
  HRESULT GetBytes(_SEQUENCE_octet& bytes) override {
    // The identifier is the plain text of the property, without a length or an end mark.
    bytes =
        KIVBytesOf(KIVIProperty_var(this)->get_property_value("PdmId").GetText().ConvertToChar());
    return S_OK;
  }
  HRESULT GetKind(KIVUnicodeString&) override { return E_FAIL; }
  HRESULT Reserved1() override { return E_FAIL; }
  HRESULT Reserved2() override { return E_FAIL; }
  HRESULT Reserved3() override { return E_FAIL; }
};

KIV_DEFINE_CLASS(IdentifiedProduct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIPDMObject, IdentifiedProduct, IdentifiedProduct::HasIdentifier)

class LightConnectorFeature final : public KIVLightConnector {
  KIV_CLASS(LightConnectorFeature)
};

// Adds no behaviour of its own; it makes features of the type LIGHTCONNECTOR answer as connectors
// through KIVLightConnector.
KIV_DEFINE_CLASS(LightConnectorFeature, KIVLightConnector, KIVCodeExtension, "LIGHTCONNECTOR")
KIV_TIE(KIVIConnector, LightConnectorFeature)

namespace {

// Lists count from 1, so this is the first connector. The product must have one, because a product
// without connectors gives a null list.
KIVIConnector_var ConnectorOf(const KIVIProduct_var& product) {
  return TakeList(GetConnectorsFromProduct(product))[1];
}

/// Where an evaluation in the connector's own context puts the origin of its geometry.
KIVMathVector PlaceOf(const KIVIConnector_var& connector) {
  // The caller owns the returned transformation, hence the unique_ptr.
  const std::unique_ptr<KIVMathTransformation> context(connector->GiveContext());
  const KIVIAccessReferenceObject_var seen(connector->Evaluate("KIVGeometry", context.get())[1]);
  // Applying the transformation to the zero vector leaves only its translation, which is the
  // position of the geometry.
  return seen->GetTransformation() * KIVMathVector();
}

/// A line with two pumps, each with a bolt, which has a connector on the face that moves when the
/// bolt gets longer.
struct Connector : testing::Test {
  // The members below are ready before this body runs, so the connector already exists on the bolt
  // when the instances are made. Positions add up along a path: Pump.1/Bolt.1 ends at (10, 0, 5)
  // and Pump.2/Bolt.1 at (20, 0, 5).
  Connector() {
    Place(pump.Add(pump.Root(), bolt), 0, 0, 5);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
    Place(line.Add(line.Root(), pump), 20, 0, 0);
  }

  KIVILinkableObject_var Face(const char* name) { return KIVShapeServices::FindElement(box, name); }

  /// Moves this face and no other.
  void Move(const KIVILinkableObject_var& face) {
    // Three corners with three coordinates each. Raising shift first makes the triangle differ at
    // each call, with a first x of 2, then 3, so that no call sets the geometry it already has.
    const double corners[] = {++shift, 0, 0, 0, 1, 0, 0, 0, 1};
    Must(KIVShapeServices::SetTriangles(KIVISpecObject_var(face), corners));
  }

  KIVIConnector_var In(const char* path) { return ConnectorOf(line.Find(path)); }

  // Makes a window feature in the line and links it to the connector through an input attribute;
  // this link is what lets the connector reach the user. A null connector is accepted and gives a
  // user that is not attached to one.
  KIV_var<ConnectorUser> AddUser(const KIVIConnector_var& used) {
    const KIVISpecObject_var user = PrdStartUp<ASMWINDOW>()->Instanciate("", line.Container());
    KIVISpecAttrKey* const key = user->AddAttribute("Uses", tk_component, KIVAttrIn)->GetKey();
    Must(KIVISpecAttrAccess_var(user)->SetSpecObject(key, used));
    return KIVICstChanged_var(user);
  }

  // Members are built in this order and destroyed in reverse. The application must therefore come
  // first, and box, face and connector must follow the bolt they are taken from.
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"};
  TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  const KIVILinkableObject_var face = Face("Face.2");
  const KIVIConnector_var connector = bolt.Root()->AddConnector(face, nullptr);
  double shift = 1;
};

TEST_F(Connector, EvaluatesItsGeometryInEachInstanceAlsoAfterAnOpen) {
  const TemporaryFolder folder;
  // The first pass looks at the fresh assembly and ends with a reopen, so the second pass checks
  // the reopened one.
  for (const char* when : {"before", "after"}) {
    SCOPED_TRACE(when);
    EXPECT_EQ(PlaceOf(In("Pump.1/Bolt.1")), KIVMathVector(10, 0, 5));
    EXPECT_EQ(PlaceOf(In("Pump.2/Bolt.1")), KIVMathVector(20, 0, 5));
    EXPECT_EQ(KIVISpecObject_var(In("Pump.2/Bolt.1")->GiveReferenceObject())->GetName(), "Face.2");
    // A type of result that the geometry cannot provide gives an empty list, not an error.
    EXPECT_THAT(In("Pump.1/Bolt.1")->Evaluate("KIVIProduct", nullptr), IsEmpty());
    line.Reopen(folder);
  }
}

TEST_F(Connector, TellsTheUsersOfAllItsInstancesOfChangesOfItsOwnGeometry) {
  const auto first = AddUser(In("Pump.1/Bolt.1")), second = AddUser(In("Pump.2/Bolt.1"));
  // The connector sits on Face.2, so a change of Face.1 of the same box must neither reach the
  // users nor make the connector out of date.
  Move(Face("Face.1"));
  EXPECT_THAT(first->Take(), IsEmpty());
  EXPECT_TRUE(KIVISpecObject_var(connector)->IsUpToDate());

  Move(face);
  EXPECT_THAT(first->Take(), ElementsAre("changed"));
  EXPECT_THAT(second->Take(), ElementsAre("changed"));
  // Being told does not bring the connector up to date; it stays stale until Update, which returns
  // 0 on success.
  EXPECT_FALSE(KIVISpecObject_var(connector)->IsUpToDate());
  EXPECT_EQ(KIVISpecObject_var(connector)->Update(), 0);
  EXPECT_TRUE(KIVISpecObject_var(connector)->IsUpToDate());
}

TEST_F(Connector, TakesANewTargetThroughAnInstanceAndItsWatchFollowsUndoAndRedo) {
  const KIVIConnector_var copy = In("Pump.2/Bolt.1");
  const auto user = AddUser(copy);
  // Asks for the target in the middle of a notification, which must not disturb the watch or cause
  // a second entry.
  user->reaction = [&] { copy->GiveReferenceObject(); };
  const KIVILinkableObject_var other = Face("Face.4");
  // Checks both sides of a switch: the face that was left must be silent and the new one must be
  // heard exactly once. The first Take drops entries caused by the switch itself.
  const auto expectOn = [&](const KIVILinkableObject_var& target, const auto& left) {
    user->Take();
    KIVIModelEvents_var(left)->Dispatch(KIVResultInvalidatedNotification(left));
    EXPECT_THAT(user->Take(), IsEmpty());
    KIVIModelEvents_var(target)->Dispatch(KIVResultInvalidatedNotification(target));
    EXPECT_THAT(user->Take(), ElementsAre("changed"));
    EXPECT_EQ(copy->GiveReferenceObject(), target);
  };

  KIVIPrsConnectorAdv_var(connector)->SetFrozen(true);  // ends with the next target
  // Set through Pump.1 but checked on the copy below Pump.2: the target belongs to the bolt's
  // connector and is shared by its instances. That is also why the undo is called on the bolt.
  application.Do([&] { In("Pump.1/Bolt.1")->SetConnectorElement(other); });
  expectOn(other, face);
  bolt.Undo();
  EXPECT_EQ(copy->GiveReferenceObject(), face);
  expectOn(face, other);
  bolt.Redo();
  expectOn(other, face);
}

TEST_F(Connector, ForgetsItsPathWhenItGetsAProductOrIsCleared) {
  // Two ways to lose the path: the root product as a new target, and no target at all.
  for (const KIVILinkableObject_var& next : {KIVILinkableObject_var(bolt.Root()), {}}) {
    KIVIConnector_var byPath;
    Must(KIVPrdServices::CreateConnectorByLink(bolt.Root(), KIVUnicodeString(), byPath));
    byPath->SetConnectorElement(face);
    _SEQUENCE_octet direct;
    // The failure shows that the connector holds a path and no direct target, while it still leads
    // to the same face and counts as the same connector.
    ASSERT_EQ(KIVPrdPrivateServices::GiveReferenceObjectName(byPath, direct), E_FAIL);
    ASSERT_EQ(byPath->GiveReferenceObject(), face);
    EXPECT_TRUE(KIVPrdServices::AreSameConnectors(byPath, connector));

    byPath->SetConnectorElement(next);
    EXPECT_EQ(byPath->GiveReferenceObject(), next);
    EXPECT_FALSE(KIVPrdServices::AreSameConnectors(byPath, connector));
  }
}

TEST_F(Connector, KeepsItsTargetWhenItIsGivenOneThatIsGone) {
  const KIVISpecObject_var other = bolt.AddBox(2, 2, 2);
  const KIVILinkableObject_var gone = KIVShapeServices::FindElement(other, "Face.1");
  // The handle outlives the box, so the connector is given an object that exists but has been
  // removed. It must ignore it and stay on Face.2.
  other->remove(0);
  connector->SetConnectorElement(gone);
  EXPECT_EQ(connector->GiveReferenceObject(), face);
}

TEST_F(Connector, LoadsNoDocumentAndSeesWhatChangedWhileItsTargetWasAway) {
  const TemporaryFolder folder;
  const KIVIConnector_var remote = line.Root()->AddConnector(face, nullptr);
  TestPart other("Other");
  const KIVISpecObject_var otherBox = other.AddBox(1, 1, 1);
  remote->SetConnectorElement(KIVShapeServices::FindElement(otherBox, "Face.2"));
  // Update before the save, so that the stored connector is current and only the later resize can
  // make it stale.
  KIVISpecObject_var(remote)->Update();
  line.Save(folder);
  // The box grows from 1 to 2 in its first size, which moves Face.2, the target. Only the other
  // document is saved with this, so the line knows nothing of it.
  const double longer[] = {2, 1, 1};
  Must(KIVShapeServices::ResizeBox(otherBox, longer));
  other.Save(folder);
  // The paths are read before everything is closed, because the documents cannot be asked
  // afterwards.
  const KIVUnicodeString linePath = line.Path(), otherPath = other.Path();
  CloseAllDocuments();

  const KIVIConnector_var opened = ConnectorOf(TestAssembly::Open(linePath).Root());
  // Asking for the target gives null and must not open the other document. Once that one is
  // opened, the connector has to notice by itself that the geometry differs.
  EXPECT_EQ(opened->GiveReferenceObject(), nullptr);
  EXPECT_EQ(other.Document(), nullptr);
  TestAssembly::Open(otherPath);
  EXPECT_FALSE(KIVISpecObject_var(opened)->IsUpToDate());
}

TEST_F(Connector, StopsAndStartsWatchingWhileItsTargetIsOutOfReach) {
  const KIVIPrsConnectorAdv_var watch(connector);
  const auto user = AddUser(connector);
  KIVISpecObject_var(face)->remove(0);
  EXPECT_THAT(user->Take(), ElementsAre("changed"));
  EXPECT_EQ(connector->GiveReferenceObject(), nullptr);
  // Stopping works although the target is gone and no geometry is passed.
  EXPECT_EQ(watch->WatchGeometry(nullptr, false), S_OK);
  EXPECT_FALSE(watch->IsWatchful());

  watch->SetFrozen(true);
  // A frozen connector refuses to start watching; the same call succeeds once it is released.
  EXPECT_EQ(watch->WatchGeometry(Face("Face.1"), true), E_FAIL);
  watch->SetFrozen(false);
  EXPECT_EQ(watch->WatchGeometry(Face("Face.1"), true), S_OK);
  EXPECT_TRUE(KIVIPrsConnectorAdv_var(In("Pump.1/Bolt.1"))->IsWatchful());
}

TEST_F(Connector, GoesFromAllInstancesAndComesBackWatching) {
  const auto user = AddUser(In("Pump.1/Bolt.1"));
  // Deleting through one instance deletes the bolt's own connector, so it also vanishes from
  // Pump.1, where the list becomes null.
  application.Do([&] { KIVPrdPrivateServices::DeleteConnector(In("Pump.2/Bolt.1")); });
  EXPECT_TRUE(connector->IsNull());
  EXPECT_EQ(GetConnectorsFromProduct(line.Find("Pump.1/Bolt.1")), nullptr);
  EXPECT_THAT(user->Take(), ElementsAre("changed"));

  // The undo must restore the watch along with the connector. Undo and move together leave a
  // single entry.
  bolt.Undo();
  Move(face);
  EXPECT_THAT(user->Take(), ElementsAre("changed"));
  EXPECT_EQ(In("Pump.1/Bolt.1")->GiveReferenceObject(), face);
}

TEST_F(Connector, GoesOnWatchingWhenOneInstanceIsRemoved) {
  const auto leaving = AddUser(In("Pump.1/Bolt.1")), staying = AddUser(In("Pump.2/Bolt.1"));
  line.Remove(line.Find("Pump.1"));
  // Drops whatever the removal caused, so that the next check counts only the move.
  staying->Take();
  Move(face);
  EXPECT_THAT(staying->Take(), ElementsAre("changed"));
}

TEST_F(Connector, SurvivesUsersThatRemoveItAndEachOtherWhileTheyAreTold) {
  const auto first = AddUser(connector), second = AddUser(connector);
  // Runs while the connector goes through its users: it removes the second one before its turn and
  // then the connector itself. The second must hear nothing.
  first->reaction = [&] {
    KIVISpecObject_var(second)->remove(0);
    KIVPrdPrivateServices::DeleteConnector(connector);
  };
  application.Do([&] { Move(face); });
  EXPECT_TRUE(connector->IsNull());
  EXPECT_THAT(second->Take(), IsEmpty());
}

TEST_F(Connector, AnswersNothingWhileItsComponentIsDeactivated) {
  const KIVIConnector_var copy = In("Pump.1/Bolt.1");
  const KIVISpecObject_var feature(copy);
  const KIVIPrdGhost_var component(line.Find("Pump.1"));
  // Made before the component is deactivated, to check below that a search no longer finds it
  // while adding it again returns this one.
  const KIVIConnector_var own = line.Find("Pump.1")->AddConnector(Face("Face.1"), nullptr);
  ASSERT_EQ(copy->GiveReferenceObject(), face);
  Must(component->Deactivate());
  EXPECT_EQ(copy->GiveReferenceObject(), nullptr);
  EXPECT_EQ(copy->GiveAssociatedConnectable(), nullptr);
  EXPECT_EQ(line.Find("Pump.1")->GetConnector(Face("Face.1")), nullptr);
  EXPECT_EQ(line.Find("Pump.1")->AddConnector(Face("Face.1"), nullptr), own) << "a second one";
  Move(face);
  // The move is missed on purpose while the component is inactive; after the activation the
  // connector must turn out to be stale.
  EXPECT_TRUE(feature->IsUpToDate());
  KIVPrdPrivateServices::DeleteConnector(own);
  EXPECT_TRUE(own->IsNull());

  Must(component->Activate());
  EXPECT_EQ(copy->GiveReferenceObject(), face);
  EXPECT_FALSE(feature->IsUpToDate());
  EXPECT_EQ(feature->Update(), 0);
  EXPECT_TRUE(feature->IsUpToDate());
}

TEST_F(Connector, HandsOutForeignGeometryOnlyOnRequestWhileRestricted) {
  const KIVIConnector_var foreign = line.Root()->AddConnector(face, nullptr);
  KIVILinkableObject_var target;
  for (const bool isRestricted : {false, true}) {
    // The foreign connector comes twice, so that it is also asked right after a connector of
    // another product.
    for (const KIVIConnector_var& each : {foreign, connector, foreign}) {
      KIVEPrdConnectorCalls_var(each)->SetNoRestrictionFlag(isRestricted);
      EXPECT_EQ(KIVPrdServices::GiveReferenceObject(each, target), S_OK);
      EXPECT_EQ(target, face);
    }
    // With the flag set to true, a direct question about geometry of another document gets null,
    // while the service above still delivers it. The bolt's own connector is not affected.
    EXPECT_EQ(foreign->GiveReferenceObject(), isRestricted ? nullptr : face);
    EXPECT_EQ(connector->GiveReferenceObject(), face);
  }
}

TEST_F(Connector, LeadsAlsoIntoAShapeThatItsPartHasFromAnotherOne) {
  const KIVISpecObject_var cover = TestPart("Cover").AddBox(2, 2, 2);
  ASSERT_EQ(bolt.Root()->AddShapeRepresentation(KIVILinkableObject_var(cover), "Covered"), 1);
  const KIVILinkableObject_var top = KIVShapeServices::FindElement(cover, "Face.1");
  // Tries the instance of the part itself and a product one level higher, which has to look
  // further down to reach the added shape.
  for (const KIVIProduct_var& at : {pump.Find("Bolt.1"), line.Find("Pump.1")}) {
    EXPECT_EQ(at->AddConnector(top, nullptr)->GiveReferenceObject(), top);
  }
}

TEST_F(Connector, IsSwitchedOnceByAChangeOfWorkMode) {
  const auto user = AddUser(In("Pump.1/Bolt.1"));
  AddUser(In("Pump.2/Bolt.1"));
  // 0 stops the watch and 1 starts it again, so the value doubles as the expected answer of
  // IsWatchful.
  for (const int direction : {0, 1}) {
    KIVSpecIterator* products = nullptr;
    _GetProdListOfAllInstances(bolt.Root(), products);
    // The function hands over a list that the caller must delete.
    const std::unique_ptr<KIVSpecIterator> owner(products);
    EXPECT_EQ(_ManageCBModifGeoByProducts(products, direction, true, nullptr), S_OK);
    EXPECT_EQ(KIVIPrsConnectorAdv_var(connector)->IsWatchful(), direction);
    // The list covers both instances of the bolt, yet the one shared connector is switched once
    // per call, so the user hears one entry and not two.
    EXPECT_THAT(user->Take(), ElementsAre("changed"));
  }
}

TEST_F(Connector, TellsOfAStructureThatIsMadeFlexibleForAProcess) {
  const auto inside = AddUser(In("Pump.1/Bolt.1")), outside = AddUser(In("Pump.2/Bolt.1"));
  KIVPrdPrivateServices::MakeSoftAssemblyForProcess(line.Find("Pump.1"));
  EXPECT_TRUE(KIVIBlockMovable_var(line.Find("Pump.1/Bolt.1"))->IsLocal());
  EXPECT_FALSE(KIVIBlockMovable_var(line.Find("Pump.2/Bolt.1"))->IsLocal());
  // The user hears of the structure that became flexible, Pump.1, and not of the bolt inside it.
  // The same bolt below Pump.2 stays rigid and its user hears nothing.
  EXPECT_THAT(inside->Take(), ElementsAre("soft Pump.1"));
  EXPECT_THAT(outside->Take(), IsEmpty());
}

TEST_F(Connector, IsFoundAgainFromAnotherProduct) {
  const KIVIConnector_var inPump = ConnectorOf(pump.Find("Bolt.1"));
  KIVISpecObject_var right;
  // The result tells how the answer relates to the question: S_FALSE for a different connector,
  // S_OK when the given one already fits, and E_FAIL when the product does not contain it.
  EXPECT_EQ(KIVPrdGetRightConnector(inPump, line.Find("Pump.2"), right), S_FALSE);
  EXPECT_EQ(right, In("Pump.2/Bolt.1"));
  EXPECT_EQ(KIVPrdGetRightConnector(inPump, pump.Root(), right), S_OK);
  EXPECT_EQ(right, inPump);
  EXPECT_EQ(KIVPrdGetRightConnector(inPump, TestAssembly("Other").Root(), right), E_FAIL);
  EXPECT_EQ(KIVAsmGetReferenceCtor(In("Pump.2/Bolt.1")), connector);
}

TEST_F(Connector, IsFoundAmongManyWhetherItStoresItsTargetOrAPath) {
  constexpr int kCount = 60;
  // Fills the list between the first connector and the last two, so that the searches below have
  // to pick from more than sixty entries.
  for (int i = 0; i < kCount; ++i) bolt.Root()->AddConnector(bolt.AddBox(1, 1, 1), nullptr);
  KIVIConnector_var byPath;
  Must(KIVPrdServices::CreateConnectorByLink(bolt.Root(), KIVUnicodeString(), byPath));
  byPath->SetConnectorElement(Face("Face.3"));
  const KIVIConnector_var last = bolt.Root()->AddConnector(Face("Face.4"), nullptr);

  const auto positionsIn = [&](const KIVIProduct_var& product) {
    // The faces are looked up anew at each call in the bolt's current document, so the check also
    // works after the reopen.
    const KIVISpecObject_var shape(KIVShapeServices::ListShapes(bolt.Document())[1]);
    std::vector<int> positions;
    for (const char* name : {"Face.1", "Face.2", "Face.3", "Face.4"}) {
      const auto found = product->GetConnector(KIVShapeServices::FindElement(shape, name));
      // Positions count from 1, and 0 stands for a face without a connector.
      positions.push_back(found ? TakeList(GetConnectorsFromProduct(product)).Locate(found) : 0);
    }
    return positions;
  };
  const auto expectPositions = [&](const std::vector<int>& expected) {
    EXPECT_EQ(positionsIn(line.Find("Pump.2/Bolt.1")), expected);
    EXPECT_EQ(positionsIn(bolt.Root()), expected);
  };
  // The fixture's connector is at 1, the sixty boxes take 2 to 61, the one with a path is at 62
  // and the last at 63. Face.1 has none.
  expectPositions({0, 1, kCount + 2, kCount + 3});
  application.Do([&] { KIVPrdPrivateServices::DeleteConnector(connector); });
  // Deleting the first entry moves the others up by one, so an index kept from before would now
  // point at the wrong connector.
  expectPositions({0, 0, kCount + 1, kCount + 2});
  bolt.Undo();
  application.Do([&] { KIVPrdPrivateServices::DeleteConnector(last); });
  // The undo puts the connector back at position 1 and not at the end, so the one with a path is
  // at 62 again.
  expectPositions({0, 1, kCount + 2, 0});

  // The connectors of an instance point into another document.
  line.Find("Pump.2/Bolt.1")->AddConnector(Face("Face.1"), nullptr);
  const TemporaryFolder folder;
  line.Reopen(folder);
  // The bolt has 62 connectors left, so the one added on this instance comes at 63. The other
  // instance does not get it and still shows 0 for Face.1.
  EXPECT_THAT(positionsIn(line.Find("Pump.2/Bolt.1")), ElementsAre(kCount + 3, 1, kCount + 2, 0));
  EXPECT_THAT(positionsIn(line.Find("Pump.1/Bolt.1")), ElementsAre(0, 1, kCount + 2, 0));
}

TEST_F(Connector, KeepsTheFirstEntryOfEachObjectThatPointsAtIt) {
  const KIVIPrdInverseLink_var links(connector);
  EXPECT_EQ(links->GetInverseLinkDepths(), nullptr);
  links->AddInverseLink(line.Root(), 3);
  links->AddInverseLink(pump.Root(), 1);
  // The second entry for the same object is ignored: the depth stays 3 and does not become 7.
  links->AddInverseLink(line.Root(), 7);
  EXPECT_THAT(TakeList(links->GetInverseLinkDepths()), ElementsAre(3, 1));
  links->RemoveInverseLink(line.Root());
  EXPECT_EQ(links->FindInverseLink(pump.Root()), 1);
  // A depth of 0 means that there is no entry. After the removal the pump has moved up to position
  // 1.
  EXPECT_EQ(links->GetInverseLinkDepth(line.Root()), 0);
}

TEST_F(Connector, StreamsTheNearestIdentifierAndTheNameOfItsGeometry) {
  const KIVIPDMStream_var stream(In("Pump.1/Bolt.1"));
  const KIVIProperty_var properties(bolt.Root());
  _SEQUENCE_octet bytes;
  EXPECT_EQ(stream->Stream(bytes), E_FAIL);
  // The length is written in a single byte, so 255 characters are the most that fit. With 256 the
  // call fails and leaves the bytes empty.
  properties->define_property("PdmId", KIVUnicodeString(std::string(256, 'x')));
  EXPECT_EQ(stream->Stream(bytes), E_FAIL);
  EXPECT_THAT(bytes, IsEmpty());

  properties->define_property("PdmId", KIVUnicodeString("P7"));
  EXPECT_EQ(stream->Stream(bytes), S_OK);
  // One byte with the length 2, then the identifier P7, then the name of the face without a length
  // of its own.
  EXPECT_EQ(KIVViewOf(bytes), "\2P7Face.2");
}

TEST_F(Connector, OfTheLightKindComposesThePositionsAboveItsProduct) {
  const KIVIConnector_var light(PrdStartUp<LIGHTCONNECTOR>()->Instanciate("", line.Container()));
  // Without a product there is no position to compose, so the context is null.
  EXPECT_EQ(light->GiveContext(), nullptr);
  const KIVISpecAttrAccess_var attributes(light);
  Must(attributes->SetSpecObject(attributes->GetAttrKey("_ConnectorToProduct"),
                                 line.Find("Pump.2/Bolt.1")));
  light->SetConnectorElement(face);
  // 20 comes from Pump.2 in the line and 5 from the bolt in the pump.
  EXPECT_EQ(PlaceOf(light), KIVMathVector(20, 0, 5));
}

TEST_F(Connector, ListsAContextualInputWithTheDepthOfItsPath) {
  KIVISpecObject_var input;
  Must(KIVIAsmPiecesFactory_var(line.Container())->CreateCtxInput(input.Out()));
  const KIVIVirtualLink_var link(input);
  const KIVIPrdInverseLink_var links(connector);
  // An input without a path has no depth, so the call fails and no entry is made.
  EXPECT_EQ(link->ManagePointedInverseLink(connector, 0, true), E_FAIL);
  EXPECT_EQ(links->FindInverseLink(input), 0);

  Must(KIVIPLMVirtualLink_var(input)->SetFullPath(
      "TimeStamp:0!CtorToProd:Product!Components:Pump.1!Components:Bolt.1!VirtualCtor:__!"));
  EXPECT_EQ(link->ManagePointedInverseLink(connector, 0, true), S_OK);
  // The path names two components, Pump.1 and Bolt.1, hence the depth 2. The last argument chooses
  // between adding the entry and removing it.
  EXPECT_EQ(links->GetInverseLinkDepth(input), 2);
  (void)link->ManagePointedInverseLink(connector, 0, false);
  EXPECT_EQ(links->FindInverseLink(input), 0);

  KIVBaseUnknown_var proxy;
  EXPECT_EQ(KIVIObjectCacheAccess_var(input)->GetCachedObject(proxy, 0, 0), S_FALSE);
}

TEST_F(Connector, RenameOfItsPublicationReachesOnlyTheUsersOfThatOne) {
  const KIVIPrdObjectPublisher_var publisher(bolt.Root()), shown(line.Find("Pump.1/Bolt.1"));
  const KIVIConnector_var foot = bolt.Root()->AddConnector(Face("Face.1"), nullptr);
  ASSERT_TRUE(publisher->Publish("Head", connector) && publisher->Publish("Foot", foot));
  // Users without a connector: they are reached through the publication they are registered for on
  // the instance.
  const auto ofHead = AddUser(nullptr), ofFoot = AddUser(nullptr);
  shown->AddPointingObject(ofHead, "Head", 2);
  shown->AddPointingObject(ofFoot, "Foot", 2);

  const KIVIPrdHandleImpactsOnReference_var handler(bolt.Root());
  EXPECT_EQ(handler->RenamePublication("None", "Top"), E_FAIL);
  EXPECT_EQ(handler->RenamePublication("Head", "Top"), S_OK);
  // The rename is made on the reference and must reach a user registered on an instance. How often
  // it is told is left open, but each entry has to carry the new name.
  EXPECT_THAT(ofHead->Take(), testing::AllOf(testing::Not(IsEmpty()), testing::Each("Top")));
  EXPECT_THAT(ofFoot->Take(), IsEmpty());

  // Called on the pump, it must reach down to the publications of the bolt inside.
  ListPubsFromConnectorsAndWarn(line.Find("Pump.1"));
  EXPECT_THAT(ofFoot->Take(), ElementsAre("warned"));
}

TEST(InstanceRename, RefusesBadNamesAndIsUndone) {
  TestApplication application;
  const TestAssembly line("Line");
  const KIVIPrdHandleImpactsOnInstance_var pump(line.Add(line.Root(), "Pump"));
  line.Add(line.Root(), "Valve");
  // The root is not an instance of anything, so it does not offer this interface.
  EXPECT_EQ(KIVIPrdHandleImpactsOnInstance_var(line.Root()), nullptr);
  // An empty name, the two signs that separate the steps of a stored path, and two dots. All of
  // them give the same error, while a name already used by a neighbour gives another one.
  for (const char* name : {"", "a!b", "a:b", ".."}) {
    EXPECT_EQ(ErrorKeyOf(pump->RenameInstance(name)), "ProductERR_823") << name;
  }
  EXPECT_EQ(ErrorKeyOf(pump->RenameInstance("Valve.1")), "ProductERR_824");
  application.Do([&] { Must(pump->RenameInstance("Main")); });
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Main", "Valve.1"));
  line.Undo();
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Pump.1", "Valve.1"));
}

}  // namespace
