#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdPartInstanceTSAssociation)
class KIVTime;

/// The time stamp that a part instance is to get at the end of an open.
class KIVPrdPartInstanceTSAssociation : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdPartInstanceTSAssociation)

 public:
  KIVPrdPartInstanceTSAssociation(KIVIProduct* instance, const KIVTime& stamp);

  /// Borrowed.
  KIVIProduct* GetProduct();
};
