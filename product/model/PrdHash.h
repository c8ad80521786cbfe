#pragma once

// Hash and compare functions for KIVHashTable. Two interfaces of one component are the same
// element. Records are the same when they are about the same product or connector. A comparison
// returns 0 for equal elements. A null element is written to the session's log and gives 0;
// KIVPrdRepCompare gives -1.

#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVHashTable.h"
#include "product/interfaces/KIVIProduct.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVPrdVirtualRepAssociation)
class KIVPrdPartInstanceTSAssociation;

/// A reference product with its work mode before and after a change.
struct KIVPrdRefProductForModeChange {
  KIVIProduct_var product;
  KIVUnicodeString before;
  KIVUnicodeString after;
};
using KIVHashTabKIVPrdRefProductForModeChange = KIVHashTable<KIVPrdRefProductForModeChange>;

/// A connector with the work modes of its product before and after a change.
struct KIVPrdCtorForModeChange {
  KIVIConnector_var connector;
  KIVUnicodeString before;
  KIVUnicodeString after;
};

unsigned KIVPrdHashProduct(KIVIProduct*);
int KIVPrdCompareProduct(KIVIProduct*, KIVIProduct*);

unsigned KIVPrdRepHash(KIVIPrdRepresentation*);
int KIVPrdRepCompare(KIVIPrdRepresentation*, KIVIPrdRepresentation*);

unsigned KIVPrdHashConnector(KIVIConnector*);
int KIVPrdCompareConnector(KIVIConnector*, KIVIConnector*);

unsigned KIVPrdHashCtorForModeChange(KIVPrdCtorForModeChange*);
int KIVPrdCompareCtorForModeChange(KIVPrdCtorForModeChange*, KIVPrdCtorForModeChange*);

unsigned KIVPrdHashRefProdForModeChange(KIVPrdRefProductForModeChange*);
int KIVPrdCompareRefProdForModeChange(KIVPrdRefProductForModeChange*,
                                      KIVPrdRefProductForModeChange*);

unsigned KIVPrdHashPartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation*);
int KIVPrdComparePartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation*,
                                           KIVPrdPartInstanceTSAssociation*);

unsigned KIVPrdHashPrdVirtualRep(KIVPrdVirtualRepAssociation*);
int KIVPrdComparePrdVirtualRep(KIVPrdVirtualRepAssociation*, KIVPrdVirtualRepAssociation*);
