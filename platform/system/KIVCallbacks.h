#pragma once

// Events between objects that do not know each other.
//
// An event is delivered at once, in the order in which the subscribers have subscribed. A callback
// may add and remove subscriptions, its own too: a removed one is not called any more, a new one
// from the next event on. When a callback throws, the others are still called; then the exception
// goes on. A subscription holds no reference, and ends with its publisher or its subscriber.

#include <functional>
#include <memory>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVCallbackManager)
KIV_DECLARE(KIVEventSubscriber)
KIV_DECLARE(KIVNotification)
KIV_DECLARE(KIVNotificationDispatcher)

/// A message to subscribers. They subscribe to the exact name of its class (KIV_CLASS). It may be a
/// local variable.
class KIVNotification : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVNotification)
};

/// Base of objects that exist only to subscribe to events.
class KIVEventSubscriber : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVEventSubscriber)
};

/// Holds the subscriptions to one publisher. A manager that a program makes itself is a publisher
/// of its own.
class KIVCallbackManager : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCallbackManager)

 public:
  KIVCallbackManager();
  ~KIVCallbackManager() override;

  /// Calls the subscribers of the event. They receive `sent`; when it is null, they receive the
  /// publisher as a KIVBaseUnknown pointer.
  void DispatchCallbacks(const char* event, KIVNotification* notification = nullptr,
                         void* sent = nullptr);
  /// Whether anybody has subscribed to the event or, when it is null, to any event.
  bool HasSubscribers(const char* event = nullptr) const;

 private:
  friend class kiv_detail::Subscriptions;
  struct State;
  std::unique_ptr<State> m_state;
};

/// Publisher of an object's model events, which all go under one event name.
class KIVNotificationDispatcher : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVNotificationDispatcher)

 public:
  /// The event to subscribe to.
  const char* GetConnexion() const { return "KIVModelEvent"; }
  /// Sends that event.
  void Dispatch(KIVNotification* notification, void* sent = nullptr);
};

/// Called for each event. The notification may be null; `data` and `id` are those of the
/// subscription.
using KIVCallback =
    std::function<void(const char* event, void* sent, KIVNotification*, void* data, int id)>;

/// Subscribes to an event: the class name of a notification, or a name that the publisher has
/// chosen. The publisher is any interface of a component, or its callback manager. The subscriber
/// is a component or a data extension. A code extension is a fatal error, since it ends with the
/// request. Returns the identifier of the subscription, from 1; 0 when an argument is null.
int AddCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, const char* event,
                KIVCallback callback, void* data = nullptr);

/// AddCallback with a method of the subscriber as callback.
template <class T, class Owner>
int AddCallback(T* subscriber, KIVBaseUnknown* publisher, const char* event,
                void (Owner::*method)(const char*, void*, KIVNotification*, void*, int),
                void* data = nullptr) {
  const auto call = [subscriber, method](auto... arguments) {
    (subscriber->*method)(arguments...);
  };
  return AddCallback(subscriber, publisher, event, KIVCallback(call), data);
}

template <class T, class Owner>
int AddCallback(const KIV_var<T>& subscriber, KIVBaseUnknown* publisher, const char* event,
                void (Owner::*method)(const char*, void*, KIVNotification*, void*, int),
                void* data = nullptr) {
  return AddCallback(subscriber.Get(), publisher, event, method, data);
}

/// Ends one subscription. Does nothing when the subscriber has none with this identifier. The
/// publisher may be null.
void RemoveCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, int id);
/// Ends the subscriptions of this subscriber to the publisher: those to `event`, or to all events
/// when it is null, and with `data`, or with any data when it is null.
void RemoveCallbacksOn(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher,
                       const char* event = nullptr, void* data = nullptr);

/// Sends the notification to those who have subscribed to the name of its class. Costs one test
/// when nobody ever subscribed to the publisher.
void DispatchCallbacks(KIVBaseUnknown* publisher, KIVNotification* notification);
/// Sends an event with a name that the publisher chooses; see
/// KIVCallbackManager::DispatchCallbacks.
void DispatchCallbacks(KIVBaseUnknown* publisher, const char* event,
                       KIVNotification* notification = nullptr, void* sent = nullptr);

/// The callback manager of a publisher, made at first use and borrowed. Null for null.
KIVCallbackManager* GetDefaultCallbackManager(KIVBaseUnknown* publisher);

/// The events of the publisher that somebody listens to. The array and each name in it are
/// `new[]`; null when there are none. E_INVALIDARG for a null publisher.
HRESULT KIVSysGetSubscribedEvents(KIVBaseUnknown* publisher, int& count, char**& names);
/// Appends the subscribers of the event, borrowed, in order. E_INVALIDARG for a null argument.
HRESULT KIVSysGetSubscribers(KIVBaseUnknown* publisher, const char* event,
                             KIVListPtrKIVBaseUnknown& subscribers);
