/*
 * Keeps the subscriptions between objects and delivers events along them. One table for the whole
 * process leads from a publisher to its callback manager, from a subscriber to its subscriptions,
 * and from an identifier to one subscription. Two bits on the object tell whether such an entry
 * exists, so they must change together with the maps. A subscription ends in two steps: End takes
 * it out of the tables and clears its subscriber, and Sweep takes it out of its channel once no
 * dispatch of that publisher is running. Whoever calls End must call Sweep afterwards.
 */
#include "platform/system/KIVCallbacks.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <limits>
#include <list>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVSubscriptions.h"

KIV_DEFINE_CLASS(KIVNotification, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVEventSubscriber, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVCallbackManager, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVNotificationDispatcher, KIVBaseUnknown, KIVImplementation)

namespace {

struct Channel;
struct Publisher;

// These lists and maps live in slabs, since each of a million features may have a subscriber.
template <class T>
using List = std::list<T, KIVSlabAllocator<T>>;
template <class Key, class T>
using Map = std::unordered_map<Key, T, std::hash<Key>, std::equal_to<Key>,
                               KIVSlabAllocator<std::pair<const Key, T>>>;

/// One subscription. It is in the channel of its event and in the list of its subscriber, and knows
/// both places, so it can be ended from either side without a search.
struct Subscription {
  int id;
  KIVBaseUnknown* subscriber;  // Null once the subscription has ended.
  KIVCallback callback;
  void* data;
  Publisher* publisher;
  Channel* channel;
  // Add sets both positions after the insertion, since they do not exist earlier. They stay valid
  // while neighbours come and go, because a std::list does not move its elements.
  List<Subscription>::iterator inChannel{};
  List<Subscription*>::iterator inSubscriber{};
};

/// The subscriptions to one event, in order.
struct Channel {
  KIVString event;
  List<Subscription> subscriptions;
  // The entries of the list that still have a subscriber. With five entries of which two have
  // ended during a dispatch, this is 3 while the size of the list is still 5.
  int living = 0;
};

struct Publisher {
  KIVBaseUnknown* component = nullptr;  // Null once the component has ended.
  // Channels are added but not taken out again, even when nobody is left in them. The Channel
  // pointers in the subscriptions and in a running dispatch rely on that.
  List<Channel> channels;
  std::size_t living = 0;
  // Above 1 when a callback sends another event of the same publisher. It counts for all channels
  // together, so a dispatch of one event also delays the sweep of the others.
  int dispatchDepth = 0;
  List<Subscription*> ended;  // Still in their channels, while a dispatch runs.

  Channel* Find(const char* event) {
    for (Channel& channel : channels) {
      if (channel.event == event) return &channel;
    }
    return nullptr;
  }

  // A snapshot, so that the caller can end subscriptions while going through it. The pointers hold
  // until the next Sweep.
  std::vector<Subscription*> Living() {
    std::vector<Subscription*> all;
    for (Channel& channel : channels) {
      for (Subscription& subscription : channel.subscriptions) {
        if (subscription.subscriber) all.push_back(&subscription);
      }
    }
    return all;
  }

  /// Takes the ended subscriptions out of their channels, as soon as no dispatch is under way.
  void Sweep() {
    if (dispatchDepth != 0) return;
    // Destroyed last: callbacks may hold objects whose destructors call back here.
    List<Subscription> swept;
    // Splicing moves the elements without destroying a callback, so no foreign code runs in this
    // loop and `ended` cannot change under it.
    for (const Subscription* subscription : ended) {
      swept.splice(swept.end(), subscription->channel->subscriptions, subscription->inChannel);
    }
    ended.clear();
  }
};

}  // namespace

struct KIVCallbackManager::State : Publisher, KIVSlabAllocated {};

namespace kiv_detail {

/// All publishers and subscribers of the process. An object itself has only two bits that tell
/// whether it is here. This is no session state, because subscriptions last as long as their
/// objects.
class Subscriptions {
 public:
  static Subscriptions& Get() {
    static Subscriptions& subscriptions = *new Subscriptions;
    return subscriptions;
  }

  static KIVCallbackManager* FindManager(KIVBaseUnknown* publisher) {
    // The bit spares the search in the map for objects without a manager. It is set and cleared
    // together with the entry, so `at` finds one whenever the bit is set.
    if (!publisher || !publisher->GetImpl()->m_hasManager) return nullptr;
    return Get().m_managers.at(publisher->GetImpl());
  }

  static Publisher* FindPublisher(KIVBaseUnknown* publisher) {
    KIVCallbackManager* const manager = FindManager(publisher);
    return manager ? manager->m_state.get() : nullptr;
  }

  // A manager made for a component comes here twice: first from its own constructor, under its own
  // address, then from GetDefaultCallbackManager, under that of the component. The second call
  // replaces `component`, so subscribers receive the real publisher as the default sender.
  void SetManager(KIVBaseUnknown& component, KIVCallbackManager& manager) {
    m_managers.emplace(&component, &manager);
    component.m_hasManager = true;
    manager.m_state->component = &component;
  }

  int Add(KIVBaseUnknown& subscriber, KIVCallbackManager& manager, const char* event,
          KIVCallback callback, void* data) {
    const bool isCodeExtension = subscriber.m_role == KIVBaseUnknown::Role::CodeExtension;
    KIV_ASSERT(!isCodeExtension);
    Publisher& publisher = *manager.m_state;
    Channel* channel = publisher.Find(event);
    if (!channel) channel = &publisher.channels.emplace_back(Channel{event, {}});

    const int id = NextId();
    Subscription& subscription = channel->subscriptions.emplace_back(
        Subscription{id, &subscriber, std::move(callback), data, &publisher, channel});
    subscription.inChannel = std::prev(channel->subscriptions.end());
    List<Subscription*>& own = m_bySubscriber[&subscriber];
    subscription.inSubscriber = own.insert(own.end(), &subscription);
    m_byId.emplace(id, &subscription);
    subscriber.m_hasSubscribed = true;
    ++channel->living;
    ++publisher.living;
    return id;
  }

  void Remove(KIVBaseUnknown& subscriber, KIVBaseUnknown* publisher, int id) {
    const auto found = m_byId.find(id);
    if (found == m_byId.end()) return;
    Subscription& subscription = *found->second;
    // Identifiers are unique in the process, not per subscriber, so a caller could name somebody
    // else's subscription. This test and the next leave such a one alone.
    if (!subscription.subscriber->IsEqual(&subscriber)) return;
    if (publisher && FindPublisher(publisher) != subscription.publisher) return;
    End(subscription).Sweep();
  }

  /// Ends the subscriptions of one subscriber to one publisher. Searches the shorter of their two
  /// lists, since either may have a hundred thousand subscriptions.
  void RemoveAll(KIVBaseUnknown& subscriber, Publisher& publisher, const char* event, void* data) {
    if (!subscriber.m_hasSubscribed) return;
    const List<Subscription*>& own = m_bySubscriber.at(&subscriber);
    // Both branches make a copy, because End erases from the subscriber's list and may drop the
    // list itself. With 3 subscriptions of the subscriber and 100000 to the publisher, 3 are
    // examined. When the sizes are equal, the publisher's are taken.
    const auto candidates =
        own.size() < publisher.living ? std::vector(own.begin(), own.end()) : publisher.Living();
    for (Subscription* s : candidates) {
      const bool isOfThePair = s->subscriber == &subscriber && s->publisher == &publisher;
      if (isOfThePair && (!event || s->channel->event == event) && (!data || s->data == data)) {
        End(*s);
      }
    }
    publisher.Sweep();
  }

  // Looks the list up again in each round, since Sweep destroys callbacks, and what they hold may
  // subscribe or unsubscribe meanwhile. End clears the bit with the last subscription, which stops
  // the loop.
  void EndSubscriber(KIVBaseUnknown& subscriber) {
    while (subscriber.m_hasSubscribed) End(*m_bySubscriber.at(&subscriber).back()).Sweep();
  }

  void EndPublisher(KIVBaseUnknown& component) {
    // The entry and the bit go first, so that code run by the Sweep below no longer finds a
    // manager for this component.
    KIVCallbackManager* const manager = m_managers.extract(&component).mapped();
    component.m_hasManager = false;
    Publisher& publisher = *manager->m_state;
    publisher.component = nullptr;
    for (Subscription* subscription : publisher.Living()) End(*subscription);
    publisher.Sweep();
    // The table owns the manager that was made for a component, and gives up that reference here.
    // If this destroys the manager, its destructor comes back to this method under the manager's
    // own address. Then both are the same object, and nothing is released.
    if (manager != &component) manager->Release();
  }

 private:
  int NextId() {
    do {
      // After 2147483647 the count starts again at 1, because 0 is what AddCallback returns for a
      // failure. Identifiers still in use after the wrap are skipped.
      m_lastId = m_lastId == std::numeric_limits<int>::max() ? 1 : m_lastId + 1;
    } while (m_byId.contains(m_lastId));
    return m_lastId;
  }

  /// Ends a subscription. Returns its publisher, whose Sweep the caller must call.
  Publisher& End(Subscription& subscription) {
    const auto own = m_bySubscriber.find(subscription.subscriber);
    own->second.erase(subscription.inSubscriber);
    // An empty list is dropped at once, so that the bit and the presence in the map say the same.
    // EndSubscriber and RemoveAll rely on it when they call `at`.
    if (own->second.empty()) {
      m_bySubscriber.erase(own);
      subscription.subscriber->m_hasSubscribed = false;
    }
    m_byId.erase(subscription.id);
    subscription.subscriber = nullptr;
    --subscription.channel->living;
    --subscription.publisher->living;
    // The element itself must stay in its channel for now: a dispatch may be standing on it or may
    // be about to step to it.
    subscription.publisher->ended.push_back(&subscription);
    return *subscription.publisher;
  }

  // The callback managers. Each is found by the address of its component and by its own address,
  // since AddCallback accepts either as publisher.
  Map<KIVBaseUnknown*, KIVCallbackManager*> m_managers;
  Map<KIVBaseUnknown*, List<Subscription*>> m_bySubscriber;
  Map<int, Subscription*> m_byId;
  int m_lastId = 0;
};

void EndSubscriber(KIVBaseUnknown& object) noexcept { Subscriptions::Get().EndSubscriber(object); }

void EndPublisher(KIVBaseUnknown& object) noexcept { Subscriptions::Get().EndPublisher(object); }

}  // namespace kiv_detail

using kiv_detail::Subscriptions;

KIVCallbackManager::KIVCallbackManager() : m_state(std::make_unique<State>()) {
  Subscriptions::Get().SetManager(*this, *this);
}

// The state still exists here, since members are destroyed after the body of the destructor.
KIVCallbackManager::~KIVCallbackManager() { kiv_detail::EndPublisher(*this); }

void KIVCallbackManager::DispatchCallbacks(const char* event, KIVNotification* notification,
                                           void* sent) {
  Publisher& publisher = *m_state;
  Channel* const channel = event ? publisher.Find(event) : nullptr;
  if (!channel || channel->living == 0) return;

  // A callback may release the last other reference to the manager or the publisher. Both must
  // outlast the Sweep below, which still works on their state.
  const KIVBaseUnknown_var keepManager(this), keepPublisher(publisher.component);
  if (!sent) sent = publisher.component;
  std::exception_ptr firstError;
  ++publisher.dispatchDepth;
  auto next = channel->subscriptions.begin();
  // The number of turns is fixed before the first call. If there are 3 entries and the second
  // callback adds a fourth at the end, the loop still stops after 3. Entries that end meanwhile
  // keep their place and are skipped, so the count stays right.
  for (std::size_t left = channel->subscriptions.size(); left > 0; --left) {
    const Subscription& subscription = *next++;
    if (!subscription.subscriber) continue;
    const KIVBaseUnknown_var keepSubscriber(subscription.subscriber);
    // No exception may leave the loop, or the depth would stay above zero and Sweep would do
    // nothing for this publisher from then on. Of several exceptions the first is kept.
    try {
      subscription.callback(channel->event.c_str(), sent, notification, subscription.data,
                            subscription.id);
    } catch (...) {
      if (!firstError) firstError = std::current_exception();
    }
  }
  --publisher.dispatchDepth;
  publisher.Sweep();
  if (firstError) std::rethrow_exception(firstError);
}

bool KIVCallbackManager::HasSubscribers(const char* event) const {
  if (!event) return m_state->living != 0;
  const Channel* const channel = m_state->Find(event);
  return channel && channel->living != 0;
}

void KIVNotificationDispatcher::Dispatch(KIVNotification* notification, void* sent) {
  DispatchCallbacks(this, GetConnexion(), notification, sent);
}

int AddCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, const char* event,
                KIVCallback callback, void* data) {
  if (!subscriber || !publisher || !event || !callback) return 0;
  // Makes the manager if the publisher has none yet. The functions that remove or dispatch merely
  // look for one, so they cost an object without subscribers no memory.
  return Subscriptions::Get().Add(*subscriber, *GetDefaultCallbackManager(publisher), event,
                                  std::move(callback), data);
}

void RemoveCallback(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, int id) {
  if (subscriber) Subscriptions::Get().Remove(*subscriber, publisher, id);
}

void RemoveCallbacksOn(KIVBaseUnknown* subscriber, KIVBaseUnknown* publisher, const char* event,
                       void* data) {
  Publisher* const state = Subscriptions::FindPublisher(publisher);
  if (subscriber && state) Subscriptions::Get().RemoveAll(*subscriber, *state, event, data);
}

void DispatchCallbacks(KIVBaseUnknown* publisher, KIVNotification* notification) {
  KIVCallbackManager* const manager = Subscriptions::FindManager(publisher);
  if (manager && notification) manager->DispatchCallbacks(notification->IsA(), notification);
}

void DispatchCallbacks(KIVBaseUnknown* publisher, const char* event, KIVNotification* notification,
                       void* sent) {
  KIVCallbackManager* const manager = Subscriptions::FindManager(publisher);
  if (manager) manager->DispatchCallbacks(event, notification, sent);
}

KIVCallbackManager* GetDefaultCallbackManager(KIVBaseUnknown* publisher) {
  KIVCallbackManager* manager = Subscriptions::FindManager(publisher);
  if (publisher && !manager) {
    // Borrowed by the caller. The reference belongs to the table until EndPublisher releases it.
    manager = new KIVCallbackManager;
    Subscriptions::Get().SetManager(*publisher->GetImpl(), *manager);
  }
  return manager;
}

HRESULT KIVSysGetSubscribedEvents(KIVBaseUnknown* publisher, int& count, char**& names) {
  count = 0;
  names = nullptr;
  if (!publisher) return E_INVALIDARG;
  const Publisher* const state = Subscriptions::FindPublisher(publisher);
  if (!state || state->living == 0) return S_OK;

  // Has room for all channels, also for those that nobody listens to any more, so the array may be
  // longer than `count`.
  names = new char*[state->channels.size()];
  for (const Channel& channel : state->channels) {
    if (channel.living == 0) continue;
    names[count++] = std::strcpy(new char[channel.event.size() + 1], channel.event.c_str());
  }
  return S_OK;
}

HRESULT KIVSysGetSubscribers(KIVBaseUnknown* publisher, const char* event,
                             KIVListPtrKIVBaseUnknown& subscribers) {
  if (!publisher || !event) return E_INVALIDARG;
  Publisher* const state = Subscriptions::FindPublisher(publisher);
  if (const Channel* const channel = state ? state->Find(event) : nullptr) {
    for (const Subscription& subscription : channel->subscriptions) {
      // During a dispatch the channel may still contain ended subscriptions, whose subscriber is
      // null.
      if (subscription.subscriber) subscribers.Append(subscription.subscriber);
    }
  }
  return S_OK;
}
