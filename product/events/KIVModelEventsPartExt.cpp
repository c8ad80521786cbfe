#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVDownCast.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelAudience.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/settings/KIVPrdDevelFlags.h"

/// The model events of a product also reach the listeners of all products above it. For this the
/// product is normally connected to its father when the first event has to go that far: a component
/// that moves while nobody listens needs no connection. With the switch "PRD_PERFOS_6" no father is
/// connected, and the product itself hands each notification to all products above it.
class KIVModelEventsPartExt final : public KIVExtIModelEvents {
  KIV_CLASS(KIVModelEventsPartExt)

 public:
  void Dispatch(const KIVNotification& notification) override {
    if (KIVModelAudience > 0 && ForwardsToFather()) {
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

  void JoinFather() override {
    if (m_isConnectedToFather || ForwardsToFather()) return;
    const KIVIModelEvents_var father(KIVSpecStructure::FatherOf(this));
    if (!father) return;
    father->ConnectTo(GetImpl());
    m_isConnectedToFather = true;
  }

  bool m_isConnectedToFather = false;
};

KIV_DEFINE_CLASS(KIVModelEventsPartExt, KIVExtIModelEvents, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIModelEvents, KIVModelEventsPartExt)

/// Gives connections and disciplines the model events of KIVExtIModelEvents, without a change.
class KIVModelEventsComponentsExt final : public KIVExtIModelEvents {
  KIV_CLASS(KIVModelEventsComponentsExt)
};

KIV_DEFINE_CLASS(KIVModelEventsComponentsExt, KIVExtIModelEvents, KIVDataExtension, "CONNECTION",
                 "ASMDISCIPLINE")
KIV_TIE(KIVIModelEvents, KIVModelEventsComponentsExt)
