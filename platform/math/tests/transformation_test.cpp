/*
 * Checks how positions are combined, stored and inverted, and how a distorted matrix is brought
 * back to the nearest isometry. Computed positions are compared through AreAlike, because rounding
 * rules out exact equality.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/math/KIVMathTransformation.h"

namespace {

KIVMath3x3Matrix TurnAboutZ(double angle) {
  return {{std::cos(angle), std::sin(angle), 0}, {-std::sin(angle), std::cos(angle), 0}, {0, 0, 1}};
}

// If both are the same position, the inverse of one times the other is the identity. A singular
// first argument counts as different.
bool AreAlike(const KIVMathTransformation& a, const KIVMathTransformation& b) {
  KIVMathTransformation inverse;
  return SUCCEEDED(a.Inverse(inverse)) && (inverse * b).IsIdentity();
}

TEST(KIVMathTransformation, AppliesTheChildFirstAndKeepsTheStoredOrder) {
  const KIVMathTransformation father({{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}, {100, 0, 0});
  const KIVMathTransformation child({}, {10, 0, 5});
  // One element more than a position has: it must stay 0 although 13 are asked for.
  std::array<double, 13> seen{};
  (father * child).GetCoef(seen.data(), 13);
  // The father turns the child's (10, 0, 5) into (0, 10, 5) and then adds (100, 0, 0).
  EXPECT_EQ(seen, (std::array<double, 13>{0, 1, 0, -1, 0, 0, 0, 0, 1, 100, 10, 5, 0}));
  EXPECT_EQ(KIVMathTransformation(seen.data()), father * child);
}

TEST(KIVMathTransformation, InverseUndoesItWithinTheTolerance) {
  const KIVMathTransformation place(TurnAboutZ(0.7), {1234.5, -6789, 0.1});
  EXPECT_TRUE(AreAlike(place, place));
  // Both shifts lie just above the limits of IsIdentity: 1e-5 against 1e-6 here, and 1e-8 against
  // 1e-9 for the angle below.
  EXPECT_FALSE(AreAlike(place, place * KIVMathTransformation({}, {0, 0, 1e-5})));
  EXPECT_FALSE(AreAlike(place, place * KIVMathTransformation(TurnAboutZ(1e-8), {})));
}

TEST(KIVMath3x3Matrix, NearestIsometryDropsScaleAndKeepsHandedness) {
  const KIVMath3x3Matrix turn = TurnAboutZ(0.3), mirror({1, 0, 0}, {0, 1, 0}, {0, 0, -1});
  for (const KIVMath3x3Matrix& isometry : {turn, turn * mirror}) {
    for (const double scale : {1e-6, 1.001, 5e6}) {
      // Multiplying from the right stretches the columns but keeps them perpendicular, so the
      // isometry itself is the nearest one.
      const KIVMath3x3Matrix stretched =
          isometry * KIVMath3x3Matrix({scale, 0, 0}, {0, 2 * scale, 0}, {0, 0, scale});
      KIVMath3x3Matrix nearest;
      EXPECT_FALSE(stretched.IsIsometry());
      ASSERT_TRUE(stretched.MakeIsometry(nearest));
      EXPECT_TRUE(AreAlike({nearest, {}}, {isometry, {}}));
    }
  }
}

TEST(KIVMath3x3Matrix, FlatOrMeaninglessOnesHaveNoInverseAndNoIsometry) {
  const KIVMathVector x(1, 0, 0), y(0, 1, 0);
  // The third column is zero, in the plane of the others, undefined or infinite.
  for (const KIVMathVector& z : {KIVMathVector(), x + y, {0, 0, NAN}, {0, 0, INFINITY}}) {
    KIVMath3x3Matrix nearest;
    KIVMathTransformation inverse;
    EXPECT_FALSE(KIVMath3x3Matrix(x, y, z).MakeIsometry(nearest));
    EXPECT_EQ(KIVMathTransformation({x, y, z}, x).Inverse(inverse), E_FAIL);
    EXPECT_EQ(inverse, KIVMathTransformation());
  }
}

}  // namespace
