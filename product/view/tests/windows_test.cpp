// Windows on a product, and the roots that they keep on view.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "product/documents/KIVPrdVirtualController.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/loading/KIVPrdProgressBarOnBatchMode.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/TestAssembly.h"
#include "product/view/KIVAsmGraphAnd3DWindow.h"
#include "product/view/PrdViews.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Every controller in a test, duplicates included, writes to the same list, so the list shows the
// order of releases across several windows. It is held by reference and has to outlive them all.
struct Controller final : KIVPrdVirtualController {
  Controller(KIVAsmGraphAnd3DWindow* window, std::string name, std::vector<std::string>& released)
      : KIVPrdVirtualController(window), name(name), released(released) {}

  // The added mark tells a duplicate from its source: "a" gives "a'".
  KIVPrdVirtualController* DuplicateFor(KIVAsmGraphAnd3DWindow* window) override {
    return new Controller(window, name + "'", released);
  }
  void BeforeRelease() override { released.push_back(name); }

  const std::string name;
  std::vector<std::string>& released;
};

class Windows : public testing::Test {
 protected:
  KIVAsmGraphAnd3DWindow_var Open(decltype(CreateLWX) create) {
    return KIVAsmGraphAnd3DWindow_var::Adopt(create(editor, "Line.KIVProduct", root, nullptr));
  }

  // The count starts at -1, so a call that reports success without writing a count can't pass for
  // zero showings.
  int Showings() const {
    int count = -1;
    Must(KIVPrdServicesUI::GetRootVisualizedProductRefCount(root, count));
    return count;
  }

  // The text is copied into a string of its own, so a scene taken before a change can still be
  // compared after it.
  static std::string SceneOf(KIVFrmWindow* window) {
    return KIV3DViewer_var(window->GetGraphicViewer())->Print().ConvertToChar();
  }

  // Order matters here: root and editor are initialized from line, and members are destroyed in
  // reverse, so the application goes last.
  TestApplication application;
  KIVApplicationFrame frame;
  TestAssembly line{"Line"};
  const KIVIProduct_var root = line.Root();
  KIVFrmEditor* const editor = KIVIEditor_var(line.Document())->GetEditor();
};

TEST_F(Windows, KeepTheRootOnViewUntilTheLastOneCloses) {
  const auto first = Open(CreateLWX);
  EXPECT_EQ(first->GetBaseName(), "Line");
  const auto second = KIVFrmWindow_var::Adopt(first->DuplicateWindow());
  EXPECT_EQ(second->GetBaseName(), "Line");
  EXPECT_EQ(Showings(), 2);

  // A window of the other kind must give back whatever it adds to the count. Closing first twice
  // must count once: 2 showings become 1, not 0.
  Open(CreateWJM)->DeleteWindow();
  first->DeleteWindow();
  first->DeleteWindow();
  EXPECT_EQ(Showings(), 1);
  // The root gains a component after first has closed, which shows that second still follows it.
  Place(line.Add(root, "Pump"), 3, 0, 0);
  EXPECT_THAT(SceneOf(second), HasSubstr("at(3,0,0)"));

  second->DeleteWindow();
  EXPECT_EQ(Showings(), 0);
}

TEST_F(Windows, OnAComponentFollowsItAndTakesNothingFromThatOnTheWhole) {
  const KIVIProduct_var pump = line.Add(root, "Pump");
  const auto whole = Open(CreateLWX);
  const auto part = KIVAsmGraphAnd3DWindow_var::Adopt(CreateLWX(editor, "Pump", pump, nullptr));
  Place(line.Add(pump, "Bolt"), 4, 0, 0);
  EXPECT_THAT(SceneOf(part), HasSubstr("at(4,0,0)"));
  // The scene has to empty without a call to Update, whereas after Activate the test updates the
  // viewer before it reads.
  Must(KIVIPrdGhost_var(pump)->Deactivate());
  EXPECT_EQ(SceneOf(part), "");
  Must(KIVIPrdGhost_var(pump)->Activate());
  KIV3DViewer_var(part->GetGraphicViewer())->Update();
  EXPECT_THAT(SceneOf(part), HasSubstr("at(4,0,0)"));
  // Showings counts the root, not the pump, so the 1 that remains belongs to whole.
  part->DeleteWindow();
  EXPECT_EQ(Showings(), 1);
  Place(line.Add(pump, "Nut"), 5, 0, 0);
  EXPECT_THAT(SceneOf(whole), HasSubstr("at(5,0,0)"));
}

TEST_F(Windows, AreNotNeededToExportTheScene) {
  const TemporaryFolder folder;
  TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  // Each call saves over the same file and reads it back, so the text is that of the latest
  // export.
  const auto exported = [&] {
    Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("line.wrl"), "wrl"));
    return folder.Read("line.wrl");
  };
  Place(line.Add(root, bolt), 3, 0, 0);
  EXPECT_THAT(exported(), HasSubstr("translation 3 0 0"));

  const auto window = Open(CreateLWX);
  EXPECT_THAT(exported(), HasSubstr("translation 3 0 0"));
  // This bolt is placed while a window is open and exported after it closes, so its position must
  // outlast the window.
  Place(line.Add(root, bolt), 4, 0, 0);
  EXPECT_THAT(SceneOf(window), HasSubstr("at(4,0,0)"));
  window->DeleteWindow();
  EXPECT_THAT(exported(), HasSubstr("translation 4 0 0"));
}

TEST_F(Windows, HoldEachControllerOnceAndGiveDuplicatesToACopy) {
  std::vector<std::string> released;
  const auto window = Open(CreateLWX);
  const auto a = KIVNew<Controller>(window, "a", released);
  const auto b = KIVNew<Controller>(window, "b", released);
  // Adding a twice must leave one entry, or its name would be released twice.
  for (const auto& controller : {a, b, a}) window->AddController(controller);
  const auto copy = KIVFrmWindow_var::Adopt(window->DuplicateWindow());

  // The copy was made before this removal, so it keeps b'. Removing b records no release; closing
  // window then records a, and closing copy records b' before a', the reverse of the order of
  // adding.
  window->RemoveController(b);
  window->DeleteWindow();
  copy->DeleteWindow();
  EXPECT_THAT(released, ElementsAre("a", "b'", "a'"));
  EXPECT_EQ(window->ListControllers(), nullptr);
  // One reference is left, the test's own, so neither window still holds a.
  EXPECT_EQ(a->GetReferenceCount(), 1u);
}

TEST_F(Windows, AreDrawnWithoutTakingTheReasonOfARefusalFromTheCaller) {
  KIVIAProduct_var refused;
  // The root is refused as a component of itself. The window must open between this call and the
  // reading of the error key, since the point is that drawing leaves the error in place.
  const HRESULT result =
      KIVIAProducts_var(root)->AddComponent(KIVIAProduct_var(root), refused.Out());
  EXPECT_FALSE(Open(CreateLWX)->GetGraphViewer()->Print().IsEmpty());
  EXPECT_NE(ErrorKeyOf(result), "no error");
}

TEST_F(Windows, ShowAShapeWhoseDocumentComesWhileTheyOpen) {
  const TemporaryFolder folder;
  const KIVUnicodeString file = folder.File("Hull.KIVShape");
  KIVDocument* const shape = NewShapeDocument(file);
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  const TestAssembly pump("Pump");
  pump.Root()->AddShapeRepresentation("KIVShape", file, "Hull");
  // The pump, whose shape is in the unloaded file, is added ahead of the bolt that brings the
  // document back.
  line.Add(root, pump);
  line.Add(root, bolt);
  Must(KIVDocumentServices::Unload({shape}));
  // The window asks whether this part is up to date, and so opens the document again.
  bolt.Root()->AddShapeRepresentation("KIVShape", file, "Other");
  // Without this check the test could pass with the document loaded all along.
  ASSERT_FALSE(KIVDocumentServices::GetDocumentInSession(file));
  const auto window = Open(CreateLWX);
  ASSERT_TRUE(KIVDocumentServices::GetDocumentInSession(file));
  EXPECT_THAT(SceneOf(window), HasSubstr("KIVShape"));
}

TEST_F(Windows, ShowWhatABatchAdditionAnnouncesAtItsEnd) {
  const auto window = Open(CreateLWX);
  const std::string before = SceneOf(window);
  const KIVIProduct_var pump = root->AddProduct("Pump", nullptr);
  // The list names the parent first, then the product added under it. Until Finish the open window
  // must show its old scene.
  const auto bar = KIVNew<KIVPrdProgressBarOnBatchMode>(KIVListValKIVBaseUnknown_var{root, pump});
  EXPECT_EQ(SceneOf(window), before);
  Must(bar->Finish());
  EXPECT_THAT(SceneOf(window), HasSubstr("Pump.1"));
}

}  // namespace
