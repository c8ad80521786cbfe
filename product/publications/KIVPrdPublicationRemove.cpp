#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdProxyCounting.h"
#include "product/publications/PrdPublicationFeature.h"

/// The removal of a publication: it gives up its proxy and warns the objects that point at it.
class KIVPrdPublicationRemove final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVPrdPublicationRemove)

 public:
  void remove(int mode) override {
    if (mode == 0 && !IsNull()) {
      const KIVISpecAttrAccess_var values(this);
      KIVISpecAttrKey* const proxy = PrdValuedKey(values, kPrdTargetProxy);
      if (proxy) PrdGiveBackProxies(values, proxy);
      WarnPointingObjects();
    }
    KIVSpecLifeCycleObjectExt::remove(mode);
  }

 private:
  void WarnPointingObjects() {
    for (const KIVBaseUnknown_var& object : PrdListPointing(this)) {
      if (object->Answers<KIVIPrdPublication>()) WaitForTheName(object);
      if (const KIVIPublicationImpacts_var user = object) user->WarnOrDelete(GetImpl());
    }
  }

  /// The publication `upper` points at the one that is removed. It keeps its path, and waits at the
  /// product for another publication of that name.
  void WaitForTheName(const KIVBaseUnknown_var& upper) {
    if (const KIVIPrdTempoInverseLink_var product = KIVISpecObject_var(this)->GetFather()) {
      (void)product->AddTempoInverseLink(upper);
    }
  }
};

KIV_DEFINE_CLASS(KIVPrdPublicationRemove, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "PUBLISHING")
KIV_TIE(LifeCycleObject, KIVPrdPublicationRemove)
