#include "product/events/PrdSynchronize.h"

/// Every product has the default attributes synchronized.
class KIVEPrdSynchronization final : public KIVPrdSynchronizationAdapter {
  KIV_CLASS(KIVEPrdSynchronization)
};

KIV_DEFINE_CLASS(KIVEPrdSynchronization, KIVPrdSynchronizationAdapter, KIVCodeExtension,
                 "ASMPRODUCT")
KIV_TIE(KIVIPrdSynchronization, KIVEPrdSynchronization)
