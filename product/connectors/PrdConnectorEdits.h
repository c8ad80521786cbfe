#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)

/// Takes the connector out of all connections that use it through a publication. The connections
/// are told at the end of the transaction.
void RemoveConnectorFromPointingConnections(const KIVIConnector_var& connector);

/// The connectors of the product, as a new list. Null when it has none.
KIVListValKIVBaseUnknown_var* GetConnectorsFromProduct(const KIVIProduct_var& product);

/// Lists the connectors of the product, then the virtual ones that it has at present.
KIVListValKIVBaseUnknown_var PrdListConnectorsOfBothKinds(const KIVIProduct_var& product);

/// Calls WarnPubsFromProductConnectors for the product and for each component below it.
void ListPubsFromConnectorsAndWarn(const KIVIProduct_var& product);

/// Calls KIVIPublicationImpacts::WarnOrDelete for each object that uses a publication of one of the
/// product's connectors.
void WarnPubsFromProductConnectors(const KIVIProduct_var& product);
