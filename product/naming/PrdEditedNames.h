#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVICkeParm)

/// The user can also edit a part number or an instance name as a parameter. The name servers and
/// paths do not follow such an edit. Once this was called, the session takes each such edit back
/// and renames the product instead, or tells the user why it cannot. After an edit of any other
/// property, the tree nodes of the product are redrawn. Call it for each container that has a
/// product.
void PrdWatchEditedNames(const KIVIProduct_var& product);

/// Writes an instance name through its parameter. The caller has told the name server already.
HRESULT PrdWriteInstanceName(const KIVICkeParm_var& parameter, const KIVUnicodeString& name);
