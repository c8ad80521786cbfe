#pragma once

// Counts how many features of the module use a proxy. The proxy removes itself when the last one
// gives it up. Undoable. E_FAIL for a null proxy or owner. After a release the caller takes the
// proxy out of the attribute.

#include "platform/system/KIVBaseUnknown.h"

class KIVIProxyObject;
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)

HRESULT AddRefAProxy(KIVIProxyObject* proxy);

/// Gives up the use of the proxy at a position of the owner's attribute.
HRESULT ReleaseAProxy(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key,
                      const int& position);

/// Gives up the use of all proxies in the owner's list. A bad entry is skipped, and the result is
/// then E_FAIL.
HRESULT ReleaseAllProxies(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key);

/// Call it when the owner is removed. Gives up its proxies, and takes them out of the attribute.
/// Proxies that an instance only shows belong to its reference, and stay.
void PrdGiveBackProxies(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key);
