#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIContainer;
class KIVILinkableObject;
KIV_DECLARE(KIVISpecAttrAccess)

/// Makes links into a product structure for applications. One is made by
/// `KIVInstantiate<KIVIPrdAppFactory>("KIVPrdAppFactory")`.
KIV_INTERFACE(KIVIPrdAppFactory, "")
class KIVIPrdAppFactory : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT CreatePLMPrdLink(KIVIContainer* container, KIVISpecAttrAccess_var& link) = 0;

  /// What `pointing` should point at in order to reach `pointed`; S_FALSE when there is nothing.
  virtual HRESULT GetPublicationOrConnector(KIVBaseUnknown* pointing, KIVILinkableObject* pointed,
                                            KIVBaseUnknown_var& target) = 0;

  /// Replaces the content of the list by the objects that point at the given one.
  virtual HRESULT ListInverseLinks(const KIVBaseUnknown_var& object,
                                   KIVListValKIVBaseUnknown_var& pointing) = 0;
};
