#pragma once

// Finds the product that has a connector, and the target of the connector.

#include <queue>
#include <unordered_map>

#include "platform/document/KIVStoredLinks.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecAttrAccess)
class KIVISpecAttrKey;

/// The product that has the connector. Empty when there is none, and while it is switched off.
KIVIProduct_var PrdGetProductOfConnector(const KIVIConnector_var& connector);

/// The product that has the connector, also while it is switched off.
KIVIProduct_var PrdOwnerOfConnector(const KIVIConnector_var& connector);

/// Whether the target of the connector was removed. False when it is only switched off or not
/// loaded.
bool PrdHasLostTarget(const KIVIConnector_var& connector);

/// Whether the connector at which an attribute points, or the target of that connector, was
/// removed.
bool PrdHasLostTarget(const KIVISpecAttrAccess_var& holder, KIVISpecAttrKey* key, int position = 1);

/// Finds the topmost common ancestor, as PrdFindCommonAncestor does. But a root counts as its own
/// ancestor.
KIVIProduct_var PrdFindCxCtorCommonAncestor(const KIVIProduct_var& first,
                                            const KIVIProduct_var& second);

/// The target of a connector, in a form that finds the corresponding target on another product.
class PrdConnectorTarget {
 public:
  explicit PrdConnectorTarget(const KIVIConnector_var& connector);

  /// The connector of `product` to this target, made when there is none. Empty when the target has
  /// been removed. On an instance of a duplicated document, the connector leads to the duplicate's
  /// object.
  KIVIConnector_var ConnectTo(const KIVIProduct_var& product) const;

  /// The product that has the connector, also while it is switched off.
  const KIVIProduct_var& Owner() const { return m_owner; }

  /// Whether the document of the target is not loaded. For many such targets, PrdConnectorsOf is
  /// faster.
  bool IsMissing() const { return !m_object; }

 private:
  friend class PrdConnectorsOf;

  KIVIConnector_var ConnectAnewTo(const KIVIProduct_var& product) const;
  KIVILinkableObject_var FindObjectFor(const KIVIProduct_var& product) const;

  KIVILinkableObject_var m_object;  ///< Empty while its document is missing.
  KIVIProduct_var m_owner;
  bool m_isOwner = false;   ///< The connector stands for its own product.
  bool m_isInPart = false;  ///< The object lies in the document of the product's reference.
  KIVLastingLink m_link;
};

/// The connectors of a product by where they lead, also while the product is switched off.
class PrdConnectorsOf {
 public:
  /// Own: only connectors that were made on this product, and not the copies that it shows of those
  /// on its reference. A product that was cut has its own connectors again when it is pasted.
  enum class Kind { Own, Any };
  PrdConnectorsOf(const KIVIProduct_var& product, Kind kind);

  /// The next connector with this target. When all are taken, a new one is made, as by ConnectTo.
  KIVIConnector_var Take(const PrdConnectorTarget& target);

 private:
  using Queue = std::queue<KIVIConnector_var>;
  Queue& QueueFor(const PrdConnectorTarget& target);

  const KIVIProduct_var m_product;
  std::unordered_map<KIVILinkableObject_var, Queue> m_onObjects;
  std::unordered_map<_SEQUENCE_octet, Queue> m_onLinks;  ///< For targets whose document is missing.
};
