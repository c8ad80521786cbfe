#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVIConnector;
class KIVIDocId;
KIV_DECLARE(KIVITechnoLinkable)

/// What the input of a connection offers beyond KIVIPrdContextInput.
KIV_INTERFACE(KIVIPrdInput, "{B2F572AA-F257-11D6-BEB8-0002B341DD3A}")
class KIVIPrdInput : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT WhichLinkType(KIVPrdLinkType& type) = 0;

  /// Whether the target is a publication. Read `publish`: the returned code is always E_FAIL.
  virtual HRESULT IsPublish(unsigned char& publish) = 0;

  /// The public name of the target. E_FAIL when the target is no publication.
  virtual HRESULT GetPublishName(KIVUnicodeString& name) = 0;

  /// Makes the root product of this open document the context. Returns E_FAIL even when this has
  /// worked.
  virtual HRESULT SetNewProd(KIVIDocId* id) = 0;

  /// The object at the end of the path that the input stores, and the steps that lead there. The
  /// caller releases the object and the steps.
  virtual HRESULT GetTechObject(IUnknown*& object, KIVListPtrKIVITechnoLinkable& steps) = 0;

  /// The connector at which the path of the input ends. E_FAIL when it ends at none.
  virtual HRESULT GetConnectorWhenNotAPub(KIVIConnector*& connector) = 0;
};
