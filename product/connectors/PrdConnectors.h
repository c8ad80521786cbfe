#pragma once

// Finds the product that owns a connector or connection and, for a copy, the connector or
// connection of which it is a copy.

#include "platform/system/KIVSequence.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/pointing/PrdConnectorOwners.h"

KIV_DECLARE(KIVIConnection)
KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVISpecObject)

/// The connector of which this one is a copy. Answers the same connector when it is no copy.
KIVIConnector_var KIVAsmGetReferenceCtor(const KIVIConnector_var& connector);

/// Finds the connector that a connection or a contextual input has to use in place of `connector`:
/// its copy in the structure of `product`. S_OK when `connector` itself lies there, S_FALSE when
/// `right` is another one.
HRESULT KIVPrdGetRightConnector(const KIVISpecObject_var& connector, const KIVIProduct_var& product,
                                KIVISpecObject_var& right);

/// The feature that the connection serves, such as a constraint. E_FAIL when there is none.
HRESULT FromConnectionToShape(KIVIConnection* connection, KIVISpecObject_var& shape);

/// Sets the feature that the connection serves, and that its instances serve.
HRESULT ValuateConnectionShape(const KIVIConnection_var& connection,
                               const KIVISpecObject_var& shape);

KIVIProduct_var PrdGetProductOfConnection(const KIVIConnection_var& connection);
KIVIProduct_var PrdGetProductOfNewConnection(const KIVIPrdConnection_var& connection);

/// The connection of which this one is a copy; it lies in the reference product.
KIVIConnection_var PrdGetConnectionReference(const KIVIConnection_var& connection);
KIVIPrdConnection_var PrdGetConnectionReference2(const KIVIPrdConnection_var& connection);

/// The connections that these disciplines own.
KIVListValKIVBaseUnknown_var PrdConnectionsOf(const KIVListValKIVBaseUnknown_var& disciplines);

/// Appends the contexts of the inputs that point at the product's connectors.
void PrdGetAllCxtProdFromBaseProduct(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& contexts);

/// Searches the connections that the references of `products` own, for those that point into the
/// structure of `product`. Answers their shape features or extensions, as far as these answer
/// `iid`. E_UNEXPECTED for a null product.
HRESULT PrdGetAllExtCxIntoPrd(KIVListValKIVBaseUnknown_var*& connections, KIVIProduct* product,
                              const KIVListValKIVBaseUnknown_var& products, const IID& iid);

/// The stored link to a context of the product, read without loading it.
_SEQUENCE_octet PrdGetExternalContextName(const KIVIProduct_var& product, int index);

/// Removes the context at `index` from the product, and the data that the active shape stores for
/// it. With 0, does so for all contexts.
HRESULT PrdCleanCtxData(const KIVIProduct_var& product, int index);
