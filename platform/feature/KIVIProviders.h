#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The objects through which applications take part in the work on a document, kept by the
/// interface that they provide. Answered by every document.
KIV_INTERFACE(KIVIProviders, "")
class KIVIProviders : public virtual KIVBaseUnknown {
 public:
  /// Takes its own reference. An interface has at most one provider of each class.
  virtual HRESULT AddProvider(const IID& iid, KIVBaseUnknown* provider) = 0;
  virtual HRESULT RemoveProvider(const IID& iid, KIVBaseUnknown* provider) = 0;
  /// A new list, in the order in which the providers are to be asked; E_FAIL when there is none.
  /// The providers are borrowed, and one that is asked may remove others: hold all of them before
  /// you ask the first.
  virtual HRESULT ListProviders(const IID& iid, KIVListPtrKIVBaseUnknown*& providers) = 0;
};
