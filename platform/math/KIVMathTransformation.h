#pragma once

#include "platform/math/KIVMath3x3Matrix.h"
#include "platform/system/KIVBaseUnknown.h"

/// The position of a component: a matrix, then a translation. A plain value.
class KIVMathTransformation {
 public:
  /// A position is stored as this many numbers: three column vectors, then the translation.
  static constexpr int kCoefficients = 12;

  /// The identity.
  constexpr KIVMathTransformation() = default;
  constexpr KIVMathTransformation(const KIVMath3x3Matrix& matrix, const KIVMathVector& translation)
      : m_matrix(matrix), m_translation(translation) {}
  explicit constexpr KIVMathTransformation(const double* c)
      : m_matrix({c[0], c[1], c[2]}, {c[3], c[4], c[5]}, {c[6], c[7], c[8]}),
        m_translation(c[9], c[10], c[11]) {}

  /// Writes the first `count` coefficients, twelve at most.
  void GetCoef(double* coefficients, int count = kCoefficients) const;
  constexpr void SetCoef(const double* coefficients) {
    *this = KIVMathTransformation(coefficients);
  }

  constexpr void GetMatrix(KIVMath3x3Matrix& matrix) const { matrix = m_matrix; }
  constexpr void SetMatrix(const KIVMath3x3Matrix& matrix) { m_matrix = matrix; }
  constexpr void GetVector(KIVMathVector& translation) const { translation = m_translation; }

  /// Moves a point.
  constexpr KIVMathVector operator*(const KIVMathVector& point) const {
    return m_matrix * point + m_translation;
  }
  /// `a * b` moves by `b` first, then by `a`. So the father's position times the child's places the
  /// child.
  constexpr KIVMathTransformation operator*(const KIVMathTransformation& b) const {
    return {m_matrix * b.m_matrix, *this * b.m_translation};
  }
  /// Compares exactly. To compare computed positions, multiply the inverse of one with the other,
  /// and ask `IsIdentity`.
  constexpr bool operator==(const KIVMathTransformation&) const = default;

  /// Gives the inverse. E_FAIL, and `out` unchanged, for a singular matrix.
  HRESULT Inverse(KIVMathTransformation& out) const;
  /// 1 for the identity, within 1e-9 for the matrix and 1e-6 for the translation.
  int IsIdentity() const;

 private:
  KIVMath3x3Matrix m_matrix;
  KIVMathVector m_translation;
};
