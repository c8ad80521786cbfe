/*
 * Tests graphic properties on a feature called Door in a real document: storing by type, undo,
 * saving and drawing, and also the cameras kept in a document. The fixture makes a catalog, a
 * document and the door for each test, and fills `look` with the values that the tests write.
 * Results are read into `read`, which starts empty.
 */
#include <gtest/gtest.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIVExtIVisProperties.h"
#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVFrm3DCamera.h"
#include "platform/visualization/KIVIPersistentCamera.h"
#include "platform/visualization/KIVVisManager.h"

// Adds nothing of its own, so the tests exercise the base class. The name "Painted" below ties it
// to the startup of the catalog that SetUp defines.
class PaintedProperties final : public KIVExtIVisProperties {
  KIV_CLASS(PaintedProperties)
};
KIV_DEFINE_CLASS(PaintedProperties, KIVExtIVisProperties, KIVCodeExtension, "Painted")
KIV_TIE(KIVIVisProperties, PaintedProperties)

class PaintedView final : public KIVExtIVisu {
  KIV_CLASS(PaintedView)
};
KIV_DEFINE_CLASS(PaintedView, KIVExtIVisu, KIVDataExtension, "Painted")
KIV_TIE(KIVI3DGeoVisu, PaintedView)

namespace {

class GraphicProperties : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(SUCCEEDED(KIVDefineCatalog("Painted.feat", "startup Painted\n")));
    ASSERT_EQ(KIVDocumentServices::New("KIVShape", document, folder.File("Door.KIVShape")), S_OK);
    door = KIVOsmSUHandler("Painted", "", "Painted.feat").Instanciate("Door", Container());
    // Thickness, line type, inheritance and pick stay unset on purpose: a test asks for one that
    // is missing.
    look.SetValue(KIVVisColor, 0x00FF00);
    look.SetValue(KIVVisOpacity, 128);
    look.SetShowAttr(KIVHidden);
  }

  KIVIContainer_var Container() { return document->GetRootContainer("KIVIContainer"); }

  // Declared first, so it is made before the other members and ends after them.
  KIVApplication application{"test"};
  TemporaryFolder folder;
  KIVDocument* document = nullptr;
  KIVIVisProperties_var door;
  KIVVisPropertiesValues look, read;
};

TEST_F(GraphicProperties, AreStoredByTypeAndNotInherited) {
  // `look` has no thickness, so there is nothing to store and the call is refused.
  EXPECT_EQ(door->SetPropertiesAtt(look, KIVVisThickness, KIVVisLook), E_INVALIDARG);
  ASSERT_EQ(door->SetPropertiesAtt(look, KIVVisColor, KIVVisLook), S_OK);
  // Of the look just the colour was asked for, so its opacity of 128 was not stored. The exact
  // code is compared because SUCCEEDED() holds for KIVVisNotSet too.
  EXPECT_EQ(door->GetPropertiesAtt(read, KIVVisOpacity, KIVVisLook), KIVVisNotSet);
  EXPECT_EQ(door->GetPropertiesAtt(read, KIVVisAll, KIVVisGlobal), KIVVisNotSet);

  const KIVIVisProperties_var instance =
      KIVISpecObject_var(door)->Instanciate("Door.1", nullptr, 0);
  ASSERT_EQ(instance->SetPropertiesAtt(look, KIVVisShow, KIVVisGlobal), S_OK);
  // The door has a colour, yet its instance reports none: properties do not pass from a reference
  // to its instances.
  EXPECT_EQ(instance->GetPropertiesAtt(read, KIVVisColor, KIVVisLook), KIVVisNotSet);
  // None of the reads so far found a value, and none left anything behind.
  EXPECT_TRUE(read.IsEmpty());
  // Nor does hiding the instance write back to the door.
  EXPECT_EQ(door->GetPropertiesAtt(read, KIVVisShow, KIVVisGlobal), KIVVisNotSet);
}

TEST_F(GraphicProperties, AreUndoneSavedAndDrawn) {
  // Both groups are set in one transaction, so that a single Undo and a single Redo follow.
  ASSERT_EQ(application.Transaction([&] {
    EXPECT_EQ(door->SetPropertiesAtt(look, KIVVisAll, KIVVisLook), S_OK);
    EXPECT_EQ(door->SetPropertiesAtt(look, KIVVisAll, KIVVisGlobal), S_OK);
  }),
            S_OK);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(door->GetPropertiesAtt(read, KIVVisAll, KIVVisLook), KIVVisNotSet);
  ASSERT_EQ(document->Redo(), S_OK);

  ASSERT_EQ(KIVDocumentServices::Save(document), S_OK);
  ASSERT_EQ(KIVDocumentServices::Remove(document), S_OK);
  ASSERT_EQ(KIVDocumentServices::Open(folder.File("Door.KIVShape"), document), S_OK);
  // The old handle belongs to the document that was removed, so the door is fetched again from the
  // reopened one.
  door = Container()->ListMembersHere("KIVIVisProperties")[1];
  // The colour and opacity come from one group and "hidden" from the other, so the text shows that
  // both came through Redo, saving and loading.
  EXPECT_EQ(KIVVisManager::GetVisManager()->BuildRep(KIVModelIdentificator(door))->Print(),
            "Door color(00FF00) opacity(128) hidden\n");
}

TEST_F(GraphicProperties, ACameraReplacesTheOneOfItsName) {
  const KIVIPersistentCamera_var cameras(document);
  const KIVMathVector origin, sight(1, 0, 0), up(0, 0, 1);
  // Kept in a variable because the test compares pointers: two cameras with equal contents would
  // not show which one was found.
  const auto second = KIVNew<KIVFrm3DCamera>("Front", origin, sight, up);
  cameras->AddCamera(KIVNew<KIVFrm3DCamera>("Front", origin, sight, up));
  cameras->AddCamera(second);
  EXPECT_EQ(cameras->GetCamera("Front"), second);
  EXPECT_EQ(cameras->GetCamera("Back"), nullptr);
}

}  // namespace
