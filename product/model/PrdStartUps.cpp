#include "product/model/PrdStartUps.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVError.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdStartUpNames.h"

void PrdOpenModelCatalog(const KIVICatalogManager_var& catalogs) {
  KIVBaseUnknown_var catalog;
  if (FAILED(catalogs->OpenCatalog(kPrdModelCatalog, "KIVIContainer", catalog.Out()))) return;
  KIVPrdModelAccess::StaticExtract(catalog);
  KIVPrdModelAccess::AddRef();
}

KIVISpecObject_var RetrieveStartUp(const KIVUnicodeString& name) {
  KIVISpecObject_var startUp = KIVOsmSUHandler(name, "", kPrdModelCatalog).RetrieveSU();
  if (!startUp) KIVInternalError("ProductERR_910", "KIVProductErrorCatalog").raise();
  return startUp;
}
