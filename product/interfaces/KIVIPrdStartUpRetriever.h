#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// The start-ups of the catalog "ProductModel.feat" from which KIVIAsmPiecesFactory makes features;
/// answered by a product container. A start-up that the catalog lacks raises "ProductERR_910".
KIV_INTERFACE(KIVIPrdStartUpRetriever, "")
class KIVIPrdStartUpRetriever : public virtual KIVBaseUnknown {
 public:
  virtual KIVISpecObject_var GetAsmProductStartUp() = 0;
  virtual KIVISpecObject_var GetConnectionStartUp() = 0;
  virtual KIVISpecObject_var GetConnectorStartUp() = 0;
  virtual KIVISpecObject_var GetConnectorsFamilyStartUp() = 0;
  virtual KIVISpecObject_var GetDisciplineStartUp() = 0;
  virtual KIVISpecObject_var GetGeometryStartUp() = 0;
  virtual KIVISpecObject_var GetBagRepStartUp() = 0;
  virtual KIVISpecObject_var GetRepStartUp() = 0;
  virtual KIVISpecObject_var GetCtxInputStartUp() = 0;
  virtual KIVISpecObject_var GetInputStartUp() = 0;
  virtual KIVISpecObject_var GetCtxRepositoryStartUp() = 0;
  virtual KIVISpecObject_var GetPrdConnectionStartUp() = 0;
  virtual KIVISpecObject_var GetPrdLinkStartUp() = 0;
  virtual KIVISpecObject_var GetCxLinkStartUp() = 0;
  virtual KIVISpecObject_var GetCxLinksStartUp() = 0;
};
