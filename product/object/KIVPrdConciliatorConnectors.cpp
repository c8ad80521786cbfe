// The connectors of a product that has got another reference. Its list shows the connectors of the
// reference first, which are right already. The others were made on the product or on its
// instances, and still point into the old reference's document.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/object/KIVPrdConciliator.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdProxyServices.h"

namespace {

int CountConnectors(const KIVISpecAttrAccess_var& product) {
  return product ? product->GetListSize(kPrdKeys.ASMPRODUCT_Connectors) : 0;
}

/// One connector, with the steps from which RetargetInstanceConnectors,
/// RetargetConnectorsByPosition and ReleaseOldConnectors are built.
class Connector {
 public:
  enum Kind {
    Shape,               ///< Has a link to its geometry.
    ShapeWithTechnoKey,  ///< Has a link to its geometry, but could have a path.
    Techno               ///< Has a path.
  };

  explicit Connector(KIVISpecAttrAccess_var feature) : m_feature(std::move(feature)) {}

  Kind GetKind() const {
    KIVISpecAttrKey* const key = m_feature->GetAttrKey("_TechnoLinkAttr");
    if (!key) return Shape;
    return KIVISpecAttrTechno_var(m_feature)->HasPath(key) ? Techno : ShapeWithTechnoKey;
  }

  bool PointsAtProduct() const {
    return KIVIProduct_var(
               m_feature->GetObject(kPrdKeys.CONNECTOR_ShapeConnector, 0, IN_SESSION)) != nullptr;
  }

  bool LiesIn(const KIVDocument* document) const { return PrdDocumentOf(m_feature) == document; }

  bool HasOwnLink() const {
    return KIVSpecIsLocalValue(Feature(), kPrdKeys.CONNECTOR_ShapeConnector) == S_OK;
  }

  /// Replaces the link of this connector. A connector that inherits its link is left alone: the
  /// link is changed on the connector from which it comes.
  void SetOwnLink(const _SEQUENCE_octet& link) const {
    if (!HasOwnLink()) return;
    (void)m_feature->Unset(kPrdKeys.CONNECTOR_ShapeConnector);
    (void)m_feature->SetLink(kPrdKeys.CONNECTOR_ShapeConnector, link);
  }

  /// Makes the link lead to the object of the same name in the document `to`. With `from` given,
  /// only links into `from` are changed. False when the connector has no link.
  bool Retarget(const KIVDocument* from, const KIVDocument* to) const {
    const _SEQUENCE_octet link = m_feature->GetLink(kPrdKeys.CONNECTOR_ShapeConnector);
    _SEQUENCE_octet moved;
    if (!to || FAILED(KIVReplaceDocInfo(moved, link, to->GetDocId()))) return false;
    if (HasOwnLink() && !LeadsInto(link, to) && (!from || LeadsInto(link, from))) {
      SetOwnLink(moved);
      MarkOutOfDate();
    }
    return true;
  }

  void Cut() const {
    if (HasOwnLink()) (void)m_feature->Unset(kPrdKeys.CONNECTOR_ShapeConnector);
    RemoveConnectorProxies();
    UnsetPublicationPointers();
  }

  void MarkOutOfDate() const { Feature()->SetUpToDate(0); }

  /// Makes the users of the connector look for its geometry again, also after each undo and redo.
  void TellUsers(bool endsWatch = true) const {
    if (endsWatch) (void)KIVIPrsConnectorAdv_var(m_feature)->WatchGeometry(nullptr, false);
    // A connector family that holds only this connector has a proxy of the old geometry. It gets a
    // new proxy after the replacement.
    for (const KIVBaseUnknown_var& family :
         Pointing(nullptr, kPrdKeys.CONNECTORSFAMILY_ToConnectors)) {
      if (PrdConnectorFamily(family).HoldsExactly(1)) RemoveProxy(family, 1);
    }
    for (const KIVBaseUnknown_var& user : PrdListConnectorUsers(KIVIConnector_var(m_feature))) {
      KIVGetConnectorEventDispatcher()->AddConnection(user, PrdReconnectOrGo, nullptr);
    }
  }

  void RemoveConnectorProxies() const {
    for (const KIVISpecObject_var publication : Pointing("KIVIPrdPublication", nullptr)) {
      const KIVISpecObject_var reference = publication->GetReference();
      if (reference && reference == publication->GetStartUp()) RemoveProxy(publication, 0);
    }
    for (const auto& family : Pointing(nullptr, kPrdKeys.CONNECTORSFAMILY_ToConnectors)) {
      RemoveProxy(family, 1);
    }
    for (const auto& input : Pointing(nullptr, kPrdKeys.PRDCTXINPUT_CntrPtr)) RemoveProxy(input, 0);
  }

 private:
  static bool LeadsInto(const _SEQUENCE_octet& link, const KIVDocument* document) {
    _SEQUENCE_octet there;
    int isEqual = 0;
    return SUCCEEDED(KIVReplaceDocInfo(there, link, document->GetDocId())) &&
           SUCCEEDED(KIVCompareName_B(link, there, isEqual)) && isEqual;
  }

  static void RemoveProxy(const KIVISpecAttrAccess_var& owner, unsigned char isList) {
    (void)KIVPrdProxyServices::RemoveProxy(owner, isList);
  }

  void UnsetPublicationPointers() const {
    for (const KIVISpecAttrAccess_var publication : Pointing("KIVIPrdPublication", nullptr)) {
      (void)publication->Unset(kPrdKeys.PUBLISHING_Pointage);
    }
  }

  KIVListValKIVBaseUnknown_var Pointing(const char* interfaceName, KIVISpecAttrKey* key) const {
    return TakeList(
        m_feature->ListPointingObjects(interfaceName ? interfaceName : "KIVISpecObject", key));
  }

  KIVISpecObject_var Feature() const { return m_feature; }

  const KIVISpecAttrAccess_var m_feature;
};

/// Visits the connectors of the product after the first `inherited` ones, the last one first, each
/// with its position.
template <class Visit>
void ForEachConnector(const KIVISpecAttrAccess_var& product, int inherited, Visit visit) {
  for (int position = CountConnectors(product); position > inherited; --position) {
    if (const auto connector = product->GetSpecObject(kPrdKeys.ASMPRODUCT_Connectors, position)) {
      visit(Connector(connector), position);
    }
  }
}

}  // namespace

void KIVPrdConciliator::RetargetInstanceConnectors(const Move& move) {
  const KIVIProduct_var reference(move.to);
  if (!reference) return;
  const KIVDocument* const from = PrdReferenceDocumentOf(move.from);
  const KIVDocument* const to = PrdReferenceDocumentOf(reference);
  const int inherited = CountConnectors(reference->GetReferenceProduct());

  const auto retarget = [&](const Connector& connector, int) {
    const Connector::Kind kind = connector.GetKind();
    if (kind == Connector::Techno) {
      connector.TellUsers();
      connector.MarkOutOfDate();
      connector.RemoveConnectorProxies();
    } else if (connector.PointsAtProduct()) {
      connector.Retarget(from, to);  // it may point at the old reference itself
      if (kind == Connector::ShapeWithTechnoKey) connector.TellUsers();
    } else if (connector.Retarget(from, to)) {
      if (kind == Connector::ShapeWithTechnoKey) connector.MarkOutOfDate();
      connector.TellUsers();
    }
  };
  PrdForEachInstance(move.instance, [&](const KIVBaseUnknown_var& instance) {
    (void)KIVPrdVCtorsServices::BreakVirtualLinks(KIVIProduct_var(instance), 1, 1, 0);
    ForEachConnector(instance, inherited, retarget);
  });
  PrdRenewVirtualConnectors(move.instance);
}

void KIVPrdConciliator::RetargetConnectorsByPosition(const Move& move) {
  const KIVISpecAttrAccess_var reference(move.to), component(move.instance);
  KIVISpecAttrKey* const connectors = kPrdKeys.ASMPRODUCT_Connectors;
  const KIVDocument* const to = PrdReferenceDocumentOf(move.to);
  const int inherited = CountConnectors(reference);

  const auto retarget = [&](const Connector& connector, int position) {
    if (position <= inherited) {
      const KIVISpecAttrAccess_var original = reference->GetSpecObject(connectors, position);
      if (original) connector.SetOwnLink(original->GetLink(kPrdKeys.CONNECTOR_ShapeConnector));
      connector.TellUsers();
    } else if (const Connector::Kind kind = connector.GetKind(); kind == Connector::Techno) {
      connector.TellUsers();
      connector.MarkOutOfDate();
    } else if (kind == Connector::ShapeWithTechnoKey && !connector.PointsAtProduct() &&
               connector.Retarget(nullptr, to)) {
      connector.TellUsers();
    }
    connector.RemoveConnectorProxies();
  };
  PrdForEachInstance(move.instance, [&](const KIVBaseUnknown_var& instance) {
    (void)KIVPrdVCtorsServices::BreakVirtualLinks(KIVIProduct_var(instance), 1, 0, 0);
    ForEachConnector(instance, 0, retarget);
  });
  PrdRenewVirtualConnectors(move.instance);

  for (int position = CountConnectors(component); position > inherited; --position) {
    const KIVISpecObject_var connector = component->GetSpecObject(connectors, position);
    if (!connector || !connector->GetReference()) {
      (void)component->RemoveElement(connectors, position);
    }
  }
}

void KIVPrdConciliator::ReleaseOldConnectors(const Move& move) {
  const KIVDocument* const own = PrdDocumentOf(move.instance);
  const auto release = [own](const Connector& connector, int) {
    const Connector::Kind kind = connector.GetKind();
    // This connector belongs to another document. It leads nowhere now, but is right again if the
    // user never saves the replacement. So only its users are told. A connector that inherits its
    // link also goes on watching the geometry.
    if (kind != Connector::Techno && !connector.LiesIn(own)) {
      return connector.TellUsers(connector.HasOwnLink());
    }
    if (kind == Connector::Shape) {
      if (connector.PointsAtProduct()) return;
      // Marks the connector before Cut, while publications still watch it.
      if (connector.HasOwnLink()) connector.MarkOutOfDate();
      return connector.Cut();
    }
    if (kind == Connector::Techno) {
      connector.RemoveConnectorProxies();
    } else if (connector.HasOwnLink() && !connector.PointsAtProduct()) {
      connector.Cut();
    } else {
      return;
    }
    connector.MarkOutOfDate();
    connector.TellUsers();
  };
  const int inherited = CountConnectors(move.to);
  PrdForEachInstance(move.instance, [&](const KIVBaseUnknown_var& instance) {
    (void)KIVPrdVCtorsServices::BreakVirtualLinks(KIVIProduct_var(instance), 0, 1, 1);
    ForEachConnector(instance, inherited, release);
  });
  PrdRenewVirtualConnectors(move.instance);
}
