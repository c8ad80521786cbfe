#pragma once

// Components whose documents could not be opened.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVNotification)

/// Searches once more for a document that was not found. Loads nothing.
bool PrdIsStillMissing(const KIVIProduct_var& component);

/// Shows the components of the product again after the user edited the links of its document.
void ActionOnEditLinks(KIVNotification* unused, const KIVIProduct_var& product);

/// Tries again to add components for files that could not be opened. The lists run parallel. When
/// `products` has no product for a file, one is made from the path.
HRESULT PrdRetryOpenSession(KIVListValKIVUnicodeString* paths,
                            KIVListValKIVBaseUnknown_var* products, KIVIProduct* father);
