#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVDownCast.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdDevelFlags.h"

/// The model events of a product also reach its father. Normally the father is connected to it at
/// its first dispatch. With the switch "PRD_PERFOS_6" there is no such connection, and the product
/// has its father dispatch each notification too.
class KIVModelEventsPartExt final : public KIVExtIModelEvents {
  KIV_CLASS(KIVModelEventsPartExt)

 public:
  void Dispatch(const KIVNotification& notification) override {
    if (ForwardsToFather()) {
      if (const KIVIModelEvents_var father = FatherProductOf(this)) father->Dispatch(notification);
    } else if (!m_isConnectedToFather) {
      ConnectToFather();
    }
    KIVExtIModelEvents::Dispatch(notification);
  }

  void ConnectTo(KIVBaseUnknown* child) override {
    if (ForwardsToFather() && IsEqual(FatherProductOf(child))) return;
    KIVExtIModelEvents::ConnectTo(child);
  }

  void DeconnectFrom(KIVBaseUnknown* child) override {
    const auto events = KIVIModelEvents_var::Existing(child);
    if (auto* const product = KIVDownCast<KIVModelEventsPartExt>(events.Get())) {
      product->m_isConnectedToFather = false;
    }
    KIVExtIModelEvents::DeconnectFrom(child);
  }

 private:
  static bool ForwardsToFather() { return KIVPrdDevelFlags::PerformancesImprovment(6); }

  static KIVIProduct_var FatherProductOf(const KIVIProduct_var& product) {
    return product ? product->GetFatherProduct() : nullptr;
  }

  void ConnectToFather() {
    const KIVIModelEvents_var father = KIVISpecObject_var(this)->GetFather();
    if (!father) return;
    father->ConnectTo(GetImpl());
    m_isConnectedToFather = true;
  }

  bool m_isConnectedToFather = false;
};

KIV_DEFINE_CLASS(KIVModelEventsPartExt, KIVExtIModelEvents, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIModelEvents, KIVModelEventsPartExt)

/// Connections and disciplines have model events as the platform gives them.
class KIVModelEventsComponentsExt final : public KIVExtIModelEvents {
  KIV_CLASS(KIVModelEventsComponentsExt)
};

KIV_DEFINE_CLASS(KIVModelEventsComponentsExt, KIVExtIModelEvents, KIVDataExtension, "CONNECTION",
                 "ASMDISCIPLINE")
KIV_TIE(KIVIModelEvents, KIVModelEventsComponentsExt)
