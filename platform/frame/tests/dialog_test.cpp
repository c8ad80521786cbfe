/*
 * Tests how dialogs are answered by scripts, recorded as text and destroyed. RepairDialog shows
 * itself in its constructor, so a button can be pressed before `new` returns. Its handler asks for
 * destruction and writes the selection to an Outcome, from which the tests read whether the dialog
 * has ended.
 */
#include <gmock/gmock.h>

#include "platform/command/KIVApplication.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialogScript.h"
#include "platform/frame/KIVFrmDialog.h"
#include "platform/frame/KIVFrmNotify.h"

namespace {

using testing::ElementsAre;

// Lives outside the dialog, because the tests read it after the dialog is gone.
struct Outcome {
  KIVRawCollint repaired;
  bool ended = false;
};

// A dialog that shows itself when it is made, and calls RequestDelayedDestruction when a button is
// pressed.
class RepairDialog final : public KIVFrmDialog {
 public:
  explicit RepairDialog(Outcome& outcome)
      : KIVFrmDialog(KIVApplicationFrame::GetMainWindow(), "Repair"), m_outcome(outcome) {
    auto* const list = new KIVDlgMultiList(new KIVDlgFrame(this, "Frame"), "Rows");
    list->SetColumnTitles({"Name", "Source"});
    for (const char* name : {"Axis", "Plane", "Point"}) list->SetColumnItem(0, name);
    // Only the first of the three rows gets a source, hence the blanks after Plane and Point in
    // the recorded text.
    list->SetColumnItem(1, "Pump");
    list->SelectAll();
    WatchNotification(this, GetOkNotification(), &RepairDialog::OnButton);
    WatchNotification(this, GetCancelNotification(), &RepairDialog::OnButton);
    // Must come last: showing can press a button at once, and the handler needs the rows, the
    // selection and the callbacks.
    SetVisibility(KIVDlgShow);
  }
  ~RepairDialog() override { m_outcome.ended = true; }

 private:
  void OnButton(KIVCommand*, KIVNotification* button, void*) {
    RequestDelayedDestruction();
    // At the end of this transaction the dialog must not be released: its method is still running.
    EXPECT_EQ(KIVApplication::MainApplication()->Transaction([] {}), S_OK);
    if (button == GetOkNotification()) FindList("Rows")->GetSelection(m_outcome.repaired);
  }

  Outcome& m_outcome;
};

TEST(KIVDialog, GetsOkWithoutAScriptAndEndsWithTheTransaction) {
  KIVApplication application("test");
  Outcome outcome;
  new RepairDialog(outcome);
  EXPECT_THAT(outcome.repaired, ElementsAre(0, 1, 2));
  EXPECT_THAT(KIVDialogScript::GetShown(),
              ElementsAre("Repair: [Name | Source; Axis | Pump; Plane | ; Point | ] -> OK"));
  EXPECT_FALSE(outcome.ended);
  application.EndTransaction();
  EXPECT_TRUE(outcome.ended);
}

TEST(KIVDialog, ScriptsAnswerInTurn) {
  KIVApplication application("test");
  const KIVApplicationFrame frame;
  KIVDialogScript::Answer("Repair", [](KIVDialog& dialog) {
    // The list has rows 0 to 2, so 7 is dropped, and the selection comes back in ascending order
    // as 0, 2.
    static_cast<KIVFrmDialog&>(dialog).FindList("Rows")->SetSelection({2, 7, 0});
    dialog.Press(dialog.GetOkNotification());
  });
  // Presses nothing, which leaves the second dialog open beyond the end of the transaction.
  KIVDialogScript::Answer("Repair", [](KIVDialog&) {});
  Outcome first, second;
  new RepairDialog(first);
  EXPECT_THAT(first.repaired, ElementsAre(0, 2));
  EXPECT_EQ(KIVDialogScript::FindOpen("Repair"), nullptr);

  new RepairDialog(second);
  // The list counts from 1, so this is the entry of the second dialog.
  EXPECT_THAT(KIVDialogScript::GetShown()[2].ConvertToChar(), testing::EndsWith("-> left open"));
  application.EndTransaction();
  EXPECT_FALSE(second.ended);
  KIVDialog* const open = KIVDialogScript::FindOpen("Repair");
  ASSERT_NE(open, nullptr);
  // Cancel runs the same handler, which then asks for destruction but leaves `repaired` empty.
  open->Press(open->GetCancelNotification());
  application.EndTransaction();
  EXPECT_TRUE(second.ended);
  EXPECT_TRUE(second.repaired.IsEmpty());
}

TEST(KIVFrmNotify, TellsItsKindAndNeverWaits) {
  // The script serves the first box only, and the other two get OK. DisplayBlocked returns 1 and
  // leaves the box hidden either way.
  KIVDialogScript::Answer("Box", [](KIVDialog&) {});
  for (const unsigned style : {0x4100200, 0x8140200, 0x2100200}) {
    KIVFrmNotify box(nullptr, "Box", style);
    EXPECT_EQ(box.DisplayBlocked("Too hot", "Pump"), 1);
    EXPECT_EQ(box.GetVisibility(), KIVDialog::KIVDlgHide);
  }
  EXPECT_THAT(KIVDialogScript::GetShown(),
              ElementsAre("Pump: [information] Too hot -> left open",
                          "Pump: [warning] Too hot -> OK", "Pump: [error] Too hot -> OK"));
}

}  // namespace
