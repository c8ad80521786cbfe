#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// A value that can be read in several forms. Every parameter is one.
KIV_INTERFACE(KIVIValue, "")
class KIVIValue : public virtual KIVBaseUnknown {
 public:
  /// The object held, such as a product; empty for other values.
  virtual KIVBaseUnknown_var AsObject() = 0;
  /// As shown to the user: a text without quotes, a dimension in its display unit ("25mm"), a
  /// Boolean as "true" or "false". Empty when unset.
  virtual KIVUnicodeString AsString() = 0;
  /// A real loses its fraction, a Boolean is 0 or 1; 0 for what is no number.
  virtual int AsInteger() = 0;
  /// In internal units: millimetres, radians, kilograms. 0 for what is no number.
  virtual double AsReal() = 0;
};
