#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The objects that wait at a product until it publishes the name at which they point. Not stored.
KIV_INTERFACE(KIVIPrdTempoInverseLink, "{02EC7F33-3F71-467D-A9CA-C22F9FF71B01}")
class KIVIPrdTempoInverseLink : public virtual KIVBaseUnknown {
 public:
  /// Each object is kept once; an empty handle is ignored.
  virtual HRESULT AddTempoInverseLink(const KIVBaseUnknown_var& object) = 0;
  virtual HRESULT RemoveTempoInverseLink(const KIVBaseUnknown_var& object) = 0;

  /// A new list; null when there are none.
  virtual KIVListValKIVBaseUnknown_var* GetTempoInverseLinks() = 0;

  /// The position of the object in the list, from 1; 0 when it is not there.
  virtual int IsTempoInverseLink(const KIVBaseUnknown_var& object) = 0;
};
