#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVCallbacks.h"

/// How an object tells of its changes. A notification climbs from the object to all objects
/// connected above it. A connection holds no reference and ends with either side.
KIV_INTERFACE(KIVIModelEvents, "")
class KIVIModelEvents : public virtual KIVBaseUnknown {
 public:
  /// Delivers the notification at once: to the object's own 3D view, to the object's subscribers,
  /// then to the subscribers of every object above. May be called while another notification is
  /// delivered.
  virtual void Dispatch(const KIVNotification& notification) = 0;
  /// The publisher to give to AddCallback; the event is the publisher's GetConnexion().
  /// Borrowed; the same object each time.
  virtual KIVNotificationDispatcher* GetDispatcher() = 0;
  /// Called on the father: the child's notifications reach it from now on. Nothing happens for a
  /// child that is connected already, or that has no model events.
  virtual void ConnectTo(KIVBaseUnknown* child) = 0;
  /// Ends a connection. Does nothing when the child is not connected.
  virtual void DeconnectFrom(KIVBaseUnknown* child) = 0;
  /// Delivers a notification that comes from an object below: the subscribers of this object and of
  /// those above get it, each once. Views don't.
  virtual void Receive(const KIVNotification& notification) = 0;
};
