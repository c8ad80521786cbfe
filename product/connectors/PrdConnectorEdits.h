#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)

/// Takes the connector out of all connections that use it through a publication. The connections
/// are told at the end of the transaction.
void RemoveConnectorFromPointingConnections(const KIVIConnector_var& connector);

/// A new list, or null when the product has no connectors.
KIVListValKIVBaseUnknown_var* GetConnectorsFromProduct(const KIVIProduct_var& product);

/// Lists the connectors of the product, then the virtual ones that it has at present.
KIVListValKIVBaseUnknown_var PrdListConnectorsOfBothKinds(const KIVIProduct_var& product);

/// Calls WarnPubsFromProductConnectors for the product and for each component below it.
void ListPubsFromConnectorsAndWarn(const KIVIProduct_var& product);

/// Warns the users of the publications that point at the product's connectors.
void WarnPubsFromProductConnectors(const KIVIProduct_var& product);
