#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;

/// Makes a product of the document its root and removes the old root. 0 when done. Refused,
/// with nothing changed, while the old root has components or instances.
int PrdReplaceRoot(KIVDocument* document, const KIVIProduct_var& newRoot);
