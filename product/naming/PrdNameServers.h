#pragma once

// Short ways to the name servers. Each answers an empty handle for an empty argument.

#include "platform/document/KIVIAlias.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVINameServer.h"

KIV_DECLARE(KIVDocument)

/// For a container, the name server of its part numbers. For a product, the name server of its
/// components.
KIVINameServer_var PrdNameServerOf(const KIVICollectionAlias_var& owner);

/// The part numbers of the container that holds the product, and their server.
KIVICollectionAlias_var PrdPartNumbersOf(const KIVIProduct_var& product);
KIVINameServer_var PrdPartNumberServerOf(const KIVIProduct_var& product);

/// The document whose part numbers the server has; null when there is none.
KIVDocument* PrdDocumentWithPartNumbers(const KIVINameServer_var& server);

/// The object that has the name; empty for a free name.
KIVIAlias_var PrdHolderOf(const KIVINameServer_var& server, const KIVUnicodeString& name);
