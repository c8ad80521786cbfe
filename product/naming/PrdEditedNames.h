#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVICkeParm)

/// A part number or an instance name can also be edited as a parameter, which passes by the name
/// servers and the paths. From the first call on, the session takes each such edit back and renames
/// the product instead, or tells the user why not. An edit of any other property, whoever makes it,
/// has the nodes of the product drawn again. Done for every container that has a product.
void PrdWatchEditedNames(const KIVIProduct_var& product);

/// Writes an instance name through its parameter, for whoever has told the name server already.
HRESULT PrdWriteInstanceName(const KIVICkeParm_var& parameter, const KIVUnicodeString& name);
