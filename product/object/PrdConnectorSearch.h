#pragma once

// Finds the connector that a product has on an object, without looking at all the others.

#include "platform/feature/KIVISpecObject.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVILinkableObject)

/// The connector of the product that leads to the target; empty when there is none. Of several, one
/// with a public name, or else the product's own. Also works while the product is switched off,
/// when its connectors themselves do not answer.
KIVIConnector_var PrdFindConnector(KIVISpecObject* product, const KIVILinkableObject_var& target);

/// Whether the document of the product can rely on the connector. Not on one that an assembly below
/// has made since its last save, and that may never get into its file, unless it has a public name:
/// then what uses it is stored under that.
bool PrdIsLasting(const KIVIConnector_var& connector);

/// Adds a connector to the product. The next search for a connector then does not have to read the
/// whole list.
HRESULT PrdAppendConnector(KIVISpecObject* product, KIVISpecObject* connector);
