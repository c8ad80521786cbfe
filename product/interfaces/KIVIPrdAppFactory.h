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

  /// The object at which `pointing` should point in order to reach `pointed`. S_FALSE when there is
  /// none.
  virtual HRESULT GetPublicationOrConnector(KIVBaseUnknown* pointing, KIVILinkableObject* pointed,
                                            KIVBaseUnknown_var& target) = 0;

  /// Fills the list with the objects that point at `object`. The former content is removed. Links
  /// of an assembly below the root are found once somebody has read where they lead there.
  virtual HRESULT ListInverseLinks(const KIVBaseUnknown_var& object,
                                   KIVListValKIVBaseUnknown_var& pointing) = 0;
};
