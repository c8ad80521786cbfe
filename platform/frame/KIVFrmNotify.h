#pragma once

#include "platform/frame/KIVDlgNotify.h"

KIV_DECLARE(KIVFrmNotify)

/// A message box of the application frame.
class KIVFrmNotify : public KIVDlgNotify {
  KIV_CLASS(KIVFrmNotify)

 public:
  using KIVDlgNotify::KIVDlgNotify;
};
