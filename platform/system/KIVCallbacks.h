#pragma once

// Events between objects that do not know each other.
//
// Delivery is at once, in order of subscription. A callback may add and remove subscriptions, its
// own too: a removed one is not called any more, a new one from the next event on. What a callback
// throws is thrown again after the others were called. A subscription holds no reference and ends
// with its publisher or its subscriber.

#include <functional>
#include <memory>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVCallbackManager)
KIV_DECLARE(KIVEventSubscriber)
KIV_DECLARE(KIVNotification)
KIV_DECLARE(KIVNotificationDispatcher)

/// A message, selected by the exact name of its class (KIV_CLASS). It may be a local variable.
class KIVNotification : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVNotification)
};

/// Base of objects that exist to be called.
class KIVEventSubscriber : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVEventSubscriber)
};

/// Holds the subscriptions to one publisher. One that is made directly is its own publisher.
class KIVCallbackManager : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCallbackManager)

 public:
  KIVCallbackManager();
  ~KIVCallbackManager() override;

  /// Calls the subscribers of the event. `sent` reaches them; without it the publisher does, as a
  /// KIVBaseUnknown pointer.
  void DispatchCallbacks(const char* event, KIVNotification* notification = nullptr,
                         void* sent = nullptr);
  /// Whether anybody listens to the event; null: to any.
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

/// The notification may be null; `data` and `id` are those of the subscription.
using KIVCallback =
    std::function<void(const char* event, void* sent, KIVNotification*, void* data, int id)>;

/// Subscribes to an event: the class name of a notification, or a name that the publisher gives.
/// The publisher is any interface of a component, or its callback manager. The subscriber is a
/// component or a data extension; a code extension would not live to be called, and is a fatal
/// error. Returns the identifier of the subscription, from 1 on; 0 when an argument is null.
int AddCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, const char* event,
                KIVCallback callback, void* data = nullptr);

/// The same with a method of the subscriber.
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

/// Does nothing for an identifier that is not one of this subscriber's. The publisher may be null.
void RemoveCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, int id);
/// Ends this subscriber's subscriptions to the publisher. Null event: to every event; null data:
/// whatever their data.
void RemoveCallbacksOn(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher,
                       const char* event = nullptr, void* data = nullptr);

/// Sends the notification under the name of its class. Costs one test when nobody ever subscribed.
void DispatchCallbacks(KIVBaseUnknown* publisher, KIVNotification* notification);
/// The same under a name of the publisher's choice; see KIVCallbackManager::DispatchCallbacks.
void DispatchCallbacks(KIVBaseUnknown* publisher, const char* event,
                       KIVNotification* notification = nullptr, void* sent = nullptr);

/// The publisher's manager, made at first use and borrowed. Null for a null publisher.
KIVCallbackManager* GetDefaultCallbackManager(KIVBaseUnknown* publisher);

/// The events of the publisher that somebody listens to. The array and each name in it are
/// `new[]`; null when there are none. E_INVALIDARG for a null publisher.
HRESULT KIVSysGetSubscribedEvents(KIVBaseUnknown* publisher, int& count, char**& names);
/// Appends the subscribers of the event, borrowed, in order. E_INVALIDARG for a null argument.
HRESULT KIVSysGetSubscribers(KIVBaseUnknown* publisher, const char* event,
                             KIVListPtrKIVBaseUnknown& subscribers);
