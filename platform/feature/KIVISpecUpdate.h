#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An object that can be out of date: connectors, families, publications, links, inputs, shapes.
/// Products and disciplines do not answer it; a program that collects stamps through this interface
/// takes them as up to date and without a stamp.
KIV_INTERFACE(KIVISpecUpdate, "")
class KIVISpecUpdate : public virtual KIVBaseUnknown {
 public:
  /// Brings the object up to date. 0 when done, also when the target of the object is removed, so
  /// that the object stays out of date. May throw.
  virtual int Update(const KIVBaseUnknown_var& domain) = 0;
  virtual unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) = 0;
  virtual void SetUpToDate(unsigned char upToDate) = 0;
  /// Grows with each update that had something to do.
  virtual int GetUpdateStamp() = 0;
  /// Whether updates leave the object out.
  virtual int IsInactive() = 0;
};
