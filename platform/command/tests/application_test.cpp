/*
 * Checks how an application brackets work in transactions, what becomes of errors and exceptions,
 * and how subscribers and watches may come and go during delivery. The fixture appends the number
 * of each event to a string, and the work adds letters, so one comparison shows the whole order. A
 * transaction that succeeds reads "012"; one that is taken back reads "0312", as the end and the
 * closing follow there too. Listener adds reactions that throw, leave or subscribe in the midst of
 * this.
 */
#include <gmock/gmock.h>

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVLog.h"

namespace {

/// Runs a function at an event of the main application.
struct Listener : KIVCommand {
  Listener(int event, std::function<void()> reaction) : event(event), react(std::move(reaction)) {}
  // The listener subscribes itself as the command, so the cast in the callback is valid. Its
  // destructor ends the subscription.
  void Subscribe() {
    KIVApplication::MainApplication()->Subscribe(
        event, this, nullptr,
        [](KIVCommand* who, int, void*) { static_cast<Listener*>(who)->react(); });
  }
  void Leave() { KIVApplication::MainApplication()->RemoveSubscribe(event, this); }

  const int event;
  const std::function<void()> react;
};

struct Transactions : testing::Test {
  Transactions() {
    for (int event = 0; event < 4; ++event) {
      application.Subscribe(event, nullptr, &story, [](KIVCommand*, int event, void* story) {
        *static_cast<std::string*>(story) += std::to_string(event);
      });
    }
  }
  KIVApplication application{"test"};
  std::string story;
};

// Had the inner call its own events, the story would hold further digits around the "w".
TEST_F(Transactions, NestedOnesAreOne) {
  EXPECT_EQ(application.Transaction(
                [&] { EXPECT_EQ(application.Transaction([&] { story += "w"; }), S_OK); }),
            S_OK);
  EXPECT_EQ(story, "0w12");
}

// The inner call returns S_OK even when its work throws. The failure shows at the outer
// transaction, which alone sends events: "0w12" for the good run, then "0w312" for the broken one.
TEST_F(Transactions, AnApplicationMadeInsideOneJoinsIt) {
  const auto command = [&](bool fails) {
    KIVApplication inner("inner");
    EXPECT_EQ(KIVApplication::MainApplication(), &application);
    EXPECT_EQ(inner.Transaction([&] {
      story += "w";
      if (fails) throw std::runtime_error("broken");
    }),
              S_OK);
  };
  EXPECT_EQ(application.Transaction([&] { command(false); }), S_OK);
  EXPECT_EQ(application.Transaction([&] { command(true); }), E_UNEXPECTED);
  EXPECT_EQ(story, "0w120w312");
}

// By then it is too late to take anything back: no 3 appears, the result stays S_OK, and the
// exception is only found in the log.
TEST_F(Transactions, ASubscriberThatThrowsWhenItIsClosedLeavesItAsItIs) {
  Listener thrower(KIVTransactionClosed, [] { throw std::runtime_error("too late"); });
  thrower.Subscribe();
  EXPECT_EQ(application.Transaction([] {}), S_OK);
  EXPECT_EQ(story, "012");
  EXPECT_THAT(KIVGetLog(), testing::Contains(testing::HasSubstr("too late")));
}

// The nested result is discarded on purpose, and the outer transaction must still report E_FAIL.
// The last, empty transaction shows that earlier failures leave no trace.
TEST_F(Transactions, AnErrorTakesItBackAndTheSessionGoesOn) {
  const auto refuse = [] { KIVError_var::Adopt(new KIVInputError("Refused", "None"))->raise(); };
  EXPECT_EQ(application.Transaction([&] { (void)application.Transaction(refuse); }), E_FAIL);
  EXPECT_EQ(KIVError::KIVGetLastError(E_FAIL)->GetMsgId(), "Refused");
  EXPECT_EQ(application.Transaction([] { KIV_ASSERT(1 + 1 == 3); }), E_UNEXPECTED);
  EXPECT_THAT(KIVGetLog(), testing::Contains(testing::HasSubstr("1 + 1 == 3")));
  EXPECT_EQ(application.Transaction([] {}), S_OK);
  EXPECT_EQ(story,
            "0312"
            "0312"
            "012");
}

// An error set before the transaction is gone once the work starts. One set during it is kept and
// joined behind the text of the exception.
TEST_F(Transactions, AnyExceptionIsTheReasonWithTheOneThatWasLeftBeforeIt) {
  const HRESULT stale = KIVError::KIVSetLastError(KIVNew<KIVInputError>("Stale", "None"));
  const HRESULT result = application.Transaction([&] {
    EXPECT_FALSE(KIVError::KIVGetLastError(stale));
    (void)KIVError::KIVSetLastError(KIVNew<KIVInputError>("name taken", nullptr));
    throw std::runtime_error("no valve");
  });
  EXPECT_EQ(result, E_UNEXPECTED);
  EXPECT_EQ(KIVError::KIVGetLastError(result)->GetNLSMessage(), "no valve, name taken");
}

// The work returns normally after setting an error, so the result is S_OK. One listener then
// clears the last error and another fetches it, yet the caller can still look it up by the code it
// got.
TEST_F(Transactions, TheReasonOfARefusalOutlastsWhatIsDoneAtTheEnd) {
  Listener drawn(KIVTransactionEnd, [] { KIVError::KIVCleanLastError(); });
  Listener read(KIVTransactionClosed, [] { (void)KIVError::KIVGetLastError(E_FAIL); });
  drawn.Subscribe();
  read.Subscribe();
  HRESULT refused = S_OK;
  EXPECT_EQ(application.Transaction([&] {
    refused = KIVError::KIVSetLastError(KIVNew<KIVInputError>("Refused", "None"));
  }),
            S_OK);
  const KIVError_var reason = KIVError::KIVGetLastError(refused);
  ASSERT_TRUE(reason);
  EXPECT_EQ(reason->GetMsgId(), "Refused");
}

TEST_F(Transactions, WhoeverThrowsAtTheEndAddsToTheReasonOfARefusal) {
  Listener thrower(KIVTransactionEnd, [] { throw std::runtime_error("broken"); });
  thrower.Subscribe();
  const HRESULT result = application.Transaction(
      [] { (void)KIVError::KIVSetLastError(KIVNew<KIVInputError>("name taken", nullptr)); });
  EXPECT_EQ(KIVError::KIVGetLastError(result)->GetNLSMessage(), "broken, name taken");
}

// The story reads as 0, then 1 with the later listener's L although the one before it threw, then
// 3, then the end again as 1 and L, then 2.
TEST_F(Transactions, ASubscriberThatThrowsAtTheEndTakesItBackAfterTheOthersWereTold) {
  Listener thrower(KIVTransactionEnd, [] { throw std::runtime_error("broken"); });
  Listener later(KIVTransactionEnd, [&] { story += "L"; });
  thrower.Subscribe();
  later.Subscribe();
  EXPECT_EQ(application.Transaction([] {}), E_UNEXPECTED);
  EXPECT_EQ(story, "01L31L2");
}

// In the first round the newcomer is called although it subscribed during delivery, and the
// destroyed leaver is not. In the second only the newcomer is left, so each round adds "1N".
TEST_F(Transactions, TheEndReachesWhoSubscribesMeanwhileAndNotWhoLeft) {
  Listener newcomer(KIVTransactionEnd, [&] { story += "N"; });
  auto leaver = std::make_unique<Listener>(KIVTransactionEnd, [&] { story += "L"; });
  Listener first(KIVTransactionEnd, [&] {
    newcomer.Subscribe();
    leaver.reset();
    first.Leave();
  });
  first.Subscribe();
  leaver->Subscribe();
  application.EndTransaction();
  application.EndTransaction();
  EXPECT_EQ(story, "1N1N");
}

// Each of the first 3000 calls subscribes its listener again, and the next 3000 only leave, which
// makes 6000 within a single end. The reactions go through the index, as the vector moves its
// elements while it grows.
TEST_F(Transactions, TheEndReachesEachOfThousandsAlsoWhoSubscribesAgain) {
  int calls = 0;
  std::vector<std::unique_ptr<Listener>> joints;
  for (int i = 0; i < 3000; ++i) {
    joints.push_back(std::make_unique<Listener>(KIVTransactionEnd, [&, i] {
      joints[i]->Leave();
      if (++calls <= 3000) joints[i]->Subscribe();
    }));
    joints[i]->Subscribe();
  }
  application.EndTransaction();
  EXPECT_EQ(calls, 6000);
}

// Every call subscribes anew, so delivery would not finish by itself. It stops after about 10000
// calls, and the subscription that remains is served at the next end, with as many calls again.
TEST_F(Transactions, AChainThatNeverSettlesWaitsForTheNextEnd) {
  int calls = 0;
  Listener restless(KIVTransactionEnd, [&] {
    ++calls;
    restless.Leave();
    restless.Subscribe();
  });
  restless.Subscribe();
  application.EndTransaction();
  const int first = calls;
  application.EndTransaction();
  EXPECT_NEAR(first, 10000, 1);
  EXPECT_EQ(calls, 2 * first);
}

// Only the first sending counts. The others differ in notification object or in sender, or come
// after the watch was ended, first by its identifier and then by the destruction of the dialog.
TEST(KIVCommand, AWatchSeesOneNotificationOfOneSenderUntilEitherEnds) {
  struct Dialog : KIVCommand {
    void Count(KIVCommand*, KIVNotification*, void* count) { ++*static_cast<int*>(count); }
  };
  KIVCommand button, other;
  KIVNotification pressed, released;
  int count = 0;
  {
    Dialog dialog;
    const int id = dialog.WatchNotification(&button, &pressed, &Dialog::Count, &count);
    button.SendNotification(&pressed);
    button.SendNotification(&released);
    other.SendNotification(&pressed);
    dialog.UnwatchNotification(id);
    button.SendNotification(&pressed);
    dialog.WatchNotification(&button, &pressed, &Dialog::Count, &count);
  }
  button.SendNotification(&pressed);
  EXPECT_EQ(count, 1);
}

}  // namespace
