/*
 * Checks when the update stamp of a drawing changes: after a change anywhere below the product,
 * but just as far up as the requested level reaches. Two tests drive the clock by hand: they read
 * stamps, move the clock on, make one change and read again. StampsOf asks in four forms at once,
 * so that each change is held against each form.
 */
#include <gtest/gtest.h>

#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVTime.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/model/PrdTimeStamps.h"
#include "product/testing/TestAssembly.h"

namespace {

constexpr unsigned char kNo = 0;

/// Line: Pump.1, Pump.2. Pump: Bolt.1.
struct Drawn {
  Drawn() {
    TestAssembly::Add(pump.Root(), bolt);
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), pump);
  }

  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  // Must stay below bolt, since members are initialised in the order of their declaration.
  const KIVISpecObject_var shape = bolt.AddBox(1, 1, 5);
};

std::vector<unsigned> StampsOf(const KIVIProduct_var& product) {
  return {PrdGetUpdateStampForDrawing(product, kNo, kNo),
          PrdGetUpdateStampForDrawing(product, 0, kNo),
          PrdGetUpdateStampForDrawing(product, PrdStampRepresentations, kNo, kNo),
          PrdGetUpdateStampForDrawingFromDatabase(product, 0, kNo)};
}

TEST(DrawingStamp, ChangesInEveryFormWithAChangeDeepInTheStructure) {
  long long now = 1'000'000;
  // The clock reads the local variable by reference, so adding to it moves the time; the reset at
  // the end must come before the variable goes out of scope.
  KIVSetClock([&] { return now; });
  const Drawn f;
  // A stamp that is ahead of the clock hides no other.
  Must(KIVSpecSetTimeStamp(KIVISpecObject_var(f.line.Root()), now * 2));
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"move", [&] { Place(f.pump.Find("Bolt.1"), 1, 0, 0); }},
      {"move in a flexible one", [&] { Place(f.line.Find("Pump.1/Bolt.1"), 2, 0, 0); }},
      {"move there again", [&] { Place(f.line.Find("Pump.1/Bolt.1"), 3, 0, 0); }},
      {"add", [&] { TestAssembly::Add(f.pump.Root(), f.bolt); }},
      {"shape",
       [&] {
         KIVISpecObject_var(f.bolt.Root())->IsUpToDate();
         f.shape->SetUpToDate(0);
         KIVISpecObject_var(f.bolt.Root())->Update();
       }},
  };
  for (const auto& [what, change] : changes) {
    const std::vector<unsigned> before = StampsOf(f.line.Root());
    now += 100;
    // Time alone must not alter a stamp: the clock has moved by 100, the model has not.
    EXPECT_EQ(StampsOf(f.line.Root()), before);
    change();
    const std::vector<unsigned> after = StampsOf(f.line.Root());
    for (std::size_t form = 0; form < after.size(); ++form) {
      EXPECT_NE(after[form], before[form]) << what << ", form " << form;
    }
  }
  KIVSetClock({});
}

TEST(DrawingStamp, CountsThePositionsThatTheLevelNames) {
  long long now = 1'000'000;
  KIVSetClock([&] { return now; });
  const Drawn f;
  const KIVIProduct_var occurrence = f.line.Find("Pump.1/Bolt.1");
  // Answers with the digits of the levels whose stamp changed: "12" means that levels 1 and 2 did,
  // and 0 and 3 did not.
  const auto levelsChangedBy = [&](const KIVIProduct_var& moved) {
    unsigned before[4];
    for (int level = 0; level < 4; ++level) {
      before[level] = PrdGetUpdateStampForDrawing(occurrence, level, kNo);
    }
    now += 100;
    Place(moved, 1, 0, 0);
    std::string changed;
    for (int level = 0; level < 4; ++level) {
      if (PrdGetUpdateStampForDrawing(occurrence, level, kNo) != before[level])
        changed += '0' + level;
    }
    return changed;
  };
  Place(f.pump.Find("Bolt.1"), 2, 0, 0);
  EXPECT_EQ(levelsChangedBy(f.pump.Find("Bolt.1")), "12");
  // Pump.1 lies on the path to the occurrence but above the bolt, so level 1 no longer notices it.
  // Pump.2 is not on that path and changes nothing.
  EXPECT_EQ(levelsChangedBy(f.line.Find("Pump.1")), "2");
  EXPECT_EQ(levelsChangedBy(f.line.Find("Pump.2")), "");
  KIVSetClock({});
}

TEST(DrawingStamp, OfAHiddenProductIsZeroWhenItGoesByRepresentations) {
  const Drawn f;
  const KIVIProduct_var pump = f.line.Find("Pump.1");
  EXPECT_NE(PrdGetUpdateStampForDrawing(pump, PrdStampRepresentations, 1, kNo), 0u);
  KIVVisPropertiesValues hidden;
  hidden.SetShowAttr(KIVHidden);
  Must(KIVIVisProperties_var(pump)->SetPropertiesAtt(hidden, KIVVisShow, KIVVisGlobal));
  // Hiding is the sole difference from the call above, which gave a stamp other than zero.
  EXPECT_EQ(PrdGetUpdateStampForDrawing(pump, PrdStampRepresentations, 1, kNo), 0u);
  EXPECT_EQ(StampsOf(nullptr), std::vector<unsigned>(4, 0));
}

}  // namespace
