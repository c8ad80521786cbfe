#pragma once

#include <vector>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)

/// Where a stored path such as "Pump.1!Flange" leads.
struct PrdPublicPath {
  /// Follows `path` down from the product `from`. The answer has no publisher when a product on the
  /// way is missing.
  static PrdPublicPath Resolve(KIVIProduct_var from, KIVUnicodeString path);

  /// The last element of a path, which is the name of the publication.
  static KIVUnicodeString NameIn(const KIVUnicodeString& path);

  /// The publication to which the path leads, and its target. Both are empty without a publisher,
  /// and when the publisher has no publication of this name.
  KIVISpecObject_var GetPublication() const;
  KIVIConnector_var GetConnector() const;

  /// Whether the object is among the inverse links of the publication.
  bool IsPointedAtBy(KIVBaseUnknown* object) const;

  bool operator==(const PrdPublicPath&) const = default;

  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
};

/// The attributes of a "CONNECTORSFAMILY" feature, as its connection reads and writes them. A
/// family holds a connector in one of three ways: directly, as the path of a publication, or
/// through its virtual link. Positions count from 1; writes are undoable and reach the instances.
class PrdConnectorFamily {
 public:
  /// An empty handle gives a family that converts to false.
  explicit PrdConnectorFamily(const KIVISpecObject_var& feature = nullptr)
      : m_feature(feature), m_attributes(feature) {}

  /// The families of a connection, in order.
  static std::vector<PrdConnectorFamily> ListOf(const KIVBaseUnknown* connection);

  explicit operator bool() const { return m_attributes != nullptr; }
  const KIVISpecObject_var& Feature() const { return m_feature; }
  const KIVISpecAttrAccess_var& Attributes() const { return m_attributes; }

  KIVUnicodeString Name() const { return m_feature->GetName(); }
  /// The name of the family up to its first ".".
  KIVUnicodeString ShortName() const;

  /// The number of connectors, however the family holds them: directly, as the path of a
  /// publication, or through its virtual link. Gaps that removed connectors have left count too.
  int Size() const;
  /// Whether the family holds no connector of any kind.
  bool IsEmpty() const;

  // Connectors that the family holds directly. A removed one leaves a gap, which an undo fills
  // again.

  /// The number of connectors, with the gaps.
  int ConnectorCount() const;
  /// Whether the family has exactly `count` connectors. Gaps do not count; connectors that are not
  /// loaded do.
  bool HoldsExactly(int count) const;
  /// The connector at this position. Empty for a gap, and while the connector is not loaded.
  KIVISpecObject_var ConnectorAt(int position) const;
  bool IsGap(int position) const;
  /// The position of the connector among those that the family holds directly; 0 when it is not one
  /// of them.
  int PositionOf(KIVBaseUnknown* connector) const;
  void AppendConnector(KIVBaseUnknown* connector) const;
  void ReplaceConnectorAt(int position, KIVBaseUnknown* connector) const;
  /// Removes a direct connector, and releases its proxy.
  void RemoveConnectorAt(int position) const;
  /// Whether each connector has a proxy at its own position.
  bool HasParallelProxies() const;

  // Paths of publications

  int PathCount() const;
  KIVUnicodeString PathAt(int position) const;
  /// Whether the family stores its paths itself. False for the family of a copy, as long as it
  /// shows the paths of its reference.
  bool OwnsPaths() const;
  void AppendPath(const KIVUnicodeString& path) const;
  /// Replaces a path. When this family is a copy that shows the paths of its reference, replaces it
  /// there, so that the copy goes on showing them.
  void ReplacePath(int position, const KIVUnicodeString& path) const;
  void RemovePathAt(int position) const;

 private:
  int FindProxyOf(const KIVIConnector_var& connector) const;
  void Synchronize(KIVISpecAttrKey* key) const;

  KIVISpecObject_var m_feature;
  KIVISpecAttrAccess_var m_attributes;
};
