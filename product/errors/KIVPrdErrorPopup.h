#pragma once

#include "platform/frame/KIVFrmNotify.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVError)
KIV_DECLARE(KIVPrdErrorPopup)
class KIVAsmError;

/// Shows an error to the user without waiting for an answer. Make it with `new`: it deletes itself
/// when the user confirms. A null error shows nothing.
class KIVPrdErrorPopup : public KIVFrmNotify {
  KIV_CLASS(KIVPrdErrorPopup)

 public:
  KIVPrdErrorPopup(const KIVString& name, KIVAsmError* error);
  explicit KIVPrdErrorPopup(KIVError* error);

 private:
  KIVPrdErrorPopup(const KIVString& name, unsigned style);
  void Show(const KIVUnicodeString& text, const char* titleKey);
  void OkCB(KIVCommand* sender, KIVNotification* notification, void* data);
};
