/*
 * Checks how connector events are queued in the dispatcher and when they reach their users. A
 * QueuedUser writes each geometry or removal call as a line into the list that the fixture owns,
 * so the order of that list is the order of delivery. Events are delivered by a closing
 * DispatchEvent or at the end of a transaction. Reactions let a user queue more from inside its
 * own call.
 */
#include <gmock/gmock.h>

#include <functional>
#include <stdexcept>

#include "platform/testing/ScopedEnv.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdListCxManager.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;
using testing::IsEmpty;

class QueuedUser final : public KIVICstChanged {
  KIV_CLASS(QueuedUser)

 public:
  QueuedUser(std::string name, std::vector<std::string>& heard)
      : m_name(std::move(name)), m_heard(heard) {}

  void OnGeometryChanged(KIVIConnector*, KIVNotification* notification) override {
    Hear(notification->IsA());
  }
  void OnConnectorRemoved(KIVIConnector*) override { Hear("removed"); }
  void OnSoftState(KIVIConnector*, KIVIProduct*) override {}
  void OnRigidState(KIVIConnector*, KIVIProduct*) override {}
  void OnInit(KIVIConnector*) override {}

  std::function<void()> reaction;

 private:
  void Hear(const std::string& what) {
    m_heard.push_back(m_name + " " + what);
    if (reaction) reaction();
  }

  const std::string m_name;
  std::vector<std::string>& m_heard;
};

KIV_DEFINE_CLASS(QueuedUser, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICstChanged, QueuedUser)

namespace {

struct ConnectorEvents : testing::Test {
  void QueueRemoval(QueuedUser* user) { events.AddConnection(user, PrdReconnectOrGo, nullptr); }

  std::vector<std::string> heard;
  TestApplication application;
  KIVConnectorEventDispatcher& events = *KIVGetConnectorEventDispatcher();
  const KIV_var<QueuedUser> a = KIVNew<QueuedUser>("a", heard);
  const KIV_var<QueuedUser> b = KIVNew<QueuedUser>("b", heard);
};

TEST_F(ConnectorEvents, WaitForTheOutermostBracketAndTellEachObjectOnce) {
  const std::function<void()> histories[] = {
      [] {}, [&] { events.DispatchEvent(PrdReconnectOrGo); },  // Nothing was queued.
      [&] { application.Do([&] { QueueRemoval(b); }); },       // Nobody closed the bracket.
  };
  for (const auto& history : histories) {
    SCOPED_TRACE(&history - histories);
    history();
    heard.clear();
    events.AddRef(PrdReconnectOrGo);
    for (QueuedUser* user : {a.Get(), b.Get(), a.Get()}) QueueRemoval(user);
    // One AddRef takes two calls here: the first delivers nothing, the second tells a and b.
    // Although a was queued twice, it is told once.
    events.DispatchEvent(PrdReconnectOrGo);
    EXPECT_THAT(heard, IsEmpty());
    events.DispatchEvent(PrdReconnectOrGo);
    EXPECT_THAT(heard, ElementsAre("a removed", "b removed"));
    EXPECT_EQ(events.GetListOfManager()->Size(), 0);
  }
}

TEST_F(ConnectorEvents, AreRepeatedUnderTheSwitchForModeChanges) {
  const ScopedEnv on("ActivateNewCBForModeChange", "1");
  // a queues itself again whenever it is told, so exactly two entries also show that the
  // repetition ends.
  a->reaction = [&] { QueueRemoval(a); };
  application.Do([&] { QueueRemoval(a), QueueRemoval(a); });
  EXPECT_THAT(heard, ElementsAre("a removed", "a removed"));
}

TEST_F(ConnectorEvents, ComeAtTheEndOfTheTransactionWithTheirFirstNotification) {
  application.Do([&] {
    QueueRemoval(b);
    events.AddConnection(a, PrdGeometryChanged, KIVNew<KIVNotification>());
    // a already has a notification for this event, so the null adds nothing. For b the null is the
    // first, and it hears a KIVPrdSetWorkModeNotification in its place.
    events.AddConnection(a, PrdGeometryChanged, nullptr);
    events.AddConnection(b, PrdGeometryChanged, nullptr);
    EXPECT_THAT(heard, IsEmpty());
  });
  EXPECT_THAT(heard,
              ElementsAre("b removed", "a KIVNotification", "b KIVPrdSetWorkModeNotification"));
}

TEST_F(ConnectorEvents, QueuedDuringADeliveryAreDeliveredAndComeToAnEnd) {
  a->reaction = [&] {
    QueueRemoval(b);
    events.DispatchEvent(PrdReconnectOrGo);
  };
  // b runs this twice, for its removal and for its geometry event. Neither the repeated removal of
  // a nor the second geometry event of b is delivered, which ends the chain.
  b->reaction = [&] {
    QueueRemoval(a);
    events.AddConnection(b, PrdGeometryChanged, nullptr);
  };
  application.Do([&] { QueueRemoval(a); });
  EXPECT_THAT(heard, ElementsAre("a removed", "b removed", "b KIVPrdSetWorkModeNotification"));
}

TEST_F(ConnectorEvents, OfOneTypeSurviveTheClosingOfAnother) {
  application.Do([&] {
    events.DispatchEvent(PrdReconnectOrGo);
    QueueRemoval(a);
    events.AddConnection(b, PrdGeometryChanged, nullptr);
    events.DispatchEvent(PrdGeometryChanged);
  });
  EXPECT_THAT(heard, ElementsAre("b KIVPrdSetWorkModeNotification", "a removed"));
}

TEST_F(ConnectorEvents, OfATransactionThatIsTakenBackAreDroppedWithoutThoseFromBefore) {
  // Queued outside the transaction, so the refusal does not drop it, and b has been told by the
  // time Transaction returns.
  QueueRemoval(b);
  EXPECT_TRUE(FAILED(application.Transaction([&] {
    QueueRemoval(a);
    throw std::runtime_error("refused");
  })));
  EXPECT_THAT(heard, ElementsAre("b removed"));
  // A later transaction brings nothing, so the removal of a was dropped and not just postponed.
  application.Do([] {});
  EXPECT_THAT(heard, ElementsAre("b removed"));
}

}  // namespace
