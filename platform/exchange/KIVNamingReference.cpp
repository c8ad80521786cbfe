/*
 * Defines the class data of KIVNamingReference, an implementation directly under KIVBaseUnknown.
 */
#include "platform/exchange/KIVNamingReference.h"

KIV_DEFINE_CLASS(KIVNamingReference, KIVBaseUnknown, KIVImplementation)
