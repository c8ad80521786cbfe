#pragma once

// A connector watches its geometry while that is loaded: it subscribes to its events. These
// functions make connectors start and stop watching, and queue the users of the connectors to be
// told of this.

#include "product/interfaces/KIVPrdForward.h"
#include "product/model/PrdHash.h"

KIV_DECLARE(KIVIConnector)
class KIVPrdSetWorkModeNotification;
class KIVSpecIterator;

/// The objects that a connector tells of changes, each listed once: its connections, then the
/// contextual inputs that point at it directly or through publications.
KIVListValKIVBaseUnknown_var PrdListConnectorUsers(KIVIConnector* connector);

/// Makes the connector start (_Add…) or stop (_Remove…) watching its geometry. `mode` is the
/// occasion: 0 a representation was added or removed, 1 the connector got a new target, 2 the work
/// mode changed. The notification may be null.
HRESULT _AddCBModifGeoOncst(const KIVIConnector_var& connector, int mode,
                            KIVPrdSetWorkModeNotification* notification);
HRESULT _RemoveCBModifGeoOncst(const KIVIConnector_var& connector, int mode,
                               KIVPrdSetWorkModeNotification* notification);

/// Makes all connectors of these products start watching their geometry when `direction` is
/// positive, and stop otherwise. `modes` may be null. It holds the former and the new work mode of
/// each product, of which the users of the connectors are told. Unless `direction` is negative,
/// this function first fills in the new modes.
HRESULT _ManageCBModifGeoByProducts(KIVSpecIterator* products, int direction, int dispatchNow,
                                    KIVHashTabKIVPrdRefProductForModeChange* modes);

/// Lists the product and its instances. The caller deletes the iterator.
void _GetProdListOfAllInstances(const KIVIProduct_var& product, KIVSpecIterator*& instances);

/// Tells the queued users of changed geometry now.
void _DispatchConnectorEvents();
