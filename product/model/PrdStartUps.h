#pragma once

// How the extensions of a product container reach the catalog.

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVSessionState.h"

KIV_DECLARE(KIVICatalogManager)

/// Opens "ProductModel.feat", and fills KIVPrdModelAccess from it unless another document has done
/// so. Call it once for each document.
void PrdOpenModelCatalog(const KIVICatalogManager_var& catalogs);

/// The start-up of this name in the catalog. Never empty: a missing one raises "ProductERR_910".
KIVISpecObject_var RetrieveStartUp(const KIVUnicodeString& name);

/// The start-up for one of the constants of PrdStartUpNames.h. It is searched once in a session.
template <const KIVUnicodeString& name>
const KIVISpecObject_var& PrdStartUp() {
  struct Cached {
    KIVISpecObject_var startUp;
  };
  KIVISpecObject_var& startUp = KIVSessionState<Cached>().startUp;
  if (!startUp) startUp = RetrieveStartUp(name);
  return startUp;
}
