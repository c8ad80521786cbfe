#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdPartInstanceTSAssociation)

/// The time stamp that a part instance is to get at the end of an open.
class KIVPrdPartInstanceTSAssociation : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdPartInstanceTSAssociation)

 public:
  KIVPrdPartInstanceTSAssociation(KIVIProduct* instance, const KIVTime& stamp);

  /// The part instance; borrowed.
  KIVIProduct* GetProduct() const { return m_instance; }
  const KIVTime& GetTimeStamp() const { return m_stamp; }

 private:
  const KIVIProduct_var m_instance;
  const KIVTime m_stamp;
};
