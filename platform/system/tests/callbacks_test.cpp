/*
 * Checks how callbacks are subscribed, dispatched and removed, above all when a callback changes
 * the subscriptions it is being called from. The fixture's callbacks each append a letter to a
 * shared string, so one dispatch yields a text such as "13" that shows who was called and in which
 * order. Notifications sent as objects are tested apart, with an extension that records the
 * addresses it receives.
 */
#include <gmock/gmock.h>

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVObject.h"

using testing::ElementsAre;

namespace {

class TestPing final : public KIVNotification {
  KIV_CLASS(TestPing)
};
KIV_DEFINE_CLASS(TestPing, KIVNotification, KIVImplementation)

KIV_INTERFACE(ITestWatcher, "")
class ITestWatcher : public virtual KIVBaseUnknown {
 public:
  // Passes the address of `seen` as the data of the subscription, so that OnPing can show that it
  // comes back unchanged.
  int Watch(KIVBaseUnknown* publisher) {
    return AddCallback(ITestWatcher_var(this), publisher, "TestPing", &ITestWatcher::OnPing, &seen);
  }
  std::vector<void*> seen;

 private:
  void OnPing(const char*, void* sent, KIVNotification* ping, void* data, int) {
    seen = {sent, ping, data};
  }
};
class TestWatcher final : public ITestWatcher {
  KIV_CLASS(TestWatcher)
};
KIV_DEFINE_CLASS(TestWatcher, KIVBaseUnknown, KIVDataExtension, "Watching")
KIV_TIE(ITestWatcher, TestWatcher)

class TestFleetingWatcher final : public ITestWatcher {
  KIV_CLASS(TestFleetingWatcher)
};
KIV_DEFINE_CLASS(TestFleetingWatcher, KIVBaseUnknown, KIVCodeExtension, "Fleeting")
KIV_TIE(ITestWatcher, TestFleetingWatcher)

class Callbacks : public testing::Test {
 protected:
  /// Subscribes to "E" a callback that writes its letter, then does `more`.
  int Add(
      KIVBaseUnknown* subscriber, char letter, std::function<void(int id)> more = [](int) {}) {
    // The letter is written before `more` runs, so a callback that throws still leaves its trace
    // in `calls`.
    return AddCallback(subscriber, publisher, "E", [=, this](auto, auto, auto, auto, int id) {
      calls += letter;
      more(id);
    });
  }
  std::string Send() {
    calls.clear();
    DispatchCallbacks(publisher, "E");
    return calls;
  }

  KIVBaseUnknown_var publisher = KIVNew<KIVObject>("Watching");
  KIVEventSubscriber a, b;
  std::string calls;
};

TEST_F(Callbacks, ReachAnExtensionByClassNameThroughAnyInterfaceOfThePublisher) {
  ITestWatcher_var watcher(KIVNew<KIVObject>("Watching"));
  EXPECT_FALSE(publisher->HasCallbacks());
  EXPECT_GT(watcher->Watch(ITestWatcher_var(publisher)), 0);

  KIVNotification other;
  // Neither a notification of the base class nor a null one may reach a subscriber to "TestPing".
  DispatchCallbacks(publisher, &other);
  DispatchCallbacks(publisher, static_cast<KIVNotification*>(nullptr));
  EXPECT_TRUE(watcher->seen.empty());
  TestPing ping;
  DispatchCallbacks(GetDefaultCallbackManager(publisher), &ping);
  EXPECT_THAT(watcher->seen, ElementsAre(publisher.Get(), &ping, &watcher->seen));

  KIVListPtrKIVBaseUnknown subscribers;
  ASSERT_EQ(KIVSysGetSubscribers(publisher, "TestPing", subscribers), S_OK);
  // The subscriber on record is the extension itself, not its component. Letting go of the watcher
  // must therefore end the subscription too.
  EXPECT_THAT(subscribers, ElementsAre(watcher->GetImpl(1)));
  watcher = nullptr;
  EXPECT_FALSE(GetDefaultCallbackManager(publisher)->HasSubscribers());

  EXPECT_THROW(ITestWatcher_var(KIVNew<KIVObject>("Fleeting"))->Watch(publisher),
               KIVAssertionFailed);
}

TEST_F(Callbacks, MayChangeTheSubscriptionsDuringADispatch) {
  // The first callback needs the number of the second, which exists only after the next Add, so it
  // captures the variable by reference.
  int doomed = 0;
  Add(&a, '1', [&](int id) {
    RemoveCallback(&a, publisher, id);
    RemoveCallback(&b, publisher, doomed);
    Add(&a, '4');
  });
  doomed = Add(&b, '2');
  Add(&b, '3');
  // The first callback removes itself and '2' and adds '4'. The removed '2' is skipped at once,
  // while '4' waits for the next dispatch, which gives "34".
  EXPECT_EQ(Send(), "13");
  EXPECT_EQ(Send(), "34");
}

TEST_F(Callbacks, MayDispatchAgain) {
  Add(&a, '1', [&](int id) {
    // Without this the inner dispatch would call the same callback again without end. The inner
    // one writes '2', then the outer one goes on and writes it once more.
    RemoveCallback(&a, publisher, id);
    DispatchCallbacks(publisher, "E");
  });
  Add(&b, '2');
  EXPECT_EQ(Send(), "122");
}

TEST_F(Callbacks, MayEndSubscriberAndPublisherDuringADispatch) {
  auto first = KIVNew<KIVEventSubscriber>(), second = KIVNew<KIVEventSubscriber>();
  // Ends its own subscriber, the next one and the publisher. '2' is skipped, yet '3' is still
  // called, though the publisher's last handle is gone.
  Add(first, '1', [&](int) { first = second = nullptr, publisher = nullptr; });
  Add(second, '2');
  Add(&a, '3');
  EXPECT_EQ(Send(), "13");
  EXPECT_FALSE(a.HasCallbacks());
}

TEST_F(Callbacks, TheFirstErrorIsThrownAfterEverybodyWasCalled) {
  Add(&a, '1', [](int) { throw std::range_error(""); });
  Add(&a, '2', [](int) { throw std::logic_error(""); });
  Add(&b, '3');
  EXPECT_THROW(Send(), std::range_error);
  EXPECT_EQ(calls, "123");
  RemoveCallbacksOn(&a, publisher);
  EXPECT_EQ(Send(), "3");
}

TEST_F(Callbacks, RemovalTakesOnlyWhatItNames) {
  KIVCallbackManager elsewhere;
  int data = 0;
  const auto tick = [&](auto...) { calls += 't'; };
  const int id = Add(&a, 'a');
  Add(&b, 'b');
  AddCallback(&a, publisher, "E", tick, &data);
  AddCallback(&a, publisher, "F", tick);
  AddCallback(&a, &elsewhere, "E", tick, &data);

  // Wrong subscriber, wrong publisher, unknown number: none of the three may remove anything.
  RemoveCallback(&b, publisher, id);
  RemoveCallback(&a, &elsewhere, id);
  RemoveCallback(&a, publisher, -1);
  EXPECT_EQ(Send(), "abt");
  // A null event stands for all events, and the data narrows the choice: 't' on "E" goes, while
  // the subscription to "F", made without data, stays.
  RemoveCallbacksOn(&a, publisher, nullptr, &data);
  EXPECT_EQ(Send(), "ab");
  RemoveCallbacksOn(&a, publisher, "E");
  RemoveCallbacksOn(&b, publisher);
  EXPECT_EQ(Send(), "");
  EXPECT_TRUE(elsewhere.HasSubscribers("E"));

  int count = 0;
  char** names = nullptr;
  ASSERT_EQ(KIVSysGetSubscribedEvents(publisher, count, names), S_OK);
  ASSERT_EQ(count, 1);
  EXPECT_STREQ(names[0], "F");
  // The caller owns the array and each name in it.
  delete[] names[0];
  delete[] names;
}

}  // namespace
