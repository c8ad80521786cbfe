#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_INTERFACE(KIVICkeUnit, "")
class KIVICkeUnit : public virtual KIVBaseUnknown {
 public:
  /// The symbol, as "mm", "deg" or "kg".
  virtual KIVUnicodeString Symbol() = 0;
  /// Converts a value from internal units to this unit.
  virtual double Convert(double internal) = 0;
};

/// Answered by the types that have a dimension.
KIV_INTERFACE(KIVICkeMagnitude, "")
class KIVICkeMagnitude : public virtual KIVBaseUnknown {
 public:
  /// The unit in which values are shown.
  virtual KIVICkeUnit_var CurrentUnit() = 0;
};

class KIVCkeNumbersDisplay {
 public:
  enum Mode { WithSymbol = 1, NumberOnly = 2 };

  /// Writes a number, which is in this unit already, with at most 15 digits and a decimal point in
  /// every locale. The unit may be empty.
  static KIVUnicodeString DoubleToString(double value, const KIVICkeUnit_var& unit,
                                         int mode = NumberOnly);
};
