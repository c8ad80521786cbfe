#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The objects that point at a virtual connector, each with the time stamp that the connector's
/// geometry had when the object was last updated. Indexes count from 1; an unknown index or object
/// gives E_FAIL.
KIV_INTERFACE(KIVIDatedInverseLinks, "{44C483AA-45E8-4925-B690-9C5FDD3F8C48}")
class KIVIDatedInverseLinks : public virtual KIVBaseUnknown {
 public:
  virtual unsigned char HasInverseLink(const KIVBaseUnknown_var& object) = 0;

  /// Adds an object with its time stamp. S_FALSE when the object is in the list already; it keeps
  /// its former stamp. E_FAIL for an empty handle.
  virtual HRESULT AddInverseLink(const KIVBaseUnknown_var& object, int stamp) = 0;
  virtual HRESULT RemoveInverseLink(const KIVBaseUnknown_var& object) = 0;
  virtual HRESULT GetInverseLink(int index, KIVBaseUnknown_var& object) = 0;

  /// Appends the objects to the list, which must exist. S_FALSE when the list stays empty.
  virtual HRESULT ListInverseLinks(KIVListValKIVBaseUnknown_var*& list) = 0;

  virtual HRESULT RemoveAllInverseLinks() = 0;
  virtual int GetInverseLinkCount() = 0;
  virtual HRESULT GetStamp(int index, int& stamp) = 0;
  virtual HRESULT GetStamp(const KIVBaseUnknown_var& object, int& stamp) = 0;
  virtual HRESULT SetStamp(int index, const int& stamp) = 0;
  virtual HRESULT SetStamp(const KIVBaseUnknown_var& object, const int& stamp) = 0;
};
