#include "platform/math/KIVMath3x3Matrix.h"

#include <cmath>

namespace {

constexpr double kTolerance = 1e-12;

double Length(const KIVMathVector& v) { return std::sqrt(v * v); }

bool IsNear(double value, double wanted) { return std::abs(value - wanted) <= kTolerance; }

}  // namespace

KIVMath3x3Matrix KIVMath3x3Matrix::Transposed() const {
  return {{m_c1.GetX(), m_c2.GetX(), m_c3.GetX()},
          {m_c1.GetY(), m_c2.GetY(), m_c3.GetY()},
          {m_c1.GetZ(), m_c2.GetZ(), m_c3.GetZ()}};
}

int KIVMath3x3Matrix::Inverse(KIVMath3x3Matrix& inverse) const {
  // The volume is compared with the product of the columns' lengths, so that a matrix with small
  // numbers is not taken for a singular one.
  const double volume = m_c1 * (m_c2 ^ m_c3);
  const double box = Length(m_c1) * Length(m_c2) * Length(m_c3);
  if (!std::isnormal(volume) || std::abs(volume) <= kTolerance * box) return 0;

  const double scale = 1 / volume;
  inverse = KIVMath3x3Matrix((m_c2 ^ m_c3) * scale, (m_c3 ^ m_c1) * scale, (m_c1 ^ m_c2) * scale)
                .Transposed();
  return 1;
}

int KIVMath3x3Matrix::IsIsometry() const {
  return IsNear(m_c1 * m_c1, 1) && IsNear(m_c2 * m_c2, 1) && IsNear(m_c3 * m_c3, 1) &&
         IsNear(m_c1 * m_c2, 0) && IsNear(m_c2 * m_c3, 0) && IsNear(m_c3 * m_c1, 0);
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
    m = {(m.m_c1 + other.m_c1) * 0.5, (m.m_c2 + other.m_c2) * 0.5, (m.m_c3 + other.m_c3) * 0.5};
  }
  return 0;
}
