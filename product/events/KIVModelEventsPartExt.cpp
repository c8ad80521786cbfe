#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVDownCast.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelAudience.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdDevelFlags.h"

/// The model events of a product also reach all above it. Normally the father is connected to it at
/// the first dispatch of the product or of one below it. With the switch "PRD_PERFOS_6" there is no
/// such connection, and the product hands each notification to those who listen to the ones above.
class KIVModelEventsPartExt final : public KIVExtIModelEvents {
  KIV_CLASS(KIVModelEventsPartExt)

 public:
  void Dispatch(const KIVNotification& notification) override {
    if (!ForwardsToFather()) {
      ConnectToFather();
    } else if (KIVModelAudience > 0) {
      for (auto above = FatherProductOf(this); above; above = above->GetFatherProduct()) {
        KIVIModelEvents_var(above)->Receive(notification);
      }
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
    if (m_isConnectedToFather) return;
    const KIVIModelEvents_var father = KIVISpecObject_var(this)->GetFather();
    if (!father) return;
    father->ConnectTo(GetImpl());
    m_isConnectedToFather = true;
    if (auto* const above = KIVDownCast<KIVModelEventsPartExt>(father.Get())) {
      above->ConnectToFather();
    }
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
