/*
 * Shows dialogs without a user. SetVisibility calls OnShow, which takes the script stored for the
 * dialog's name and runs it, or presses OK when there is none; Press then hides the dialog and
 * notifies its listeners. The scripts, the open dialogs and the lines shown are kept in one
 * Dialogs object for the session, which KIVDialogScript fills and reads.
 */
#include "platform/frame/KIVDialog.h"

#include <algorithm>

#include "platform/frame/KIVDialogScript.h"
#include "platform/frame/KIVFrameState.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVDialog, KIVCommand, KIVImplementation)

namespace {

using Script = std::function<void(KIVDialog&)>;

struct Dialogs {
  Script TakeScript(const KIVString& name) {
    const auto found = std::find_if(scripts.begin(), scripts.end(),
                                    [&](const auto& entry) { return entry.first == name; });
    if (found == scripts.end()) return nullptr;
    Script script = std::move(found->second);
    // The entry is removed before the script runs, so a script that shows another dialog of the
    // same name gets the next script and not itself again.
    scripts.erase(found);
    return script;
  }

  std::vector<std::pair<KIVString, Script>> scripts;
  std::vector<KIVDialog*> open;
  KIVListValKIVUnicodeString shown;
};

void Forget(KIVDialog* dialog) {
  if (Dialogs* const dialogs = KIVExistingSessionState<Dialogs>())
    std::erase(dialogs->open, dialog);
}

}  // namespace

KIVDialog::KIVDialog(KIVDialog* parent, const KIVString& name, unsigned style)
    : KIVCommand(parent, name.c_str()), m_style(style) {}

KIVDialog::~KIVDialog() { Forget(this); }

int KIVDialog::GetResourceValueFromKey(const char* key, KIVUnicodeString& text) {
  const KIVUnicodeString found = KIVMsgCatalog::BuildMessage(IsA(), key);
  if (found.IsEmpty()) return 0;
  text = found;
  return 1;
}

KIVUnicodeString KIVDialog::GetTitle() {
  if (!m_title.IsEmpty()) return m_title;
  KIVUnicodeString title = GetName();
  // The name stays in place as the title when the catalog has no message, since the call then
  // leaves its argument alone.
  GetResourceValueFromKey("Title", title);
  return title;
}

void KIVDialog::SetVisibility(int visibility) {
  // The new value is stored before OnShow runs, because a script or the default OK hides the
  // dialog again from inside that call. Setting the same value twice has no effect.
  if (std::exchange(m_visibility, visibility) == visibility) return;
  visibility == KIVDlgShow ? OnShow() : Forget(this);
}

void KIVDialog::Press(KIVNotification* button) {
  // A listener may drop the last other reference to the dialog.
  const KIVDialog_var keptAlive(this);
  const KIVScopedValue answering(KIVFrameState::Get().answering, true);
  m_pressed = button;
  // Hiding comes first, so listeners find the dialog closed and may show it again.
  SetVisibility(KIVDlgHide);
  SendNotification(button);
}

void KIVDialog::RequestDelayedDestruction() {
  SetVisibility(KIVDlgHide);
  // Adopt takes over the maker's reference, which exists only once; a second request must not
  // release it again.
  if (std::exchange(m_destructionRequested, true)) return;
  KIVFrameState::Get().ReleaseLater(KIVBaseUnknown_var::Adopt(this));
}

void KIVDialog::OnShow() {
  const KIVDialog_var keptAlive(this);
  const KIVScopedValue answering(KIVFrameState::Get().answering, true);
  Dialogs& dialogs = KIVSessionState<Dialogs>();
  // The dialog is listed before its script runs, so FindOpen finds it from within the script.
  // Hiding it takes it off the list.
  dialogs.open.push_back(this);
  KIVUnicodeString line = GetTitle() + ": " + Describe() + " -> ";

  m_pressed = nullptr;
  const Script script = dialogs.TakeScript(GetName());
  script ? script(*this) : Press(&m_ok);

  line += m_pressed == &m_ok ? "OK" : m_pressed == &m_cancel ? "Cancel" : "left open";
  // The line is added after the answer, so a dialog shown by the script or by a listener has its
  // line before this one.
  dialogs.shown.Append(line);
  KIVSysLogAbend(line.ConvertToChar());
}

void KIVDialogScript::Answer(const KIVString& dialogName, Script script) {
  KIVSessionState<Dialogs>().scripts.emplace_back(dialogName, std::move(script));
}

KIVDialog* KIVDialogScript::FindOpen(const KIVString& dialogName) {
  for (KIVDialog* const dialog : KIVSessionState<Dialogs>().open) {
    if (dialog->GetName() == dialogName) return dialog;
  }
  return nullptr;
}

const KIVListValKIVUnicodeString& KIVDialogScript::GetShown() {
  return KIVSessionState<Dialogs>().shown;
}
