#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)

/// Takes it out of the connections that reach it through publications, and queues them to be told.
void RemoveConnectorFromPointingConnections(const KIVIConnector_var& connector);

/// A new list, or null when the product has no connectors.
KIVListValKIVBaseUnknown_var* GetConnectorsFromProduct(const KIVIProduct_var& product);

/// The same and the virtual connectors that the product has at present.
KIVListValKIVBaseUnknown_var PrdListConnectorsOfBothKinds(const KIVIProduct_var& product);

/// WarnPubsFromProductConnectors for the product and what lies below it.
void ListPubsFromConnectorsAndWarn(const KIVIProduct_var& product);

/// Warns the users of the publications that point at the product's connectors.
void WarnPubsFromProductConnectors(const KIVIProduct_var& product);
