/*
 * Copies a position out as numbers, inverts it and compares it with the identity.
 */
#include "platform/math/KIVMathTransformation.h"

#include <algorithm>
#include <cmath>

namespace {

// Checks each coordinate by itself, not the distance. An undefined coordinate fails, since
// comparisons with NaN are false.
bool IsWithin(const KIVMathVector& a, const KIVMathVector& b, double tolerance) {
  const KIVMathVector gap = a - b;
  return std::abs(gap.GetX()) <= tolerance && std::abs(gap.GetY()) <= tolerance &&
         std::abs(gap.GetZ()) <= tolerance;
}

}  // namespace

void KIVMathTransformation::GetCoef(double* coefficients, int count) const {
  KIVMathVector x, y, z;
  m_matrix.GetColumns(x, y, z);
  const KIVMathVector& t = m_translation;
  const double all[kCoefficients] = {x.GetX(), x.GetY(), x.GetZ(), y.GetX(), y.GetY(), y.GetZ(),
                                     z.GetX(), z.GetY(), z.GetZ(), t.GetX(), t.GetY(), t.GetZ()};
  // A negative count copies nothing, and 13 copies twelve.
  std::copy_n(all, std::clamp(count, 0, kCoefficients), coefficients);
}

HRESULT KIVMathTransformation::Inverse(KIVMathTransformation& out) const {
  KIVMath3x3Matrix inverse;
  if (!m_matrix.Inverse(inverse)) return E_FAIL;
  // From q = M * p + t follows p = inverse * q - inverse * t, hence the negated, turned
  // translation.
  out = {inverse, -(inverse * m_translation)};
  return S_OK;
}

int KIVMathTransformation::IsIdentity() const {
  constexpr double kAngular = 1e-9, kLinear = 1e-6;
  KIVMathVector x, y, z;
  m_matrix.GetColumns(x, y, z);
  return IsWithin(x, {1, 0, 0}, kAngular) && IsWithin(y, {0, 1, 0}, kAngular) &&
         IsWithin(z, {0, 0, 1}, kAngular) && IsWithin(m_translation, {}, kLinear);
}
