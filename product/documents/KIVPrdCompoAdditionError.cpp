#include "product/documents/KIVPrdCompoAdditionError.h"

KIV_DEFINE_CLASS(KIVPrdCompoAdditionError, KIVBaseUnknown, KIVImplementation)
