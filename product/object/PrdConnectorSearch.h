#pragma once

// Finds the connector that a product has on an object, without looking at all the others.

#include "platform/feature/KIVISpecObject.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVILinkableObject)

/// The first of the product's connectors that leads to the target, also while the product is
/// switched off and they answer nothing. Empty when none does.
KIVIConnector_var PrdFindConnector(KIVISpecObject* product, const KIVILinkableObject_var& target);

/// Appends to the product's connectors, in a way that spares the next search a look at them all.
HRESULT PrdAppendConnector(KIVISpecObject* product, KIVISpecObject* connector);
