#pragma once

#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIModelFather.h"
#include "platform/visualization/KIVManyToMany.h"

/// Implements KIVIModelEvents; the base of data extensions that answer it. Connecting and
/// disconnecting take constant time. While the process has neither a dispatcher nor a graphic
/// representation, Dispatch is one comparison.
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

  /// Ends the connections of an object that is gone for good. Those of a removed object stay, since
  /// an undo can bring it back.
  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 protected:
  void DeconnectChildren();
  /// Called before a notification goes on from this object to its fathers. A derived class that
  /// connects itself to its father only when needed does so here.
  virtual void JoinFather() {}

 private:
  using Connections = KIVManyToMany<KIVExtIModelEvents, KIVExtIModelEvents>;
  static void Cut(Connections::Edge* connection);
  void CutAll();
  template <class Visit>
  void Climb(unsigned long long climb, const Visit& visit);

  Connections::Below m_children;
  Connections::Above m_fathers;
  KIVNotificationDispatcher* m_dispatcher = nullptr;  // owned
  unsigned long long m_lastClimb : 56 = 0;  // leaves a byte of its word to a derived class
};
