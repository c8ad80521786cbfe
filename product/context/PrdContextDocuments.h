#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// The document (borrowed) of a product's context `n`, counted from 1; null when there is none.
KIVDocument* GetDocumentPointedByNthCtxRepo(int n, KIVBaseUnknown* product);

/// From now on each open ends with the resolution of the inputs that it has brought together with
/// their context: only a resolved input follows renames. May be called again, and during an open.
void PrdResolveInputsAfterOpens();
