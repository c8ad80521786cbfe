// Which products hear of a change of the structure, through their model events.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/visualization/KIVIModelEvents.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A line with two instances, Pump.1 and Pump.2, of the same pump, so that a test can tell an
// instance from its sibling and from the reference.
class Views : public testing::Test {
 protected:
  Views() {
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  TestAssembly line{"Line"}, pump{"Pump"};
};

TEST_F(Views, AProductIsConnectedOnceUntilItIsResetOrRemoved) {
  const KIVIProductInSession_var root(line.Root()), child(line.Find("Pump.1"));
  // Tells a connection by the notifications that arrive during the call. Asking also connects, so
  // a second question about the same product answers false.
  const auto connects = [](const KIVIProductInSession_var& product) {
    NotificationLog log(product);
    product->ConnectAndVisualize(nullptr, /*redraw=*/1, /*allInstances=*/0);
    return !log.Lines().empty();
  };
  EXPECT_TRUE(connects(root));
  EXPECT_FALSE(connects(root));
  // Connecting the root has already connected its children.
  EXPECT_FALSE(connects(child));

  root->ConnectAndVisualize(KIVNew<KIVPrdResetVisuNotification>(), 0, 0);
  // After the reset the child is asked first; the root still answers true, so connecting a child
  // does not connect its parent.
  EXPECT_TRUE(connects(child));
  EXPECT_TRUE(connects(root));

  root->ConnectAndVisualize(KIVNew<KIVPrdProductRemovedNotification>(root, child), 0, 0);
  // The notification about Pump.1 leaves its sibling connected.
  EXPECT_FALSE(connects(line.Find("Pump.2")));
  root->ConnectAndVisualize(KIVNew<KIVPrdProductAddedNotification>(root, child), 0, 0);
  EXPECT_FALSE(connects(child));
  root->ConnectAndVisualize(KIVNew<KIVPrdProductRemovedNotification>(root, child), 0, 0);
  EXPECT_TRUE(connects(child));
}

TEST_F(Views, EachShownInstanceHearsOfAChangeAsItsOwn) {
  Must(KIVPrdServicesUI::AddRootVisualizedProduct(line.Root()));
  KIVIProductInSession_var(line.Root())->ConnectAndVisualize(nullptr, 0, 0);
  // The logs start after the connection, so they hold just what the change below sends.
  NotificationLog first(line.Find("Pump.1")), second(line.Find("Pump.2")), design(pump.Root());

  // The inner Add runs first and hands its product to Remove, which gives the order expected in
  // both logs.
  pump.Remove(pump.Add(pump.Root(), "Valve"));
  EXPECT_THAT(first.Lines(), ElementsAre("KIVPrdProductAddedNotification Pump.1",
                                         "KIVPrdProductRemovedNotification Pump.1"));
  EXPECT_THAT(second.Lines(), ElementsAre("KIVPrdProductAddedNotification Pump.2",
                                          "KIVPrdProductRemovedNotification Pump.2"));
  // The reference itself was not added as a visualized root, so its own events stay silent
  // although the change was made in it.
  EXPECT_THAT(design.Lines(), IsEmpty());
}

}  // namespace
