#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIConnector;
KIV_DECLARE(KIVIConnection)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecObject)

/// Edits and repairs connections from outside their features.
class KIVPrdConnectionServices {
 public:
  /// Adds the connector to the connection's family of that name. With `flag`, makes a
  /// KIVIProxyObject in the container, which stands for the target while that is not loaded.
  /// E_INVALIDARG for a null connection or connector and for an empty family name.
  static HRESULT AddConnector(KIVIPrdConnection* connection, KIVIConnector* connector,
                              const KIVUnicodeString& family, unsigned char flag,
                              KIVIContainer* container);

  /// Repairs connections that join a connector outside the structure of their own product: each
  /// joins the copy of that connector inside the structure instead.
  static void LaunchConnectionUpgrade(KIVIContainer_var container);

  /// Repairs the connections of some disciplines, as LaunchConnectionUpgrade does.
  static void DisciplineConnectionUpgrade(KIVListValKIVBaseUnknown_var disciplines);

  /// Repairs one connector of a family, as LaunchConnectionUpgrade does for all. Answers the
  /// connector that the family holds then. Empty when no right connector was found: the family
  /// keeps the one that it has.
  static KIVISpecObject_var UpgradeConnectionLink(KIVIConnection_var connection,
                                                  KIVISpecAttrAccess_var family,
                                                  KIVISpecObject_var connector, int position);

  /// Does nothing.
  static void UpgradeConnectorLink(KIVISpecObject_var connector, KIVIConnection_var connection);

  /// Gives a list of connections of its own to an empty discipline of a reference product, and to
  /// each instance of that discipline. E_UNEXPECTED below an instance; E_FAIL when the discipline
  /// has connections.
  static HRESULT SetConnectionsPublic(KIVIPrdDiscipline* discipline);

  /// Makes all copies of the connector families in these disciplines take over the connectors of
  /// their references. The paste of a product calls it.
  static void SmartSynchroCtorsFamily(KIVListValKIVBaseUnknown_var disciplines);
};
