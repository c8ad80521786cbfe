#pragma once

#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIModelFather.h"
#include "platform/visualization/KIVManyToMany.h"

/// The behaviour of model events, as the base of data extensions. Connecting and disconnecting
/// take constant time; while the process has neither a dispatcher nor a graphic representation, a
/// dispatch is one comparison.
class KIVExtIModelEvents : public KIVIModelEvents, public KIVIModelFather {
  KIV_CLASS(KIVExtIModelEvents)

 public:
  KIVExtIModelEvents() = default;
  ~KIVExtIModelEvents() override;

  void Dispatch(const KIVNotification& notification) override;
  KIVNotificationDispatcher* GetDispatcher() override;
  void ConnectTo(KIVBaseUnknown* child) override;
  void DeconnectFrom(KIVBaseUnknown* child) override;
  void Receive(const KIVNotification& notification) override;
  KIVListValKIVBaseUnknown_var* ListConnected() override;

  /// Connections outlast a removal that can be undone.
  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 protected:
  void DeconnectChildren();
  /// Called before an event climbs on from this object. A class that connects its father late does
  /// so here.
  virtual void JoinFather() {}

 private:
  using Connections = KIVManyToMany<KIVExtIModelEvents, KIVExtIModelEvents>;
  static void Cut(Connections::Edge* connection);
  void CutAll();
  template <class Visit>
  void Climb(unsigned long long climb, const Visit& visit);

  Connections::Below children_;
  Connections::Above fathers_;
  KIVNotificationDispatcher* dispatcher_ = nullptr;  // owned
  unsigned long long lastClimb_ : 56 = 0;            // leaves a byte of its word to a derived class
};
