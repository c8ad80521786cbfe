/*
 * Registers an implementation class on top of KIVBaseUnknown, with no further behaviour.
 */
#include "product/documents/KIVPrdQOZFNXUserExit.h"

KIV_DEFINE_CLASS(KIVPrdQOZFNXUserExit, KIVBaseUnknown, KIVImplementation)
