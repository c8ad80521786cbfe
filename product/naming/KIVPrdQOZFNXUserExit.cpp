/*
 * Registers a component class that adds no behaviour of its own.
 */
#include "product/naming/KIVPrdQOZFNXUserExit.h"

KIV_DEFINE_CLASS(KIVPrdQOZFNXUserExit, KIVBaseUnknown, KIVImplementation)
