/*
 * Defines the adapter's class; its methods are inline in the header.
 */
#include "product/tree/KIVCustoIconProductAdapter.h"

KIV_DEFINE_CLASS(KIVCustoIconProductAdapter, KIVBaseUnknown, KIVDataExtension)
