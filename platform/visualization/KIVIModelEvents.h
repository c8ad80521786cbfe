#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVCallbacks.h"

/// How an object tells of its changes. A notification climbs from the object to all objects
/// connected above it. A connection holds no reference and ends with either side.
KIV_INTERFACE(KIVIModelEvents, "")
class KIVIModelEvents : public virtual KIVBaseUnknown {
 public:
  /// Delivers at once: to the object's own 3D view, to its subscribers, then to the subscribers of
  /// every object above. May run inside another dispatch.
  virtual void Dispatch(const KIVNotification& notification) = 0;
  /// The publisher for AddCallback, whose event is its GetConnexion(). Borrowed; the same object
  /// each time.
  virtual KIVNotificationDispatcher* GetDispatcher() = 0;
  /// Called on the father: the child's notifications reach it from now on. Nothing happens for a
  /// child that is connected already, or that has no model events.
  virtual void ConnectTo(KIVBaseUnknown* child) = 0;
  /// Harmless when the child is not connected.
  virtual void DeconnectFrom(KIVBaseUnknown* child) = 0;
  /// Takes a notification from below: the subscribers of this object and of those above get it,
  /// each once, and no view does.
  virtual void Receive(const KIVNotification& notification) = 0;
};
