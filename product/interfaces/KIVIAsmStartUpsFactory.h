#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// The start-ups of the catalog "ProductModel.feat", the features from which others are made. For
/// applications that derive features of their own from them; answered by a product container. A
/// start-up that the catalog lacks raises "ProductERR_910".
KIV_INTERFACE(KIVIAsmStartUpsFactory, "")
class KIVIAsmStartUpsFactory : public virtual KIVBaseUnknown {
 public:
  /// The start-up "PRODUCT". Assemblies and their components are made from that of
  /// GetAsmProductStartUp.
  virtual HRESULT GetProductStartUp(KIVISpecObject_var& startUp) = 0;

  virtual KIVISpecObject_var GetAsmProductStartUp() = 0;
  virtual KIVISpecObject_var GetDisciplineStartUp() = 0;
  virtual KIVISpecObject_var GetGeometryStartUp() = 0;
  virtual KIVISpecObject_var GetConnectionStartUp() = 0;
  virtual KIVISpecObject_var GetConnectorStartUp() = 0;
  virtual KIVISpecObject_var GetConnectorsFamilyStartUp() = 0;
  virtual KIVISpecObject_var GetBagRepStartUp() = 0;
  virtual KIVISpecObject_var GetRepStartUp() = 0;
  virtual KIVISpecObject_var GetPublicationStartUp() = 0;
  virtual HRESULT GetCtxInputStartUp(KIVISpecObject*& startUp) = 0;
  virtual HRESULT GetCtxRepositoryStartUp(KIVISpecObject*& startUp) = 0;
  virtual KIVISpecObject_var GetPrdConnectionStartUp() = 0;
  virtual KIVISpecObject_var GetCxManagerStartUp() = 0;
  virtual KIVISpecObject_var GetLinkManagerStartUp() = 0;
  virtual KIVISpecObject_var GetPrdLinkStartUp() = 0;
};
