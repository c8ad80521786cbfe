/*
 * Tests how model events climb from an object to those connected above it. Each Thing has a
 * listener that appends its name to `heard`, so the text gives the order of the visits as well as
 * their number. The connections form a diamond: bolt below left and right, both below line.
 */
#include <gtest/gtest.h>

#include <memory>

#include "platform/visualization/KIVIModelFather.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/tests/Thing.h"

namespace {

// A bolt used by two pumps of one line; each writes its name down when it hears something.
class ModelEvents : public testing::Test {
 protected:
  ModelEvents() {
    for (Thing* thing : {&line, &left, &right, &bolt}) {
      Listen(*thing, [this, thing] { heard += thing->name + " "; });
    }
    for (Thing* pump : {&left, &right}) {
      line.Events()->ConnectTo(pump);
      pump->Events()->ConnectTo(&bolt);
    }
  }

  void Listen(Thing& thing, std::function<void()> call) {
    KIVNotificationDispatcher* const dispatcher = thing.Events()->GetDispatcher();
    AddCallback(&subscriber, dispatcher, dispatcher->GetConnexion(), [call](auto...) { call(); });
  }

  KIVUnicodeString HeardOf(Thing& thing) {
    thing.Events()->Dispatch(KIVModify(&thing, IID_KIVBaseUnknown));
    // Emptying the log here keeps one dispatch out of the next result.
    return std::exchange(heard, "");
  }

  Thing line{"line"}, left{"left"}, right{"right"}, bolt{"bolt"};
  KIVEventSubscriber subscriber;
  KIVUnicodeString heard;
};

TEST_F(ModelEvents, ClimbToEveryObjectAboveOnce) {
  // The second connection to the same bolt does not make left heard twice.
  left.Events()->ConnectTo(&bolt);
  // The climb goes up one branch before the next: line is reached through left and is not repeated
  // after right.
  EXPECT_EQ(HeardOf(bolt), "bolt left line right ");
  EXPECT_EQ(HeardOf(right), "right line ");

  left.Events()->DeconnectFrom(&bolt);
  left.Events()->DeconnectFrom(&bolt);
  EXPECT_EQ(HeardOf(bolt), "bolt right line ");

  // This closes the circle line, right, bolt, line. From left the climb passes line, bolt and
  // right, then meets line again and stops.
  bolt.Events()->ConnectTo(&line);
  EXPECT_EQ(HeardOf(left), "left line bolt right ") << "a circle ends";
}

TEST_F(ModelEvents, SurviveADispatchAndADisconnectionInsideACallback) {
  Listen(left, [this, first = true]() mutable {
    // Acts at the first call alone, so a later visit to left would not dispatch again.
    if (!std::exchange(first, false)) return;
    line.Events()->DeconnectFrom(&left);
    right.Events()->Dispatch(KIVDelete(&right));
  });
  // The inner dispatch adds "right line" with its own record of visits. The outer one then goes on
  // to line, although left was cut off from it meanwhile, and to right.
  EXPECT_EQ(HeardOf(bolt), "bolt left right line line right ");
}

TEST_F(ModelEvents, ConnectionsEndWithEitherSide) {
  Thing_var spare = KIVNew<Thing>("spare");
  spare->Events()->ConnectTo(&bolt);
  line.Events()->ConnectTo(spare);
  const auto fathersOfBolt = [&] {
    // The caller owns the returned list. Deleting it at once matters, because its entries hold
    // references that would keep spare alive.
    return *std::unique_ptr<KIVListValKIVBaseUnknown_var>(
        KIVIModelFather_var(&bolt)->ListConnected());
  };
  EXPECT_EQ(fathersOfBolt(), (KIVListValKIVBaseUnknown_var{&left, &right, spare}));

  // Drops the last reference: being connected on both sides does not keep spare alive.
  spare = nullptr;
  // left is a member of the fixture and still exists, so the change of state alone ends its
  // connections.
  ASSERT_EQ(left.ChangeComponentState(KIVComponentLive, KIVComponentGone, nullptr), S_OK);
  EXPECT_EQ(fathersOfBolt(), KIVListValKIVBaseUnknown_var{&right});
  EXPECT_EQ(HeardOf(bolt), "bolt right line ");
}

TEST(KIVModelNotification, ACloneKeepsClassAndObjects) {
  Thing father("father");
  KIV_var<KIVModelNotification> kept;
  {
    const Thing_var child = KIVNew<Thing>("child");
    // The notification itself is a temporary, and `child` ends with the block. That the name can
    // still be read below shows that the clone holds the object.
    kept = decltype(kept)::Adopt(KIVCreate(child->Events(), &father).Clone());
  }
  // Must hold before the cast below, hence ASSERT.
  ASSERT_STREQ(kept->IsA(), "KIVCreate");
  const auto& created = static_cast<const KIVCreate&>(*kept);
  EXPECT_EQ(Thing_var(created.GetObject())->name, "child");
  EXPECT_EQ(created.GetFather(), father.GetImpl());
}

}  // namespace
