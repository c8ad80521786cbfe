#pragma once

// Finds the publications of a connector or a publication in the products above it. Lists are
// appended to, and made when null; E_FAIL for a null argument and when nothing is found.

#include "platform/system/KIVBaseUnknown.h"

class KIVIConnector;
class KIVISpecObject;
KIV_DECLARE(KIVISpecAttrAccess)

/// Whether two connectors are the same once proxy connectors are unwrapped.
int AreSameObject(KIVIConnector* first, KIVIConnector* second);

/// Reads the name of a publication. 0 when it has none.
int FromPubToName(KIVISpecAttrAccess_var& publication, KIVUnicodeString& name);

/// Appends the publications of one product that point at the connector.
HRESULT FromConnectorToPublications(KIVIConnector* connector, KIVISpecObject* product,
                                    KIVListValKIVBaseUnknown_var*& publications);

/// Calls FromConnectorToPublications for each product from that of the connector up to `top`.
HRESULT FromConnectorToAllPublications(KIVIConnector* connector, KIVISpecObject* top,
                                       KIVListValKIVBaseUnknown_var*& publications);

/// Appends the publications of one product that point at the given publication.
HRESULT FromPublicationToPublications(KIVISpecObject* publication, KIVISpecObject* product,
                                      KIVListValKIVBaseUnknown_var*& publications);

/// Calls FromPublicationToPublications for each product from that of the publication up to `top`.
HRESULT FromPublicationToAllPublications(KIVISpecObject* publication, KIVISpecObject* top,
                                         KIVListValKIVBaseUnknown_var*& publications);

/// For each publication, the uppermost ones that point at it. A publication at which nothing points
/// is answered itself.
HRESULT FindUpperPublications(KIVListValKIVBaseUnknown_var* publications, KIVISpecObject* top,
                              KIVListValKIVBaseUnknown_var*& upper);

/// The first of the candidates that lie nearest to `top`. The caller releases it.
HRESULT ExtractUpperPublication(KIVListValKIVBaseUnknown_var* candidates, KIVISpecObject* top,
                                KIVISpecObject*& upper);

/// The uppermost publication of a connector or of another publication. The caller releases it.
HRESULT FindUpperPublication(KIVIConnector* connector, KIVISpecObject* top, KIVISpecObject*& upper);
HRESULT FindUpperPublication(KIVISpecObject* publication, KIVISpecObject* top,
                             KIVISpecObject*& upper);

/// All uppermost publications of a connector.
HRESULT FromConnectorToUpperPublications(KIVIConnector* connector, KIVISpecObject* top,
                                         KIVListValKIVBaseUnknown_var*& publications);
