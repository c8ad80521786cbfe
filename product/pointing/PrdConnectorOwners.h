#pragma once

// Whose a connector is, and where it leads.

#include <queue>
#include <unordered_map>

#include "platform/document/KIVStoredLinks.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecAttrAccess)
class KIVISpecAttrKey;

/// The owner; empty when there is none.
KIVIProduct_var PrdGetProductOfConnector(const KIVIConnector_var& connector);

/// Whether what it was on has been removed, and is not only switched off or not loaded.
bool PrdHasLostTarget(const KIVIConnector_var& connector);

/// The same for a connector that an attribute points at, and that may itself have gone.
bool PrdHasLostTarget(const KIVISpecAttrAccess_var& holder, KIVISpecAttrKey* key, int position = 1);

/// As PrdFindCommonAncestor, but a root counts as its own ancestor.
KIVIProduct_var PrdFindCxCtorCommonAncestor(const KIVIProduct_var& first,
                                            const KIVIProduct_var& second);

/// Where a connector leads, for one that takes its place on another product.
class PrdConnectorTarget {
 public:
  explicit PrdConnectorTarget(const KIVIConnector_var& connector);

  /// Empty when the target has been removed. On an instance of a duplicated document, the connector
  /// leads to the duplicate's object.
  KIVIConnector_var ConnectTo(const KIVIProduct_var& product) const;

  /// The product that the connector belongs to, also while that is switched off.
  const KIVIProduct_var& Owner() const { return m_owner; }

  /// Whether its document is not there. PrdConnectorsOf is the fast way for many such targets.
  bool IsMissing() const { return !m_object; }

 private:
  friend class PrdConnectorsOf;

  KIVIConnector_var ConnectAnewTo(const KIVIProduct_var& product) const;
  KIVILinkableObject_var FindObjectFor(const KIVIProduct_var& product) const;

  KIVILinkableObject_var m_object;  ///< Empty while its document is missing.
  KIVIProduct_var m_owner;
  bool m_isOwner = false;   ///< The connector stands for its own product.
  bool m_isInPart = false;  ///< The object lies in the document that is shown there.
  KIVLastingLink m_link;
};

/// The connectors of a product by where they lead, also while the product is switched off.
class PrdConnectorsOf {
 public:
  /// Own ones are no copies of those of its reference. What was cut brings them along when it is
  /// pasted.
  enum class Kind { Own, Any };
  PrdConnectorsOf(const KIVIProduct_var& product, Kind kind);

  /// The next one that leads there. When none is left a new one, or empty as ConnectTo.
  KIVIConnector_var Take(const PrdConnectorTarget& target);

 private:
  using Queue = std::queue<KIVIConnector_var>;
  Queue& QueueFor(const PrdConnectorTarget& target);

  const KIVIProduct_var m_product;
  std::unordered_map<KIVILinkableObject_var, Queue> m_onObjects;
  std::unordered_map<_SEQUENCE_octet, Queue> m_onLinks;  ///< Their document is missing.
};
