#pragma once

// Finds the connector that a product has on an object, without looking at all the others.

#include "platform/feature/KIVISpecObject.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVILinkableObject)

/// The first connector of the product that leads to the target; empty when there is none. Also
/// works while the product is switched off, when its connectors themselves do not answer.
KIVIConnector_var PrdFindConnector(KIVISpecObject* product, const KIVILinkableObject_var& target);

/// Adds a connector to the product. The next search for a connector then does not have to read the
/// whole list.
HRESULT PrdAppendConnector(KIVISpecObject* product, KIVISpecObject* connector);
