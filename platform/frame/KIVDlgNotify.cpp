/*
 * Shows a message box through the script mechanism of KIVDialog, and makes sure that it is closed
 * when the call returns.
 */
#include "platform/frame/KIVDlgNotify.h"

#include "platform/frame/KIVFrmNotify.h"

KIV_DEFINE_CLASS(KIVDlgNotify, KIVDialog, KIVImplementation)
KIV_DEFINE_CLASS(KIVFrmNotify, KIVDlgNotify, KIVImplementation)

int KIVDlgNotify::DisplayBlocked(const KIVUnicodeString& text, const KIVUnicodeString& title) {
  const KIVDialog_var keptAlive(this);
  SetText(text);
  SetTitle(title);
  SetVisibility(KIVDlgShow);
  // A script may have left the box open; pressing OK here hides it and still notifies the
  // listeners.
  if (GetVisibility() == KIVDlgShow) Press(GetOkNotification());
  return 1;
}

KIVUnicodeString KIVDlgNotify::Describe() {
  // Information wins when both bits are set. The default style 0x4100200 contains 0x4000000, so a
  // box made without a style is logged as "[information] ".
  const char* const kind = GetStyle() & Information ? "[information] "
                           : GetStyle() & Warning   ? "[warning] "
                                                    : "[error] ";
  return kind + m_text;
}
