#pragma once

/// A direction or a displacement in space.
class KIVMathVector {
 public:
  constexpr KIVMathVector(double x = 0, double y = 0, double z = 0) : x_(x), y_(y), z_(z) {}

  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  constexpr double GetZ() const { return z_; }

  constexpr KIVMathVector operator+(const KIVMathVector& b) const {
    return {x_ + b.x_, y_ + b.y_, z_ + b.z_};
  }
  constexpr KIVMathVector operator-(const KIVMathVector& b) const {
    return {x_ - b.x_, y_ - b.y_, z_ - b.z_};
  }
  constexpr KIVMathVector operator-() const { return KIVMathVector() - *this; }
  constexpr KIVMathVector operator*(double factor) const {
    return {x_ * factor, y_ * factor, z_ * factor};
  }
  friend constexpr KIVMathVector operator*(double factor, const KIVMathVector& v) {
    return v * factor;
  }

  /// Dot product.
  constexpr double operator*(const KIVMathVector& b) const {
    return x_ * b.x_ + y_ * b.y_ + z_ * b.z_;
  }
  /// Cross product. It binds weaker than the other operators: write it in parentheses.
  constexpr KIVMathVector operator^(const KIVMathVector& b) const {
    return {y_ * b.z_ - z_ * b.y_, z_ * b.x_ - x_ * b.z_, x_ * b.y_ - y_ * b.x_};
  }

  /// Compares exactly, coordinate by coordinate.
  constexpr bool operator==(const KIVMathVector&) const = default;

 private:
  double x_, y_, z_;
};
