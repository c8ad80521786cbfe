/*
 * Registers two adapter classes with the object system and holds no behaviour of its own.
 */
#include "product/tree/KIVPrd3DGeoVisuProviderAdapter.h"
#include "product/tree/KIVPrdUIActivateProviderAdapter.h"

KIV_DEFINE_CLASS(KIVPrd3DGeoVisuProviderAdapter, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdUIActivateProviderAdapter, KIVBaseUnknown, KIVImplementation)
