// Shows a connector family as a link. As a virtual link (KIVIVirtualLink) it has a path. As a
// product link (KIVIPrdLink) it serves programs that read a connection by roles.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "product/connectors/KIVConnectionExt.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/KIVPrdVirtualLinkAdapter.h"
#include "product/pointing/KIVPrdSpecUpdateAdapter.h"
#include "product/pointing/PrdPointing.h"

namespace {

KIVISpecObject_var ConnectionOf(const KIVISpecObject_var& spec) {
  KIV_ASSERT(!!spec);
  return spec->GetFather();
}

}  // namespace

class KIVEPrdCnctFamily final : public KIVPrdVirtualLinkAdapter,
                                public KIVIPublicationImpacts,
                                public KIVPathKeeperCalls {
  KIV_CLASS(KIVEPrdCnctFamily)

 public:
  HRESULT GetPointingAttributeKey(KIVISpecAttrKey*& key) override {
    return GiveIfPresent(kPrdKeys.CONNECTORSFAMILY_TechnoPath, key);
  }

  /// The attribute that holds the proxy of the link. None for a family that points directly at
  /// connectors, since its proxies belong to those.
  HRESULT GetProxyAttributeKey(KIVISpecAttrKey*& key) const override {
    key = nullptr;
    if (PrdConnectorFamily(GetImpl()).ConnectorCount() > 0) return S_OK;
    return GiveIfPresent(kPrdKeys.CONNECTORSFAMILY_ToProxies, key);
  }

  HRESULT ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                   unsigned char add) override {
    const HRESULT result =
        KIVPrdVirtualLinkAdapter::ManagePointedInverseLink(connector, stamp, add);
    return FAILED(result) ? result : EnterWithDepth(connector, add);
  }

  /// Resolves the path of the family. When that leads to a connector and the connection has lost
  /// one, lets it list its ends again, so that it notices.
  void FollowPath() override {
    if (!KIVISpecAttrAccess_var(this)->HasValue(kPrdKeys.CONNECTORSFAMILY_TechnoPath)) {
      return KIVPrdVirtualLinkAdapter::LeaveConnector();  // an undo may have taken the path away
    }
    if (SetState(KIVVirtualLinkResolved) != S_OK) return;  // the path may lead to something later
    const KIVConnectionExt_var connection(KIVIConnection_var::Existing(ConnectionOf(this)));
    if (connection && connection->HasLostEnds())
      (void)TakeList(connection->ListConnectors(nullptr));
  }

  void ChangePath(const KIVBaseUnknown_var& object, int level) override {
    const KIVUnicodeString name = PrdNameInPaths(KIVIProduct_var(object));
    // Without a path there is nothing to replace.
    if (!name.IsEmpty()) (void)ReplaceConnectorSubPath("", name, /*firstName=*/false, level);
  }

  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override {
    if (const KIVIPublicationImpacts_var connection{ConnectionOf(this)}) {
      connection->GetInformation(type, name, path);
    }
  }

  // KIVConnectionExt looks after the paths of publications.
  void WarnOrDelete(KIVBaseUnknown*) override {}
  void Reconnect() override {}
  void ChangePubName(const KIVUnicodeString&, const KIVBaseUnknown_var&,
                     const KIVUnicodeString&) override {}
  KIVBaseUnknown* GetPublication() override { return nullptr; }

 private:
  /// Also unregisters the family from the connector. An undo has to register it again, or the
  /// family would miss the next rename.
  void LeaveConnector() override {
    KIVPrdVirtualLinkAdapter::LeaveConnector();
    PrdFollowPathAfterUndo(this);
  }

  HRESULT GiveIfPresent(KIVISpecAttrKey* wanted, KIVISpecAttrKey*& key) const {
    const KIVISpecAttrAccess_var attributes(GetImpl());
    key = attributes && attributes->HasAttribute(wanted) ? wanted : nullptr;
    return key ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCnctFamily, KIVPrdVirtualLinkAdapter, KIVCodeExtension, "CONNECTORSFAMILY")
KIV_TIE(KIVIVirtualLink, KIVEPrdCnctFamily)
KIV_TIE(KIVIPLMVirtualLink, KIVEPrdCnctFamily)
KIV_TIE(KIVIPublicationImpacts, KIVEPrdCnctFamily)
KIV_TIE(KIVPathKeeperCalls, KIVEPrdCnctFamily)

/// A family is out of date while one of its connectors has lost its target. An update does not
/// change that.
class KIVEPrdCnctFamilyUpdate final : public KIVPrdSpecUpdateAdapter {
  KIV_CLASS(KIVEPrdCnctFamilyUpdate)

 public:
  int Update(const KIVBaseUnknown_var& domain) override {
    return LeadsNowhere() ? 0 : KIVPrdSpecUpdateAdapter::Update(domain);
  }

  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override {
    return KIVPrdSpecUpdateAdapter::IsUpToDate(domain) && !LeadsNowhere();
  }

 private:
  bool LeadsNowhere() {
    const KIVConnectionExt_var connection{KIVIConnection_var(GetFather())};
    return connection && connection->LeadsNowhere(PrdConnectorFamily(this));
  }
};

KIV_DEFINE_CLASS(KIVEPrdCnctFamilyUpdate, KIVPrdSpecUpdateAdapter, KIVDataExtension,
                 "CONNECTORSFAMILY")
KIV_TIE(KIVISpecObject, KIVEPrdCnctFamilyUpdate)
KIV_TIE(KIVISpecUpdate, KIVEPrdCnctFamilyUpdate)

/// A connector family as a KIVIPrdLink. Setting a value adds a connector to the family. The targets
/// are read through the connection.
class KIVEPrdCtorFamilyLink final : public KIVIPrdLink {
  KIV_CLASS(KIVEPrdCtorFamilyLink)

 public:
  KIVIProduct* GetRelay() override {
    return PrdGetProductOfConnection(ConnectionOf(this)).Detach();
  }

  KIVIPrdConnection* GetConnection() override {
    return KIVIPrdConnection_var(ConnectionOf(this)).Detach();
  }

  void UnsetValue() override {}
  PRDLinkType GetLinkType() override { return PRDLinkNone; }

  HRESULT SetGeometryValue(KIVIProduct* product, KIVUnicodeString&,
                           KIVILinkableObject* object) override {
    return Connect(product, object);
  }

  HRESULT SetProductValue(KIVIProduct* product) override { return Connect(product, product); }
  HRESULT SetValue(KIVIPrdObjectPublisher*, KIVUnicodeString&) override { return E_FAIL; }

  HRESULT GetPointedObject(KIVILinkableObject*& object, KIVIProduct*& product) override {
    object = nullptr;
    return ResolveProduct(product);
  }

  /// The publication that the path of the family names. E_FAIL unless the family has exactly one
  /// path.
  HRESULT GetPublisher(KIVIPrdObjectPublisher*& publisher, KIVUnicodeString& publicName) override {
    publisher = nullptr;
    const PrdConnectorFamily family(this);
    if (!family || family.PathCount() != 1) return E_FAIL;
    auto target = PrdPublicPath::Resolve(KIVIProduct_var::Adopt(GetRelay()), family.PathAt(1));
    publicName = target.name;
    publisher = target.publisher.Detach();
    return publisher ? S_OK : E_FAIL;
  }

  HRESULT Resolve(KIVILinkableObject*& object, KIVIProduct*& product, int) override {
    return GetPointedObject(object, product);
  }

  HRESULT ResolveProduct(KIVIProduct*& product) override {
    product = nullptr;
    return E_FAIL;
  }

 private:
  HRESULT Connect(KIVIProduct* product, const KIVILinkableObject_var& target) {
    if (!product) return E_FAIL;
    const KIVIConnector_var connector = product->AddConnector(target, nullptr);
    const KIVIConnection_var connection(ConnectionOf(this));
    if (!connector || !connection) return E_FAIL;
    connection->AddConnector(connector, PrdConnectorFamily(this).ShortName());
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCtorFamilyLink, KIVBaseUnknown, KIVCodeExtension, "CONNECTORSFAMILY")
KIV_TIE(KIVIPrdLink, KIVEPrdCtorFamilyLink)
