#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_INTERFACE(KIVICkeUnit, "")
class KIVICkeUnit : public virtual KIVBaseUnknown {
 public:
  /// "mm", "deg", "kg".
  virtual KIVUnicodeString Symbol() = 0;
  /// A value in internal units, expressed in this unit.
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

  /// Writes a number that is expressed in the unit already, with at most 15 digits and a point as
  /// decimal sign in every locale. The unit may be empty.
  static KIVUnicodeString DoubleToString(double value, const KIVICkeUnit_var& unit,
                                         int mode = NumberOnly);
};
