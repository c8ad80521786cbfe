#include "platform/math/KIVMath3x3Matrix.h"

#include <cmath>

namespace {

constexpr double kTolerance = 1e-12;

double Length(const KIVMathVector& v) { return std::sqrt(v * v); }

bool IsNear(double value, double wanted) { return std::abs(value - wanted) <= kTolerance; }

}  // namespace

KIVMath3x3Matrix KIVMath3x3Matrix::Transposed() const {
  return {{c1_.GetX(), c2_.GetX(), c3_.GetX()},
          {c1_.GetY(), c2_.GetY(), c3_.GetY()},
          {c1_.GetZ(), c2_.GetZ(), c3_.GetZ()}};
}

int KIVMath3x3Matrix::Inverse(KIVMath3x3Matrix& inverse) const {
  // The volume is compared with the product of the columns' lengths, so that a matrix with small
  // numbers is not taken for a singular one.
  const double volume = c1_ * (c2_ ^ c3_);
  const double box = Length(c1_) * Length(c2_) * Length(c3_);
  if (!std::isnormal(volume) || std::abs(volume) <= kTolerance * box) return 0;

  const double scale = 1 / volume;
  inverse =
      KIVMath3x3Matrix((c2_ ^ c3_) * scale, (c3_ ^ c1_) * scale, (c1_ ^ c2_) * scale).Transposed();
  return 1;
}

int KIVMath3x3Matrix::IsIsometry() const {
  return IsNear(c1_ * c1_, 1) && IsNear(c2_ * c2_, 1) && IsNear(c3_ * c3_, 1) &&
         IsNear(c1_ * c2_, 0) && IsNear(c2_ * c3_, 0) && IsNear(c3_ * c1_, 0);
}

// Polar decomposition by Newton's method: the mean of a matrix and its transposed inverse is nearer
// to the isometry than the matrix. As long as the scale is far from 1, each step halves it; near 1,
// each step doubles the number of correct digits.
int KIVMath3x3Matrix::MakeIsometry(KIVMath3x3Matrix& nearest) const {
  constexpr int kMostSteps = 1100;  // halves the largest double down to 1
  KIVMath3x3Matrix m = *this;
  for (int step = 0; step < kMostSteps; ++step) {
    if (m.IsIsometry()) {
      nearest = m;
      return 1;
    }
    KIVMath3x3Matrix other;
    if (!m.Transposed().Inverse(other)) return 0;
    m = {(m.c1_ + other.c1_) * 0.5, (m.c2_ + other.c2_) * 0.5, (m.c3_ + other.c3_) * 0.5};
  }
  return 0;
}
