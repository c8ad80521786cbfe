#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVISpecObject)

/// The features that a feature holds. Products decide for themselves what these are; every other
/// feature answers with what it owns. Positions count from 1.
KIV_INTERFACE(KIVIDescendants, "")
class KIVIDescendants : public virtual KIVBaseUnknown {
 public:
  /// Products refuse these three with an input error.
  virtual void Reserved0() = 0;
  virtual void Reserved1() = 0;
  virtual void Reserved2() = 0;

  virtual void RemoveChild(const KIVISpecObject_var& child) = 0;
  /// The position of a child; 0 when the feature is none.
  virtual int GetChildPosition(const KIVISpecObject_var& child) = 0;
  virtual void InsertChild(const KIVISpecObject_var& child, int position) = 0;
  /// Empty when there is no such position.
  virtual KIVISpecObject_var GetChildAtPosition(int position) = 0;
  virtual int GetChildrenCount() = 0;
  /// Appends the children that answer the interface.
  virtual void GetDirectChildren(const char* interfaceName,
                                 KIVListValKIVISpecObject_var& children) = 0;
  /// Appends the features at every level below this one that answer the interface.
  virtual void GetAllChildren(const char* interfaceName,
                              KIVListValKIVISpecObject_var& children) = 0;
};
