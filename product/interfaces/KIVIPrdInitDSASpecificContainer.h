#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Lets an application start its container when a product document starts. Answered by the late
/// type "KIVSpatial".
KIV_INTERFACE(KIVIPrdInitDSASpecificContainer, "")
class KIVIPrdInitDSASpecificContainer : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT InitContainer(KIVDocument* document, KIVBaseUnknown* container) = 0;
};
