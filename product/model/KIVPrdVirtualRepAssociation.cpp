/*
 * Registers the class with its base, as an implementation without an extended type.
 */
#include "product/model/KIVPrdVirtualRepAssociation.h"

KIV_DEFINE_CLASS(KIVPrdVirtualRepAssociation, KIVBaseUnknown, KIVImplementation)
