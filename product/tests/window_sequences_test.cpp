// Short sequences after which a window has to show what a new one would.

#include <gmock/gmock.h>

#include "product/tests/Shop.h"

namespace {

void ExpectFreshWindow(Shop& shop) {
  const std::string scene = shop.window->Scene();
  const KIVUnicodeString tree = shop.window->Tree();
  shop.RenewWindow();
  EXPECT_EQ(scene, shop.window->Scene());
  EXPECT_EQ(tree, shop.window->Tree());
}

TEST(WindowSequences, TheUndoOfAMoveReachesAWindowThatWasOpenedAfterIt) {
  Shop shop(kWindow);
  const std::string before = shop.window->Scene();
  shop.window.reset();
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  shop.Do([&] { Place(shop.pump.Find("Nut.1"), 12, 0, 0); });
  shop.Open(shop.plant);
  shop.OpenWindow();
  shop.pump.Undo();
  EXPECT_EQ(shop.window->Scene(), before);
}

TEST(WindowSequences, APartThatWasMovedBeforeItWasLoadedIsStillDrawnAfterTheUndo) {
  Shop shop(kCacheAndWindow);
  shop.Do([&] { Place(shop.pump.Find("Nut.1"), 12, 0, 0); });
  shop.Switch(shop.line.Root(), "ProdMode");
  shop.pump.Undo();
  ExpectFreshWindow(shop);
}

}  // namespace
