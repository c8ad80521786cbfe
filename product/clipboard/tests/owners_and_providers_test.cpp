/*
 * Cuts, copies, pastes and deletes components and checks what becomes of the things tied to them:
 * connections, publications, proxies, parameters, extensions and materials. Small providers play
 * the part of applications. A test adds one to a document before it starts an operation, and the
 * provider can then keep an object, forbid its removal, note products or break off the recording.
 * One class is instead bound to the document class and so answers for every document here. Most
 * tests share a fixture with two joined plates, and one helper checks that a hinge joins its own
 * plates and not those of another.
 */
#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICCPProvider.h"
#include "platform/document/clipboard/KIVICCPUpgradeCSO.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVError.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIMaterialStorage.h"
#include "product/interfaces/KIVIObjectCacheAccess.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsConnectionAdv.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdStartUps.h"
#include "product/testing/TestAssembly.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

/// A provider that takes one object out of the list of objects to remove.
class Guard final : public KIVICCPProvider {
  KIV_CLASS(Guard)

 public:
  int AddToBoundary(KIVBaseUnknown*, const Objects&, Objects&, const KIVFormat*) override {
    return 0;
  }
  // Names the guarded object whatever the list holds, and returns 1 as the number of objects it
  // has put in the answer.
  int RemoveFromBoundary(KIVBaseUnknown*, const Objects&, Objects& answer,
                         const KIVFormat*) override {
    answer.Append(guarded);
    return 1;
  }
  // Set by the test before the provider is used. It is a plain pointer and keeps nothing alive.
  KIVBaseUnknown* guarded = nullptr;
};
KIV_DEFINE_CLASS(Guard, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICCPProvider, Guard)

/// A provider that forbids the removal of one object, and fails for all others.
class Veto final : public KIVIPrdDeleteProvider {
  KIV_CLASS(Veto)

 public:
  // For the guarded object it succeeds in answering no and leaves an error behind as the reason.
  // For others it fails and does not touch the answer, so the caller has to treat a failure as no
  // opinion.
  HRESULT MayRemove(KIVBaseUnknown* object, unsigned char& may) override {
    // Compares the implementations, since an object can be reached through several interface
    // pointers.
    if (object->GetImpl() != guarded) return E_FAIL;
    may = 0;
    // The key "Released" is what the test later finds as the error of a deletion that removed
    // nothing.
    return KIVError::KIVSetLastError(KIVNew<KIVInputError>("Released", "None"));
  }
  KIVBaseUnknown* guarded = nullptr;
};
KIV_DEFINE_CLASS(Veto, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdDeleteProvider, Veto)

/// Tells that a data-management host stores each document whose name has "Hosted" in it.
class Hosting final : public KIVIPDMPersistency {
  KIV_CLASS(Hosting)

 public:
  HRESULT SetPersistencyMode(int) override { return E_FAIL; }
  HRESULT GetPersistencyMode(int& mode) override {
    // A name that begins with "Hosted" is found at position 0, hence the comparison with >= 0. It
    // gives mode 2, and a name without the word gives 0.
    mode = KIVDocument_var(this)->StorageName().SearchSubString("Hosted") >= 0 ? 2 : 0;
    return S_OK;
  }
};
// As an extension of KIVDocument this applies to all documents of the test program, so the other
// tests must not put "Hosted" into a document name.
KIV_DEFINE_CLASS(Hosting, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIPDMPersistency, Hosting)

/// A copy-data provider that fails to record, in all formats or in one. For the others it notes the
/// products.
class Failing final : public KIVIPrdCCPProvider {
  KIV_CLASS(Failing)
  using Format = const KIVFormat*;
  using Object = const KIVBaseUnknown*;

 public:
  // Without a format the recording fails in all of them. With a name that no format has, the
  // object only takes notes.
  explicit Failing(const char* format = nullptr) : m_format(format) {}

  // One counter serves all formats, so a collect left open in one of them shows up in a question
  // about another.
  unsigned char IsCollectOpen(Format) override { return m_levels > 0; }
  HRESULT OpenCollect(Format, int*) override { return ++m_levels, S_OK; }
  HRESULT CloseCollect(Format, int) override { return --m_levels, S_OK; }
  // Notes the product if a format was chosen and this is a different one. In all other cases it
  // raises the error "NoRecord", which leaves the method as an exception.
  HRESULT ExtractApplicativeData(Format format, Object product, int) override {
    if (m_format && !format->IsNamed(m_format)) {
      return recorded.insert(NameOf(KIVIProduct_var(product))), S_OK;
    }
    KIVNew<KIVInternalError>("NoRecord", "Test")->raise();
    return E_FAIL;
  }
  HRESULT SetClone(Format, Object, Object, StepEnum) override { return S_FALSE; }
  HRESULT PasteApplicativeData(Format, Object product, Object) override {
    // Connections are given back, too.
    if (const KIVIProduct_var component{product}) pasted.insert(NameOf(component));
    return S_OK;
  }
  HRESULT IsThereARecordForMe(Format, KIVBaseUnknown*, StepEnum) override { return S_FALSE; }

  // Holds names instead of objects, so the notes can still be read after a cut has removed the
  // components. A product noted in several formats appears once.
  std::set<std::string> recorded, pasted;

 private:
  const char* const m_format;
  // Comes back to 0 only if each OpenCollect was followed by its CloseCollect, also on the way out
  // of an error.
  int m_levels = 0;
};
KIV_DEFINE_CLASS(Failing, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdCCPProvider, Failing)

Objects ConnectionsOf(const KIVIProduct_var& product) {
  // The list comes back through the pointer and the result code is dropped, so callers check the
  // size or take the first entry, which has index 1.
  Objects* connections = nullptr;
  (void)product->GetDiscipline("ASMGEOMETRY", 1)->ListConnections(connections, nullptr);
  return TakeList(connections);
}

/// A line with a local hinge, whose two plates are joined.
class Hinge : public testing::Test {
 protected:
  // The plates and the joint belong to the reference of the hinge, so each instance of it shows
  // them. Left is connected before right, and the check below relies on that order.
  Hinge() {
    application.Do([&] {
      hinge = line.Add(line.Root(), "Hinge");
      const KIVIProduct_var design = hinge->GetReferenceProduct();
      const KIVIProduct_var left = line.Add(design, plate), right = line.Add(design, plate);
      joint = design->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Joint", nullptr, nullptr);
      joint->AddConnector(left->AddConnector(box, nullptr), "Left");
      joint->AddConnector(right->AddConnector(box, nullptr), "Right");
    });
  }

  // Checks that the product has one connection and that it joins exactly the children of this
  // product. A copy whose connection still led to the original plates would fail in the last
  // comparison.
  static void ExpectOwnPlatesJoined(const KIVIProduct_var& product) {
    const Objects connections = ConnectionsOf(product);
    ASSERT_EQ(connections.Size(), 1);
    const KIVIConnection_var connection = connections[1];
    std::vector<KIVIProduct_var> joined;
    for (const KIVIConnector_var connector : TakeList(connection->ListConnectors(nullptr))) {
      joined.emplace_back(connector->GiveAssociatedConnectable());
      // A connector shared between an original and its copy would list two connections here.
      EXPECT_EQ(TakeList(connector->ListConnections()).Size(), 1);
    }
    // Both sides are in order, so the left connector has to lead to the first plate and the right
    // one to the second.
    EXPECT_EQ(joined, ChildrenOf(product));
  }

  // Declared first and so destroyed last, after the documents that may have files in it.
  TemporaryFolder folder;
  TestApplication application;
  TestPart plate{"Plate"};
  // Initialized from the plate, which therefore has to be declared above it.
  const KIVISpecObject_var box = plate.AddBox(1, 1, 1);
  TestAssembly line{"Line"}, plant{"Plant"};
  KIVIProduct_var hinge;
  KIVIConnection_var joint;
  Objects pasted;
};

TEST_F(Hinge, AConnectionCopiedWithItsComponentsJoinsTheCopies) {
  Must(KIVSpecClipboard::Copy({hinge}));
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVProdCont", pasted));
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  // The line now holds three hinges: the original, a linked one and a new one. Copying its root
  // carries all three into the plant as one component.
  Must(KIVSpecClipboard::Copy({line.Root()}));
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  KIVOpenClipboard();
  EXPECT_TRUE(FAILED(KIVSpecClipboard::Copy({joint}))) << "alone it has no owner";

  for (const KIVIProduct_var& each : ChildrenOf(line.Root())) ExpectOwnPlatesJoined(each);
  // The first round checks the session, the second what was saved and read again.
  for (const bool isReopened : {false, true}) {
    if (isReopened) plant.Reopen(folder);
    const std::vector<KIVIProduct_var> components = ChildrenOf(plant.Root());
    ASSERT_EQ(components.size(), 2u);
    ExpectOwnPlatesJoined(components[0]);
    // The second component is the copy of the whole line, so the hinges are one level deeper.
    for (const KIVIProduct_var& each : ChildrenOf(components[1])) ExpectOwnPlatesJoined(each);
  }
  EXPECT_EQ(line.Document(), nullptr) << "nothing points at the original";
}

TEST_F(Hinge, APublicationInANewReferenceFollowsTheRenamesThere) {
  application.Do([&] {
    const KIVIPrdObjectPublisher_var design = hinge->GetReferenceProduct();
    const KIVIPrdObjectPublisher_var left = FindBelow(hinge->GetReferenceProduct(), "Plate.1");
    KIVIPrdObjectPublisher_var(plate.Root())
        ->Publish("Edge", plate.Root()->AddConnector(box, nullptr));
    design->Publish("Axis", nullptr);
    // Axis of the hinge has no object of its own but leads to Edge of its first plate, so it has
    // to find that plate again in the copy.
    ASSERT_TRUE(design->PublishLowerPublication("Axis", left, "Edge"));
  });
  Must(KIVSpecClipboard::Copy({hinge}));
  application.Do([&] { Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted)); });
  const KIVIProduct_var copy = KIVIProduct_var(pasted[1])->GetReferenceProduct();
  for (const char* name : {"Flap", "Wing"}) {
    // Renames the plate in the copy only. A publication that held on to the old name would not
    // resolve any more.
    application.Do([&] { Must(KIVIAProduct_var(ChildrenOf(copy)[0])->SetName(name)); });
    EXPECT_TRUE(PrdPublishedObject(copy, "Axis")) << name;
    // The first undo takes back the name and the second the paste, then the redo restores the
    // paste. "Wing" is thus tried on a copy that has been undone and redone.
    line.Undo();
    line.Undo();
    line.Redo();
  }
}

TEST_F(Hinge, PublicationsStayWithAComponentWhateverHappensToItWhileItIsSwitchedOff) {
  const KIVIPrdObjectPublisher_var publisher(line.Root());
  application.Do([&] {
    // The plant gets a Plate.1 and a Plate.2 of its own, so that the paths still lead somewhere
    // after it has replaced the hinge.
    for (int i = 0; i < 2; ++i) plant.Add(plant.Root(), plate);
    publisher->Publish("Whole", hinge->AddConnector(KIVILinkableObject_var(hinge), nullptr));
    publisher->Publish("Face", line.Find("Hinge.1/Plate.2")->AddConnector(box, nullptr));
  });
  // Gives the component that a publication leads to, or null if the publication leads nowhere.
  const auto published = [&](const char* name) -> KIVIProduct_var {
    const KIVIConnector_var connector = PrdPublishedObject(publisher, name);
    return connector ? connector->GiveAssociatedConnectable() : nullptr;
  };
  // Three ways in which the component becomes a different object: cut and pasted, moved to its own
  // document, replaced by another product.
  const std::function<void()> changes[] = {
      [&] {
        Must(KIVSpecClipboard::Cut({line.Find("Hinge.1")}));
        Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
      },
      [&] {
        KIVIProduct_var root;
        Must(KIVIPrdReferenceDocStatus_var(line.Find("Hinge.1"))->Externalize(root));
      },
      [&] {
        KIVIProduct_var successor;
        ASSERT_TRUE(line.Root()->ReplaceProduct(line.Find("Hinge.1"), plant.Root(), successor));
      }};
  for (const char* const off : {"Hinge.1/Plate.1", "Hinge.1/Plate.2", "Hinge.1"}) {
    for (const auto& change : changes) {
      // The difference of the addresses is the index of the change, from 0 to 2.
      SCOPED_TRACE(testing::Message() << off << ", " << &change - changes);
      // Each step looks the component up by its path, because the change in between may have put
      // another object there.
      application.Do([&] { Must(KIVIPrdGhost_var(line.Find(off))->Deactivate()); });
      application.Do(change);
      application.Do([&] { Must(KIVIPrdGhost_var(line.Find(off))->Activate()); });
      EXPECT_EQ(published("Whole"), line.Find("Hinge.1"));
      EXPECT_EQ(published("Face"), line.Find("Hinge.1/Plate.2"));
    }
    // Three changes with three transactions each make nine steps, and undoing them all gives the
    // next component the same start.
    for (int step = 0; step < 9; ++step) line.Undo();
  }
}

TEST_F(Hinge, APlateThatIsCutFindsItsPlaceAgainWhenAllIsReopenedBeforeThePaste) {
  application.Do([&] {
    // The plate gets x 3 in the line and x 7 where the plant shows it. Both positions have to
    // survive, as do the publication in the line and the connection in the plant.
    const KIVIProduct_var right = Place(line.Find("Hinge.1/Plate.2"), 3, 0, 0);
    KIVIPrdObjectPublisher_var(line.Root())->Publish("Face", right->AddConnector(box, nullptr));
    plant.Add(plant.Root(), line);
    const KIVIProduct_var shown = Place(plant.Find("Line.1/Hinge.1/Plate.2"), 7, 0, 0);
    // From here on the member stands for the connection in the plant, no longer for the one in the
    // hinge.
    joint = plant.Root()->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("", nullptr, nullptr);
    joint->AddConnector(shown->AddConnector(KIVILinkableObject_var(shown), nullptr), "Whole");
  });
  plant.Save(folder);
  const std::string placed = plant.Dump() + line.Dump();
  Must(KIVSpecClipboard::Cut({plant.Find("Line.1/Hinge.1/Plate.2")}));
  // All objects are made anew here, so the paste cannot rely on pointers kept from the cut.
  plant.Reopen(folder);
  Must(KIVSpecClipboard::Paste(plant.Find("Line.1/Hinge.1"), nullptr, pasted));
  // The connection is fetched again, as the one from before belongs to the closed document.
  joint = ConnectionsOf(plant.Root())[1];
  EXPECT_EQ(TakeList(joint->ListConnectors(nullptr)).Size(), 1);
  EXPECT_EQ(plant.Dump() + line.Dump(), placed);
  // The hinge's own joint must have regained the plate too, besides the connection in the plant.
  ExpectOwnPlatesJoined(line.Find("Hinge.1"));
  const KIVIConnector_var face =
      PrdPublishedObject(KIVIPrdObjectPublisher_var(line.Root()), "Face");
  ASSERT_TRUE(face);
  EXPECT_EQ(face->GiveAssociatedConnectable(), line.Find("Hinge.1/Plate.2"));
}

TEST_F(Hinge, ACutRemovesNothingThatTheClipboardDoesNotHold) {
  application.Do([&] { line.Add(line.Root(), "Shelf"); });
  // The joint alone cannot be copied, so it has to stay, and S_FALSE tells that only a part of the
  // selection was cut.
  EXPECT_EQ(KIVSpecClipboard::Cut({line.Find("Shelf.1"), joint}), S_FALSE);
  EXPECT_FALSE(FindBelow(line.Root(), "Shelf.1"));
  ExpectOwnPlatesJoined(hinge);
}

TEST_F(Hinge, OnlyAProductTakesComponents) {
  Must(KIVSpecClipboard::Copy({plant.Root()}));
  // Counted beforehand, so that products made before the paste was refused would be noticed.
  const int products = line.Container()->ListMembersHere("KIVIProduct").Size();
  for (const char* const format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    EXPECT_TRUE(FAILED(KIVSpecClipboard::Paste(joint, format, pasted))) << format;
    EXPECT_EQ(line.Container()->ListMembersHere("KIVIProduct").Size(), products) << format;
  }
}

TEST_F(Hinge, EachKindOfObjectIsDeletedThroughItsOwnerAndCounted) {
  const KIVIPrdObjectPublisher_var publisher(line.Root());
  KIVISpecObject_var parameter, relation, plain;
  // Makes a publication, a parameter, a relation and a plain feature. With the joint from the
  // fixture these are five objects, each with a different kind of owner.
  application.Do([&] {
    ASSERT_EQ(publisher->Publish("Top", line.Root()->AddConnector(box, nullptr)), 1);
    KIVIParmPublisher_var properties;
    Must(KIVIPrdProperties_var(line.Root())->GetUserProperties(properties.Out(), 1));
    parameter = KIVICkeParmFactory_var(line.Container())->CreateInteger("Mass", 7);
    properties->Append(parameter);
    relation = KIVICkeParmFactory_var(line.Container())->CreateRelation("Rule", {});
    properties->Append(relation);
    plain = KIVOsmSUHandler("ASMVIEW", "", "ProductModel.feat").Instanciate("", line.Container());
  });
  const KIVISpecObject_var publication =
      KIVISpecAttrAccess_var(line.Root())->GetSpecObject(kPrdKeys.ASMPRODUCT_PubConnectors, 1);

  const KIVICutAndPastable_var container(line.Container());
  // The list counts from 1, so this is the first format offered for removal.
  const KIVFormat* const format = container->ListRemoveFormats()[1];
  // The connection is picked through an instance of the hinge, while the boundary has to name the
  // joint in the reference.
  const Objects selection{ConnectionsOf(hinge)[1], publication, parameter, relation, plain};
  Objects boundary;
  ASSERT_EQ(container->BoundaryRemove(boundary, &selection, format), 5);
  EXPECT_EQ(boundary[1], joint) << "the reference's connection, for all its instances";
  // One transaction holds the removal of all five, so the one undo below must bring them all back.
  application.Do([&] { EXPECT_EQ(container->Remove(boundary, format), 5); });
  for (const KIVBaseUnknown_var& object : selection) EXPECT_TRUE(object->IsNull());

  line.Undo();
  for (const KIVBaseUnknown_var& object : selection) EXPECT_FALSE(object->IsNull());
  ExpectOwnPlatesJoined(hinge);
}

TEST_F(Hinge, AProviderCanKeepAComponentFromBeingDeleted) {
  const auto guard = KIVNew<Guard>();
  // The provider compares nothing itself. It hands this implementation back as the object to be
  // left out.
  guard->guarded = line.Find("Hinge.1/Plate.2")->GetImpl();
  Must(KIVIProviders_var(line.Document())->AddProvider(IID_KIVICCPProvider, guard));
  // S_FALSE says that only some of the selection went: Plate.1 is gone and Plate.2 stays.
  EXPECT_EQ(KIVSpecClipboard::Delete({line.Find("Hinge.1/Plate.1"), line.Find("Hinge.1/Plate.2")}),
            S_FALSE);
  EXPECT_EQ(line.Dump(), "Line\n  Hinge.1\n    Plate.2\n");
}

TEST(DeleteProvider, KeepsItsComponentAndLetsTheOthersGo) {
  const TestAssembly line("Line");
  const KIVIProduct_var kept = line.Add(line.Root(), "Kept"), gone = line.Add(line.Root(), "Gone");
  const auto veto = KIVNew<Veto>();
  veto->guarded = kept->GetImpl();
  Must(KIVIProviders_var(line.Document())->AddProvider(IID_KIVIPrdDeleteProvider, veto));
  // The provider fails for the second component, and that failure must not hold it back.
  Must(KIVSpecClipboard::Delete({kept, gone}));
  EXPECT_EQ(line.Dump(), "Line\n  Kept.1\n");
  // With nothing else to delete, the reason given by the provider becomes the error of the whole
  // call.
  EXPECT_EQ(ErrorKeyOf(KIVSpecClipboard::Delete({kept})), "Released");
}

TEST_F(Hinge, AProxyLivesAsLongAsACopyOfItsPublication) {
  const KIVIProduct_var design = hinge->GetReferenceProduct();
  application.Do([&] {
    const auto face = ChildrenOf(design)[0]->AddConnector(box, nullptr);
    ASSERT_EQ(KIVIPrdObjectPublisher_var(design)->Publish("Face", face), 1);
  });
  // Reads the proxy from the first publication of the product's reference, so an instance can be
  // passed in as well.
  const auto proxyOf = [](const KIVIProduct_var& product) {
    KIVBaseUnknown_var proxy;
    const KIVISpecAttrAccess_var reference = product->GetReferenceProduct();
    Must(KIVIObjectCacheAccess_var(reference->GetSpecObject(kPrdKeys.ASMPRODUCT_PubConnectors, 1))
             ->GetCachedObject(proxy, 0, 0));
    return proxy;
  };
  // Kept across all steps below, to see when exactly the original proxy goes.
  const KIVBaseUnknown_var proxy = proxyOf(hinge);
  Must(KIVSpecClipboard::Copy({hinge}));
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  // The proxy of the pasted publication has to lie in the document of the plant, not in that of
  // the line.
  EXPECT_EQ(KIVILinkableObject_var(proxyOf(plant.Find("Hinge.1")))->GetDocument(),
            plant.Document());
  // This removes only the new reference, so the original proxy has to stay. The cut of the hinge
  // then takes the last use of the original publication in the line.
  Must(KIVSpecClipboard::Delete({ChildrenOf(line.Root()).back()}));
  EXPECT_FALSE(proxy->IsNull());
  Must(KIVSpecClipboard::Cut({hinge}));
  EXPECT_TRUE(proxy->IsNull());
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  EXPECT_TRUE(proxyOf(pasted[1])) << "a new one";
}

TEST_F(Hinge, AFamilyOfConnectorsHasProxiesOfItsTargetsAfterEachPaste) {
  // Puts a connector of each plate into the same family, "Held", which therefore has two targets
  // and needs two proxies.
  application.Do([&] {
    for (const KIVIProduct_var& part : ChildrenOf(hinge->GetReferenceProduct())) {
      KIVIPrsConnectionAdv_var(joint)->AddConnector(part->AddConnector(box, nullptr), "Held", 1,
                                                    nullptr);
    }
  });
  // Expects a proxy at positions 1 and 2, each in the document of the product itself. One that
  // stayed in the source document would fail.
  const auto expectProxies = [](const KIVIProduct_var& product) {
    const KIVISpecAttrAccess_var connection = ConnectionsOf(product->GetReferenceProduct())[1];
    const KIVISpecAttrAccess_var family =
        connection->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, 3);
    ASSERT_EQ(family->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies), 2);
    for (const int position : {1, 2}) {
      const KIVILinkableObject_var proxy =
          family->GetObject(kPrdKeys.CONNECTORSFAMILY_ToProxies, position);
      ASSERT_TRUE(proxy);
      EXPECT_EQ(proxy->GetDocument(), KIVILinkableObject_var(product)->GetDocument());
    }
  };
  expectProxies(hinge);
  Must(KIVSpecClipboard::Copy({hinge}));
  for (const TestAssembly& target : {line, plant}) {
    SCOPED_TRACE(NameOf(target.Root()));
    Must(KIVSpecClipboard::Paste(target.Root(), "KIVSpecBreakLink", pasted));
    expectProxies(ChildrenOf(target.Root()).back());
    // The original is checked after each paste too, as a copy must not take its proxies away.
    expectProxies(hinge);
  }
  // The copy goes first, so that the last child after the cut and the paste is the hinge that was
  // cut.
  Must(KIVSpecClipboard::Delete({ChildrenOf(line.Root()).back()}));
  Must(KIVSpecClipboard::Cut({hinge}));
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  expectProxies(ChildrenOf(line.Root()).back());
}

TEST_F(Hinge, ExtensionsComeAlongIntoAnotherDocument) {
  // Gives the instance first and its reference second. Extensions can sit on either, and both have
  // to be carried along.
  const auto ends = [](const KIVIProduct_var& one) {
    return std::vector<KIVIExtendable_var>{one, one->GetReferenceProduct()};
  };
  application.Do([&] {
    Must(ends(hinge)[0]->ActivateExtension("ASMVIEW@ProductModel.feat", "Own", 1));
    Must(ends(hinge)[1]->ActivateExtension("ASMVIEW@ProductModel.feat", "Shared", 1));
  });
  Must(KIVSpecClipboard::Copy({hinge}));
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  KIVOpenClipboard();
  plant.Reopen(folder);
  EXPECT_TRUE(ends(plant.Find("Hinge.1"))[0]->IsExtensionActive("ASMVIEW", "Own"));
  EXPECT_TRUE(ends(plant.Find("Hinge.1"))[1]->IsExtensionActive("ASMVIEW", "Shared"));
  EXPECT_EQ(line.Document(), nullptr) << "nothing points at the original";
}

TEST_F(Hinge, AnApplicationKeepsItsDataOfASwitchedOffComponent) {
  // No format has this name, so the provider never fails and only notes what it is asked to record
  // and to paste.
  const auto provider = KIVNew<Failing>("in no format");
  // The same provider goes into both documents, since the cut works in the line and the paste in
  // the plant.
  for (const TestAssembly& each : {line, plant}) {
    Must(KIVIProviders_var(each.Document())->AddProvider(IID_KIVIPrdCCPProvider, provider));
  }
  // Switched off before the cut, to show that the provider is asked about such a component in both
  // directions.
  application.Do([&] { Must(KIVIPrdGhost_var(FindBelow(hinge, "Plate.1"))->Deactivate()); });
  Must(KIVSpecClipboard::Cut({hinge}));
  EXPECT_TRUE(provider->recorded.contains("Plate.1"));
  Must(KIVSpecClipboard::Paste(plant.Root(), nullptr, pasted));
  EXPECT_TRUE(provider->pasted.contains("Plate.1"));
}

TEST_F(Hinge, AnErrorWhileRecordingLeavesNoCollectOpenAndTheClipboardAsItWas) {
  Place(hinge, 10, 0, 0);
  line.Add(hinge->GetReferenceProduct(), "Pin");
  // Fills the clipboard with the pin, which the failed cut must leave in place.
  Must(KIVSpecClipboard::Copy({line.Find("Hinge.1/Pin.1")}));

  Must(KIVIProviders_var(line.Document())->AddProvider(IID_KIVIPrdCCPProvider, KIVNew<Failing>()));
  EXPECT_EQ(ErrorKeyOf(KIVSpecClipboard::Cut({hinge})), "NoRecord");
  EXPECT_FALSE(hinge->IsNull());
  // Asks all providers of the document and not just the failing one, because the others had their
  // collects opened too.
  for (const auto& provider : ListCopyDataProviders(line.Document())) {
    EXPECT_FALSE(provider->IsCollectOpen(KIVFormat::GetRegisteredFormat("KIVSpecBreakLink")));
  }

  // These hide the members of the same name and give the paste an empty target.
  const TestAssembly plant("Plant");
  Objects pasted;
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  // The pin has no offset of its own. The 10 comes from the hinge it was copied out of, so this is
  // still the first selection.
  EXPECT_EQ(plant.Dump(), "Plant\n  Pin.1 at 10 0 0\n");
}

// When a later format fails, the records of the first format already belong to the new selection.
TEST_F(Hinge, AnErrorInALaterFormatLeavesNothingToPaste) {
  Must(KIVSpecClipboard::Copy({line.Add(line.Root(), "Pin")}));
  // Fails in one format only, so that the records of another are already made when the error
  // comes.
  Must(KIVIProviders_var(line.Document())
           ->AddProvider(IID_KIVIPrdCCPProvider, KIVNew<Failing>("KIVProdCont")));
  EXPECT_EQ(ErrorKeyOf(KIVSpecClipboard::Copy({hinge})), "NoRecord");
  Objects pasted;
  // Even the format that was recorded without an error gives nothing, neither the pin nor the
  // hinge.
  EXPECT_EQ(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted), E_FAIL);
}

TEST_F(Hinge, AnErrorOnTheWayIntoADocumentOfItsOwnLeavesNoDocument) {
  const KIVIPrdReferenceDocStatus_var pin = line.Add(line.Root(), "Pin");
  Must(KIVIProviders_var(line.Document())->AddProvider(IID_KIVIPrdCCPProvider, KIVNew<Failing>()));
  // Counted before the attempt, so that a document begun and not closed again would show.
  const int documents = KIVSession::GetPtrSession()->GetDocuments().Size();
  KIVIProduct_var root;
  // Here the error reaches the caller as an exception, while Cut and Copy turn it into a result.
  EXPECT_THROW((void)pin->Externalize(root), KIVThrownError);
  EXPECT_EQ(KIVSession::GetPtrSession()->GetDocuments().Size(), documents);
}

TEST(BrokenFeature, LeavesTheListOfComponents) {
  const TemporaryFolder folder;
  // The catalog is defined only in the other process. This one does not know it and so meets a
  // broken feature when it opens the file.
  ASSERT_TRUE(InNewProcess([&] {
    Must(KIVDefineCatalog("Lost.feat", "startup LOST\n"));
    const TestAssembly plant("Plant");
    const auto lost = KIVOsmSUHandler("LOST", "", "Lost.feat").Instanciate("", plant.Container());
    const KIVISpecAttrAccess_var root(plant.Root());
    // Appended straight to the list of components, since the feature is no product that could be
    // added in the usual way.
    Must(root->AppendSpecObject(root->GetAttrKey("_Component"), lost));
    plant.Save(folder);
  }));
  const KIVISpecAttrAccess_var root(TestAssembly::Open(folder.File("Plant.KIVProduct")).Root());
  KIVISpecAttrKey* const components = root->GetAttrKey("_Component");
  const KIVISpecObject_var broken = root->GetSpecObject(components, 1);
  ASSERT_TRUE(broken && broken->GetImpl()->IsAKindOf("KIVSpecObject_Broken"));
  // The broken feature must also leave the list, as an empty entry would still count in its size.
  EXPECT_EQ(KIVSpecClipboard::Delete({broken}), S_OK);
  EXPECT_EQ(root->GetListSize(components), 0);
}

TEST(SafeSave, ARefusedPasteLeavesNothingWithOrWithoutATransaction) {
  // The name decides: a document with "Hosted" in its name answers mode 2 and its paste is
  // refused, in both formats.
  const TestAssembly hosted("Hosted"), plant("Plant");
  Must(KIVSpecClipboard::Copy({hosted.Root()}));
  const KIVListPtrKIVDocument documents = KIVSession::GetPtrSession()->GetDocuments();
  // Empty in the first round, so the pastes run without an application. The second round creates
  // it and repeats them.
  std::optional<TestApplication> application;
  for (const bool isRecorded : {false, true}) {
    if (isRecorded) application.emplace();
    for (const char* const format : {"KIVProdCont", "KIVSpecBreakLink"}) {
      SCOPED_TRACE(std::string(format) + (isRecorded ? " in a transaction" : ""));
      Objects pasted;
      EXPECT_EQ(ErrorKeyOf(KIVSpecClipboard::Paste(plant.Root(), format, pasted)),
                "ProductERR_998");
      EXPECT_EQ(plant.Dump(), "Plant\n");
      // Compares the whole list, so a duplicate made before the refusal would be found even if the
      // plant stays empty.
      EXPECT_EQ(KIVSession::GetPtrSession()->GetDocuments(), documents);
    }
  }
}

TEST_F(Hinge, ASelectedProductStandsForAllItsOccurrencesOnlyInAnUpgrade) {
  // A second instance of the same hinge, so that its first plate occurs twice in the line.
  application.Do([&] { line.Add(line.Root(), hinge); });
  const KIVIProduct_var left = FindBelow(hinge->GetReferenceProduct(), "Plate.1");
  Must(KIVPrdServicesUI::AddRootVisualizedProduct(line.Root()));
  const Objects shown{line.Find("Hinge.1/Plate.1"), line.Find("Hinge.2/Plate.1")};
  // The plate is selected twice and the joint once, yet the result has two entries. The plate
  // stands for its occurrences in Hinge.1 and Hinge.2, its repetition adds none, and neither does
  // the joint.
  Objects selection{left, joint, left}, upgraded;
  Must(KIVICCPUpgradeCSO_var(line.Container())->UpgradeSelection(selection, upgraded));
  EXPECT_EQ(ObjectsToProducts(&upgraded), shown);
  EXPECT_EQ(upgraded.Size(), 2);

  // A plain copy does not expand the selection, so one plate arrives and not two.
  Must(KIVSpecClipboard::Copy({left}));
  Must(KIVSpecClipboard::Paste(plant.Root(), nullptr, pasted));
  EXPECT_EQ(plant.Dump(), "Plant\n  Plate.1\n");
}

TEST_F(Hinge, FilesArePastedOnlyIntoAnEmptyProduct) {
  plate.Save(folder);
  // Pastes the plate as a file would be pasted, within a transaction, and gives back the key of
  // the error or "no failure".
  const auto pasteInto = [&](const TestAssembly& assembly) {
    Objects files{plate.Root()}, targets{assembly.Root()};
    return ErrorKeyOf(application.Transaction([&] {
      KIVICutAndPastable_var(assembly.Container())
          ->Paste(files, &targets, KIVFormat::GetRegisteredFormat("KIVIA_SPEC"));
    }));
  };
  // The line already holds the hinge and is refused. The plant is empty only until the next paste,
  // so it can be used once.
  EXPECT_EQ(pasteInto(line), "ProductERR_808");
  EXPECT_EQ(pasteInto(plant), "no failure");
  EXPECT_EQ(plant.Dump(), "Plant\n  Plate.1\n");
}

TEST(RemovalInSeveralEditors, CannotBeUndoneWhereUndoDoesNotSpanEditors) {
  // Set before the application and the editors are made, and it holds until the test ends.
  const ScopedEnv apart("PS_DisableMultiEditorUndo", "1");
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  pump.Add(pump.Root(), "Seal");
  line.Add(line.Root(), pump);
  // Line and pump each get an editor and a shown root, so the removal below concerns two editors.
  for (const TestAssembly* const shown : {&line, &pump}) {
    KIVIEditor_var(shown->Document())->GetEditor();
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(shown->Root()));
  }
  Must(KIVSpecClipboard::Delete({line.Find("Pump.1/Seal.1")}));
  // The document has no step to undo, and the seal stays away.
  EXPECT_EQ(pump.Document()->Undo(), S_FALSE);
  EXPECT_EQ(pump.Dump(), "Pump\n");
}

TEST_F(Hinge, ADocumentHasOneMaterialContainer) {
  const KIVIContainer_var made = KIVIMaterialStorage_var(line.Container())->GetMaterialContainer();
  ASSERT_TRUE(made);
  // Asking the material container itself must lead back to it and not make another inside it.
  EXPECT_EQ(KIVIMaterialStorage_var(made)->GetMaterialContainer(), made);
}

TEST_F(Hinge, AProductKeepsTheMaterialsThatAreGivenToIt) {
  PrdObjects materials{KIVBaseUnknown_var(RetrieveStartUp("ASMVIEW")->Instanciate(
      "Steel", KIVIMaterialStorage_var(line.Container())->GetMaterialContainer()))};
  const KIVFormat* const format = KIVFormat::GetRegisteredFormat("AsMaterialLink");
  // Without a list of targets the materials go to the product itself, and the answer has to hold
  // the same objects, not copies of them.
  EXPECT_TRUE(KIVICutAndPastable_var(hinge)->Paste(materials, nullptr, format) == materials);
}

}  // namespace
