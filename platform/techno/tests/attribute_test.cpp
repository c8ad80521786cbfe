/*
 * Tests a feature attribute that stores a path as text and resolves it to an object. The fixture
 * makes a feature called Left from a small catalog, and a tree of nodes in the session's World.
 * PointerStep leads from the feature into that tree, where the steps of Node go on, while
 * StampStep takes a leading time stamp off the text. The tests follow a path through undo, saving
 * and reopening, and from different starting points.
 */
#include <gmock/gmock.h>

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVSessionState.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/tests/Node.h"
#include "platform/testing/ScratchDocument.h"

KIV_INTERFACE(KIVITechnoLinkableTimeStamp, "", KIVITechnoLinkable)
class KIVITechnoLinkableTimeStamp : public virtual KIVITechnoLinkable {};

namespace {

// Reached through KIVSessionState, so that the steps and the fixture work on the same tree and
// stamp without handing them to each other.
struct World {
  const Node_var root = KIVNew<Node>(u"Root");
  KIVUnicodeString stamp;
};

}  // namespace

/// Leads from a feature to the test's nodes: the child of a feature is the node that has the
/// feature's name.
class PointerStep final : public TestStep<KIVITechnoLinkableChild> {
  KIV_CLASS(PointerStep)

 public:
  PointerStep() : TestStep(u"Child") {}
  // Ignores the name in the path. "Child:Home!" leads from the feature Left to the node Left,
  // although no node is called Home.
  HRESULT GetNamedObject(const KIVWChar*, GUID iid, IUnknown** object) override {
    const KIVUnicodeString name = KIVISpecObject_var(this)->GetName();
    return Search(KIVSessionState<World>().root->children, name.ConvertToWChar(), iid, object);
  }
};

KIV_DEFINE_CLASS(PointerStep, KIVTechnoRootExt, KIVCodeExtension, "Pointer")
KIV_TIE(KIVITechnoLinkableChild, PointerStep)

class StampStep final : public TestStep<KIVITechnoLinkableTimeStamp> {
  KIV_CLASS(StampStep)

 public:
  StampStep() : TestStep(u"TimeStamp") {}
  HRESULT GetNamedObject(const KIVWChar*, GUID, IUnknown**) override { return E_FAIL; }
  HRESULT GetObject(const KIVWChar* text, GUID iid, IUnknown** object) override {
    // SplitName moves `text` past the first "!", so this must come before the base class reads it.
    // "TimeStamp:-1!Child:Home!Note:Axis!" leaves "TimeStamp:-1" as the stamp and
    // "Child:Home!Note:Axis!" to resolve.
    KIVSessionState<World>().stamp = KIVWideText(SplitName(text, &text)).get();
    return KIVTechnoRootExt::GetObject(text, iid, object);
  }
};

KIV_DEFINE_CLASS(StampStep, KIVTechnoRootExt, KIVCodeExtension, "Pointer")
KIV_TIE(KIVITechnoLinkableTimeStamp, StampStep)

namespace {

struct TechnoAttribute : testing::Test {
  TechnoAttribute() {
    EXPECT_TRUE(SUCCEEDED(KIVDefineCatalog("Pointers.feat",
                                           "startup Pointer\n"
                                           "  Path techno\n"
                                           "  Text text\n")));
    pointer = document.Make("Pointer", "Pointers.feat", "Left");
    path = KIVISpecAttrAccess_var(pointer)->GetAttrKey("Path");
  }

  KIVBaseUnknown_var Resolve(const KIVISpecAttrTechno_var& feature,
                             KIVITechnoLinkable* origin = nullptr) const {
    KIVBaseUnknown_var object;
    const HRESULT result = feature->Resolve(path, &object.Out(), origin);
    // Checks on every use that an object comes out exactly when the call succeeds.
    EXPECT_EQ(SUCCEEDED(result), object != nullptr);
    return object;
  }

  // Declared first, so that it exists before the document and is destroyed after it.
  KIVApplication application{"test"};
  ScratchDocument document;
  KIVISpecAttrTechno_var pointer;
  KIVISpecAttrKey* path = nullptr;
  Node* const root = KIVSessionState<World>().root;
  Node* const leftAxis = root->AddChild(u"Left")->AddNote(u"Axis");
  Node* const rightAxis = root->AddChild(u"Right")->AddNote(u"Axis");
};

TEST_F(TechnoAttribute, IsSavedAndUndoneLikeAnyValue) {
  KIVUnicodeString text = "unchanged";
  EXPECT_EQ(pointer->GetPath(path, text), E_FAIL);
  EXPECT_EQ(text, "unchanged");
  EXPECT_EQ(Resolve(pointer), nullptr);
  EXPECT_EQ(pointer->SetPath(KIVISpecAttrAccess_var(pointer)->GetAttrKey("Text"), "A:b!"), E_FAIL);

  ASSERT_EQ(application.Transaction(
                [&] { EXPECT_EQ(pointer->SetPath(path, "Child:Home!Note:Axis!"), S_OK); }),
            S_OK);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_FALSE(pointer->HasPath(path));
  ASSERT_EQ(document->Redo(), S_OK);

  document.Reopen();
  // Reopening turned the old handle into a null object, so the feature has to be found again by
  // its name.
  EXPECT_EQ(Resolve(pointer), nullptr);
  pointer = document.Find("Left");
  EXPECT_EQ(pointer->GetPath(path, text), S_OK);
  EXPECT_EQ(text, "Child:Home!Note:Axis!");
  EXPECT_EQ(Resolve(pointer), leftAxis);
}

TEST_F(TechnoAttribute, StartsAtTheFeatureAskedOrAtTheOrigin) {
  ASSERT_EQ(pointer->SetPath(path, "Child:Right!Note:Axis!"), S_OK);
  // The instance has the path of Left but a name of its own, so the same text ends at the Axis of
  // Right.
  const KIVISpecObject_var instance = KIVISpecObject_var(pointer)->Instanciate("Right", nullptr);
  EXPECT_EQ(Resolve(pointer), leftAxis);
  EXPECT_EQ(Resolve(instance), rightAxis);
  // From an origin the path starts at the root node, whose Child step does heed the name "Right".
  EXPECT_EQ(Resolve(pointer, root->Step(IID_KIVITechnoLinkableVirtualCtor)), rightAxis);

  KIVTechnoSteps steps;
  KIVBaseUnknown_var object;
  EXPECT_EQ(pointer->Resolve(path, &object.Out(), steps, nullptr), S_OK);
  // The step at the feature, where the path starts, is not listed. The list counts from 1.
  ASSERT_EQ(steps.Size(), 1);
  EXPECT_TRUE(steps[1]->IsEqual(root->children[0]));
}

TEST_F(TechnoAttribute, ALeadingTimeStampStepGetsTheWholeText) {
  ASSERT_EQ(pointer->SetPath(path, "TimeStamp:-1!Child:Home!Note:Axis!"), S_OK);
  EXPECT_EQ(Resolve(pointer), leftAxis);
  EXPECT_EQ(KIVSessionState<World>().stamp, "TimeStamp:-1");
  // The TimeStamp step belongs to Pointer and not to Node, so this text cannot start at a node.
  EXPECT_EQ(Resolve(pointer, root->Step()), nullptr);
}

}  // namespace
