/*
 * Checks what callers get at the edges of the exchange code: data management that comes and goes
 * with a recording manager, instances of geometry under a transformation, the search for a
 * document's file, and paths with breakdown nodes. Each test builds its own objects, and the
 * scratch documents, folders and managers are locals that end with their scope.
 */
#include <gmock/gmock.h>

#include "platform/exchange/KIVDataManagement.h"
#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/exchange/KIVLegacyReader.h"
#include "platform/exchange/KIVWBSServices.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVObject.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScratchDocument.h"
#include "platform/visualization/KIVPathElement.h"

// Needs no members: FilterPathElementForWBS asks just whether an element answers the interface,
// and the tie below provides that.
class TestBreakdownNode final : public KIVIBasicPCO {
  KIV_CLASS(TestBreakdownNode)
};

KIV_DEFINE_CLASS(TestBreakdownNode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIBasicPCO, TestBreakdownNode)

namespace {

using testing::ElementsAre;

TEST(DataManagement, IsAbsentUntilATestBringsOneThatRecords) {
  const ScratchDocument document;
  const KIVISpecObject_var feature = document.Make("Literal", "Literals.feat", "Size");
  EXPECT_EQ(KIVIPDMLog1_var(document.Get()), nullptr);
  EXPECT_EQ(KIVIPDMLoggable_var(feature), nullptr);
  EXPECT_EQ(KIVInstantiate<KIVIPDMServices>("PDMServices"), nullptr);
  {
    // The interfaces answer while this object lives. The end of the block takes them away again,
    // which the last check of the test relies on.
    RecordingDataManager manager;
    EXPECT_TRUE(KIVIPDMLoggable_var(feature)->IsLoggable());
    KIVIPDMLog1_var(document.Get())->LogCreation(feature, 1);
    EXPECT_THAT(manager.TakeLines(), ElementsAre("creation Size"));

    // A manager alone is not enough here: the document answers this interface once
    // `persistencyModes` has an entry for it.
    EXPECT_EQ(KIVIPDMPersistency_var(document.Get()), nullptr);
    manager.persistencyModes[document.Get()] = 4;
    int mode = 0;
    EXPECT_EQ(KIVIPDMPersistency_var(document.Get())->GetPersistencyMode(mode), S_OK);
    EXPECT_EQ(mode, 4);
  }
  EXPECT_EQ(KIVIPDMLog1_var(document.Get()), nullptr);
}

TEST(GetInstance, ShowsGeometryAndNothingElseUnderATransformation) {
  const auto face = KIVNew<KIVObject>("TestFace", "KIVGeometry");
  const KIVMathTransformation shift(KIVMath3x3Matrix(), KIVMathVector(0, 0, 5));
  // Neither the axis nor null yields an instance, so callers have to test the result.
  EXPECT_EQ(GetInstance(KIVNew<KIVObject>("KIVGeoAxis"), shift), nullptr);
  EXPECT_EQ(GetInstance(nullptr, shift), nullptr);

  const KIVIAccessReferenceObject_var instance = GetInstance(face, shift);
  KIVBaseUnknown_var behind;
  EXPECT_EQ(instance->GetReferenceObject(behind), S_OK);
  EXPECT_EQ(behind, face);
  KIVMathVector translation;
  instance->GetTransformation().GetVector(translation);
  EXPECT_EQ(translation.GetZ(), 5);
}

TEST(FindDocumentPath, FindsFilesOnly) {
  const TemporaryFolder folder;
  // Old.model is a folder in spite of its ending, and Wing.model is a file inside it.
  const KIVUnicodeString model = folder.Write("Old.model/Wing.model", "");
  KIVUnicodeString path = "unchanged";
  // Both searches start in the outer folder. The first shows that subfolders are not searched, the
  // second that a folder of the right name does not count. After a failure `path` keeps its old
  // value.
  EXPECT_EQ(FindDocumentPath(folder.Path().string(), "Wing.model", path), 0);
  EXPECT_EQ(FindDocumentPath(folder.Path().string(), "Old.model", path), 0);
  EXPECT_EQ(path, "unchanged");
  EXPECT_EQ(FindDocumentPath((folder.Path() / "Old.model").string(), "Wing.model", path), 1);
  EXPECT_EQ(path, model);
}

TEST(KIVWBSServices, FiltersTheNodesOfABreakdownOutOfAPath) {
  const auto top = KIVNew<KIVObject>("Top"), leaf = KIVNew<KIVObject>("Leaf");
  KIVPathElement path(top);
  path.AddChildElement(KIVNew<TestBreakdownNode>());
  path.AddChildElement(leaf);
  // Input and output are the same object, so this fails if the result is written while the input
  // is still being read.
  ASSERT_EQ(KIVWBSServices::FilterPathElementForWBS(path, path), S_OK);
  EXPECT_THAT(std::vector(path.begin(), path.end()), ElementsAre(top, leaf));
}

}  // namespace
