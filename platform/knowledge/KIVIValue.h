#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// A value that can be read in several forms. Every parameter is one.
KIV_INTERFACE(KIVIValue, "")
class KIVIValue : public virtual KIVBaseUnknown {
 public:
  /// The object that the value holds, such as a product; empty for other values.
  virtual KIVBaseUnknown_var AsObject() = 0;
  /// The value as the user sees it: a text without quotes, a dimension in its display unit
  /// ("25mm"), a Boolean as "true" or "false". Empty when there is no value.
  virtual KIVUnicodeString AsString() = 0;
  /// The value as an integer: a real without its fraction, a Boolean as 0 or 1, others as 0.
  virtual int AsInteger() = 0;
  /// The value as a number in internal units: millimetres, radians, kilograms. 0 when it is no
  /// number.
  virtual double AsReal() = 0;
};
