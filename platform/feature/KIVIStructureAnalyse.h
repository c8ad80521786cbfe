#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Tells what depends on a feature, and would suffer from its removal.
KIV_INTERFACE(KIVIStructureAnalyse, "")
class KIVIStructureAnalyse : public virtual KIVBaseUnknown {
 public:
  virtual void Reserved0() = 0;
  virtual void Reserved1() = 0;
  /// Adds the dependents that answer the interface to `list`, which the caller deletes.
  virtual void ListDependents(const char* interfaceName, KIVListValKIVBaseUnknown_var*& list) = 0;
  /// The same as ListDependents.
  virtual void ListDependents2(const char* interfaceName, KIVListValKIVBaseUnknown_var*& list) = 0;
};
