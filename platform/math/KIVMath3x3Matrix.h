#pragma once

#include "platform/math/KIVMathVector.h"

/// The linear part of a position. Its columns are the images of the three axes.
class KIVMath3x3Matrix {
 public:
  /// The identity.
  constexpr KIVMath3x3Matrix() = default;
  constexpr KIVMath3x3Matrix(const KIVMathVector& c1, const KIVMathVector& c2,
                             const KIVMathVector& c3)
      : m_c1(c1), m_c2(c2), m_c3(c3) {}

  constexpr void GetColumns(KIVMathVector& c1, KIVMathVector& c2, KIVMathVector& c3) const {
    c1 = m_c1;
    c2 = m_c2;
    c3 = m_c3;
  }

  constexpr KIVMathVector operator*(const KIVMathVector& v) const {
    return m_c1 * v.GetX() + m_c2 * v.GetY() + m_c3 * v.GetZ();
  }
  constexpr KIVMath3x3Matrix operator*(const KIVMath3x3Matrix& b) const {
    return {*this * b.m_c1, *this * b.m_c2, *this * b.m_c3};
  }
  constexpr bool operator==(const KIVMath3x3Matrix&) const = default;

  /// Gives the inverse and returns 1. Returns 0, and leaves `inverse` unchanged, for a singular
  /// matrix or one with infinite or undefined entries.
  int Inverse(KIVMath3x3Matrix& inverse) const;

  /// 1 when the columns are orthonormal within 1e-12, mirrored or not. Callers don't correct such a
  /// matrix, so a position that is read and written back keeps its exact bits.
  int IsIsometry() const;
  /// Gives the isometry that is nearest to this matrix, mirrored if this one is, and returns 1.
  /// Returns 0 where `Inverse` does.
  int MakeIsometry(KIVMath3x3Matrix& nearest) const;

 private:
  KIVMath3x3Matrix Transposed() const;

  KIVMathVector m_c1{1, 0, 0}, m_c2{0, 1, 0}, m_c3{0, 0, 1};
};
