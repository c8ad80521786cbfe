/*
 * Tests editors, their windows, the layout and the undo engine, with and without an application
 * frame. BoxDocument makes a document with one box, from which a test gets the editor and opens
 * windows. EventLog turns editor events into lines, so that their order can be compared. Without a
 * frame there is no layout and no current editor, but windows can still be made and closed.
 */
#include <gmock/gmock.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmGraphAnd3DWindow.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVError.h"
#include "platform/visualization/KIVI3DGeoVisu.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

struct BoxDocument {
  explicit BoxDocument(const char* name) {
    const double size[] = {1, 1, 1};
    // The extension becomes part of the displayed name: "Crate" is shown as "Crate.KIVShape".
    EXPECT_EQ(KIVDocumentServices::New("KIVShape", document, name + KIVString(".KIVShape")), S_OK);
    const KIVIContainer_var container = document->GetRootContainer("KIVIContainer");
    EXPECT_EQ(KIVShapeServices::MakeBox(container, name, size, box), S_OK);
  }

  // Makes the editor if the document has none, so a test that expects no editor must check that
  // before it calls this.
  KIVFrmEditor* Editor() const { return KIVIEditor_var(document)->GetEditor(); }
  // With a layout the result may be dropped, since the layout holds a reference too. Without one
  // the caller must keep it, or the window is destroyed.
  KIVFrmWindow_var OpenWindow() const {
    return KIVNew<KIVFrmGraphAnd3DWindow>("Main", box, Editor());
  }

  KIVDocument* document = nullptr;
  KIVISpecObject_var box;
};

// Notes the editors' events as "EVENT document", and sets a last error each time.
class EventLog : public KIVEventSubscriber {
 public:
  void Watch(KIVBaseUnknown* publisher, std::initializer_list<const char*> events) {
    for (const char* event : events) AddCallback(this, publisher, event, &EventLog::OnEvent);
  }
  // Leaves the log empty, so each check sees only the events since the previous one.
  std::vector<KIVUnicodeString> Take() { return std::exchange(m_lines, {}); }

 private:
  void OnEvent(const char* event, void* editor, KIVNotification*, void*, int) {
    m_lines.push_back(event +
                      (" " + static_cast<KIVFrmEditor*>(editor)->GetDocument()->displayName()));
    (void)KIVError::KIVSetLastError(nullptr);
  }
  std::vector<KIVUnicodeString> m_lines;
};

TEST(KIVApplicationFrame, IsAbsentInBatchWhereEveryCallIsHarmless) {
  const BoxDocument crate("Crate");
  EXPECT_EQ(KIVAfrGetEditorFromDocument(crate.document), nullptr);
  EXPECT_EQ(KIVDocGetEditorCount(crate.document), 0);

  const KIVFrmWindow_var window = crate.OpenWindow();
  EXPECT_EQ(KIVAfrGetEditorFromDocument(crate.document), crate.Editor());
  EXPECT_EQ(KIVDocGetEditorCount(crate.document), 1);
  // Neither call has a frame to act on. They must return normally and leave no current editor
  // behind.
  crate.Editor()->Activate();
  crate.Editor()->SetUIActiveObject(KIVPathElement(crate.box));
  EXPECT_EQ(KIVApplicationFrame::GetFrame(), nullptr);
  EXPECT_EQ(KIVApplicationFrame::GetMainWindow(), nullptr);
  EXPECT_EQ(KIVFrmLayout::GetCurrentLayout(), nullptr);
  EXPECT_EQ(KIVFrmEditor::GetCurrentEditor(), nullptr);
  // With no current editor there is no document to act on, so the answer is S_FALSE and not a
  // failure.
  EXPECT_EQ(KIVDiaNoEngine::GetNoEngine()->Undo(), S_FALSE);

  // The window and its editor outlive the document. The editor then gives null for it, its engine
  // has nothing to redo and the viewer is empty, and closing the window must still work.
  ASSERT_EQ(KIVDocumentServices::Remove(crate.document), S_OK);
  EXPECT_EQ(window->GetEditor()->GetDocument(), nullptr);
  EXPECT_EQ(window->GetEditor()->GetNoEngine()->Redo(), S_FALSE);
  EXPECT_EQ(KIV3DViewer_var(window->GetGraphicViewer())->Print(), "");
  window->DeleteWindow();
}

TEST(KIVFrmWindow, ShowsItsModelUntilItIsDeleted) {
  const BoxDocument crate("Crate");
  const KIVApplicationFrame frame;
  const KIVFrmWindow_var window = crate.OpenWindow();
  EXPECT_EQ(window->GetBaseName(), "Crate.KIVShape");
  // Open made the box the active object, because the editor had none before.
  EXPECT_EQ(crate.Editor()->GetUIActiveObject().GetLeafElement(), crate.box.GetComponent());
  EXPECT_THAT(window->GetGraphViewer()->Print().ConvertToChar(), StartsWith("- Crate"));
  EXPECT_THAT(KIV3DViewer_var(window->GetGraphicViewer())->Print().ConvertToChar(),
              StartsWith("Crate\n  Face.1 triangles(2)\n"));

  // Depth 0 folds the tree, which turns the root's mark from "-" into "+". The copy must start
  // with the same setting.
  window->GetGraphViewer()->GetController()->SetDepth(0);
  // The caller owns the window that DuplicateWindow returns, so the reference is adopted and not
  // counted again.
  const auto copy = KIVFrmWindow_var::Adopt(window->DuplicateWindow());
  EXPECT_THAT(copy->GetGraphViewer()->Print().ConvertToChar(), StartsWith("+ Crate"));
  crate.Editor()->SetDocumentName("Chest");
  EXPECT_EQ(copy->GetBaseName(), "Chest");

  window->DeleteWindow();
  EXPECT_THAT(KIVFrmLayout::GetCurrentLayout()->GetWindowList(), ElementsAre(copy.Get()));
  // The box keeps its representation while the copy still shows it, and loses it when the last
  // window closes. That also closes the editor, so the count drops to 0.
  EXPECT_NE(KIVI3DGeoVisu_var(crate.box)->GiveRep(), nullptr);
  copy->DeleteWindow();
  EXPECT_EQ(KIVI3DGeoVisu_var(crate.box)->GiveRep(), nullptr);
  EXPECT_EQ(KIVDocGetEditorCount(crate.document), 0);
  // The copy still holds the closed editor, which keeps its document because only the window was
  // closed.
  EXPECT_EQ(copy->GetEditor()->GetDocument(), crate.document);
}

TEST(KIVFrmEditor, TellsOfActivationEditingAndClosing) {
  const BoxDocument a("A"), b("B");
  EventLog log;
  {
    // Ends with this block, before the log does, so the log also receives the events of the
    // frame's own closing.
    const KIVApplicationFrame frame;
    log.Watch(KIVFrmLayout::GetCurrentLayout(),
              {KIVFrmEditor::EDITOR_ACTIVATED, KIVFrmEditor::EDITOR_DEACTIVATED,
               KIVFrmEditor::UIACTIVEOBJECT_CHANGED, KIVFrmEditor::EDITOR_CLOSE_ENDED});
    // This event is published on the editor itself, whereas the ones above come from the layout.
    log.Watch(a.Editor(), {KIVFrmEditor::UIACTIVEOBJECT_CHANGECOMPLETED});
    // The plain pointer stays valid through the layout's reference, which also keeps the unnamed
    // window of B open.
    const KIVFrmWindow* const first = a.OpenWindow();
    b.OpenWindow();
    // Opening B deactivates A first. Open fills the path of the active object directly, so no
    // UIACTIVEOBJECT_CHANGED appears here.
    EXPECT_THAT(log.Take(),
                ElementsAre("EDITOR_ACTIVATED A.KIVShape", "EDITOR_DEACTIVATED A.KIVShape",
                            "EDITOR_ACTIVATED B.KIVShape"));
    // The log replaces the last error at each event. Finding the refusal again below shows that
    // Activate and SetUIActiveObject put it back after publishing.
    const auto refusal = KIVNew<KIVInputError>("name taken", nullptr);
    (void)KIVError::KIVSetLastError(refusal);
    a.Editor()->Activate();
    EXPECT_EQ(KIVFrmLayout::GetCurrentLayout()->GetCurrentWindow(), first);
    log.Take();

    // Setting the object that is already active still publishes both events.
    a.Editor()->SetUIActiveObject(a.Editor()->GetUIActiveObject());
    EXPECT_EQ(KIVError::KIVGetLastError(E_FAIL), refusal);
    // B comes to the front before the end of the closing is reported, which gives the last three
    // lines.
    a.Editor()->Close();
    EXPECT_THAT(
        log.Take(),
        ElementsAre("UIACTIVEOBJECT_CHANGED A.KIVShape",
                    "UIACTIVEOBJECT_CHANGECOMPLETED A.KIVShape", "EDITOR_DEACTIVATED A.KIVShape",
                    "EDITOR_ACTIVATED B.KIVShape", "EDITOR_CLOSE_ENDED A.KIVShape"));
  }
  // B was the last editor, so its deactivation is followed by no activation.
  EXPECT_THAT(log.Take(),
              ElementsAre("EDITOR_DEACTIVATED B.KIVShape", "EDITOR_CLOSE_ENDED B.KIVShape"));
  EXPECT_EQ(KIVFrmEditor::GetCurrentEditor(), nullptr);
}

TEST(KIVDiaNoEngine, ActsOnTheDocumentOfItsEditorOrOfTheCurrentOne) {
  KIVApplication application("test");
  const KIVApplicationFrame frame;
  const BoxDocument a("A"), b("B");
  // After the loop each document has one change to undo, and B, opened last, is the current one.
  for (const BoxDocument* each : {&a, &b}) {
    each->OpenWindow();
    ASSERT_EQ(application.Transaction([&] { EXPECT_EQ(each->box->SetName("New"), S_OK); }), S_OK);
  }
  KIVDiaNoEngine* const session = KIVDiaNoEngine::GetNoEngine();
  EXPECT_EQ(session->Undo(), S_OK);
  // The session's engine undid the change in B alone: "New" from A and "B" from B join to "NewB".
  EXPECT_EQ(a.box->GetName() + b.box->GetName(), "NewB");

  // Emptying B's history leaves nothing to redo there, while A can still undo its own change.
  EXPECT_TRUE(b.Editor()->GetNoEngine()->Empty());
  EXPECT_EQ(session->Redo(), S_FALSE);
  EXPECT_EQ(a.Editor()->GetNoEngine()->Undo(), S_OK);
  // The change undone in A is the history still left. The first call drops it, the second finds
  // nothing, and A can no longer redo.
  EXPECT_TRUE(session->Empty());
  EXPECT_FALSE(session->Empty());
  EXPECT_EQ(a.Editor()->GetNoEngine()->Redo(), S_FALSE);
}

TEST(KIVIFileMenuMethods, MakesAndRefusesDocumentsAsTheServicesDo) {
  const KIVIFileMenuMethods_var menu(KIVSession::GetPtrSession());
  KIVDocument* document = nullptr;
  ASSERT_EQ(menu->New("KIVShape", document, 0), S_OK);
  EXPECT_STREQ(document->IsA(), "KIVShape");
  // `document` still points to the document made above, so this also checks that a failed Open
  // resets it.
  EXPECT_TRUE(FAILED(menu->Open("/nowhere/Lost.KIVShape", document, 0, nullptr)));
  EXPECT_EQ(document, nullptr);
}

}  // namespace
