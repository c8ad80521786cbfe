#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

/// Lets the data-management system give a product the identity under which links find it.
KIV_INTERFACE(KIVITorvelSequence, "")
class KIVITorvelSequence : public virtual KIVBaseUnknown {
 public:
  /// An identity that is set stays: a second call changes nothing.
  virtual HRESULT SetIdentity(const _SEQUENCE_octet& identifier,
                              const _SEQUENCE_octet& additionalInfos) = 0;
};
