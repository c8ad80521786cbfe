/*
 * Turns an error into a dialog on the main window. LookOf picks style and title by severity or
 * type, the private constructor builds the dialog and watches its OK notification, and Show fills
 * and displays it. For a null error the public constructors skip Show.
 */
#include "product/errors/KIVPrdErrorPopup.h"

#include "platform/frame/KIVApplicationFrame.h"
#include "platform/system/KIVError.h"
#include "product/errors/KIVAsmError.h"

KIV_DEFINE_CLASS(KIVPrdErrorPopup, KIVFrmNotify, KIVImplementation)

namespace {

struct Look {
  unsigned style;
  const char* titleKey;
};

constexpr Look kInformation{0x4100200, "PrdInfoPopupTitle"};
constexpr Look kWarning{0x8100200, "PrdWarningPopupTitle"};
constexpr Look kError{0x10100200, "PrdErrorPopupTitle"};
constexpr Look kSevere{0x180200, "PrdErrorPopupTitle"};

Look LookOf(const KIVAsmError* error) {
  if (!error) return kWarning;
  switch (error->GetSeverity()) {
    case KIVAsmErrorInformation:
      return kInformation;
    case KIVAsmErrorWarning:
      return kWarning;
    // KIVAsmErrorSevere lands here too, so it looks like a plain error, unlike KIVErrorTypeSevere
    // below.
    default:
      return kError;
  }
}

Look LookOf(const KIVError* error) {
  switch (error ? error->GetInformationOnErrorType() : KIVErrorTypeError) {
    case KIVErrorTypeInformation:
      return kInformation;
    case KIVErrorTypeWarning:
      return kWarning;
    case KIVErrorTypeSevere:
      return kSevere;
    default:
      return kError;
  }
}

}  // namespace

KIVPrdErrorPopup::KIVPrdErrorPopup(const KIVString& name, unsigned style)
    : KIVFrmNotify(KIVApplicationFrame::GetMainWindow(), name, style) {
  WatchNotification(this, GetOkNotification(), &KIVPrdErrorPopup::OkCB);
}

// LookOf is asked twice, since the base needs the style before the body can set the title. It must
// accept null, because it runs before the check in the body.
KIVPrdErrorPopup::KIVPrdErrorPopup(const KIVString& name, KIVAsmError* error)
    : KIVPrdErrorPopup(name, LookOf(error).style) {
  if (!error) return;
  Show(error->GetShortMessage() + "\n\n" + error->GetLongMessage(), LookOf(error).titleKey);
}

KIVPrdErrorPopup::KIVPrdErrorPopup(KIVError* error)
    : KIVPrdErrorPopup("Error", LookOf(error).style) {
  if (error) Show(error->GetNLSMessage(), LookOf(error).titleKey);
}

void KIVPrdErrorPopup::Show(const KIVUnicodeString& text, const char* titleKey) {
  KIVUnicodeString title = "#&*@!";
  GetResourceValueFromKey(titleKey, title);
  SetTitle(title);
  SetText(text);
  SetVisibility(KIVDlgShow);
}

// This runs inside the popup's own notification, so the object has to outlive the callback.
void KIVPrdErrorPopup::OkCB(KIVCommand*, KIVNotification*, void*) { RequestDelayedDestruction(); }
