// Product connections and their holders. An application keeps connections and links in a product
// connection, by role. A role can also have a holder, which points at a connection that another
// object owns.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIUserId.h"
#include "platform/document/KIVInit.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVLog.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/links/KIVPrdManagerAdapter.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdConnectionRelay.h"

namespace {

/// The start-up from which a manager of connections is made, the catalog that has it, and the
/// container in which the manager lies.
struct ManagerHome {
  // A null in any one of the three makes the whole set incomplete, and GetManager then uses its
  // standard set instead of mixing the two. For example, a start-up and a catalog given with a
  // null container are both passed over.
  bool IsComplete() const { return startUp && container && catalog; }

  const char* startUp;
  // The defaults here and for the catalog hold only where the initializer leaves the member out,
  // as the standard sets in KIVEPrdConnection do. A null passed explicitly stays null, which is
  // what IsComplete looks for.
  const char* container = "ConnectionCont";
  const char* catalog = "ProductModel.feat";
};

// Gets the container ready for a manager to be made in it. With `create` false a missing container
// is not made, but one that exists is still initialized and has its catalog opened.
void PrepareContainer(KIVDocument* document, const ManagerHome& home, bool create) {
  KIVIContainer_var container = KIVGetApplicativeContainer(document, home.container);
  if (!container && create) {
    container =
        KIVCreateApplicativeContainer(document, home.container, "KIVFeatCont", home.container);
  }
  if (const KIVInit_var init{container}) {
    init->Init(false);
    document->AddTransactionsOnNewContainers(container);
  }
  // The start-up lies in this catalog, so the catalog is opened here, before GetManager activates
  // the extension. The result of opening is ignored; a failure shows up at the earliest in
  // GetManager's final query.
  if (const KIVICatalogManager_var catalogs{container}) {
    KIVBaseUnknown_var opened;
    (void)catalogs->OpenCatalog(home.catalog, "KIVIContainer", opened.Out());
    if (const KIVIUserId_var id{container}) id->SetUserId(home.container);
  }
}

// Keeps the values of the attribute that answer `iid`, in their order. The result is empty, not
// null, when none does; HandOut turns that into null and E_FAIL.
KIVListValKIVBaseUnknown_var ListAnswering(KIVISpecAttrAccess* owner, KIVISpecAttrKey* key,
                                           const IID& iid) {
  KIVListValKIVBaseUnknown_var found;
  for (const KIVBaseUnknown_var& value : TakeList(owner->ListValues(key))) {
    if (value->Answers(iid)) found.Append(value);
  }
  return found;
}

/// Moves `list` into a new list, `out`. Null and E_FAIL when it is empty.
HRESULT HandOut(KIVListValKIVBaseUnknown_var list, KIVListValKIVBaseUnknown_var*& out) {
  out = NewListOrNull(std::move(list));
  return out ? S_OK : E_FAIL;
}

}  // namespace

class KIVEPrdConnection final : public KIVIPrdConnection, public PrdConnectorListener {
  KIV_CLASS(KIVEPrdConnection)

 public:
  HRESULT GetConnectionsManager(KIVIPrdConnections*& manager, unsigned char create,
                                const char* startUp, const char* container,
                                const char* catalog) override {
    return GetManager(IID_KIVIPrdConnections, create, {startUp, container, catalog},
                      {"`PRDCXMANAGER`@`ProductModel.feat`"}, manager);
  }

  HRESULT GetLinksManager(KIVIPrdLinks*& manager, unsigned char create, const char* startUp,
                          const char* container, const char* catalog) override {
    return GetManager(IID_KIVIPrdLinks, create, {startUp, container, catalog},
                      {"`PRDLINKMANAGER`@`ProductModel.feat`"}, manager);
  }

  // Answers the connections stored directly plus those reached through holders. With two direct
  // connections and one PRDCXLINK that holds a third, the list has three entries. Duplicates are
  // not filtered out, so a connection that is both stored and held appears twice.
  HRESULT ListConnections(KIVListValKIVBaseUnknown_var*& connections, const IID& iid) override {
    const KIVISpecAttrAccess_var attributes = Attributes();
    auto found = ListAnswering(attributes, kPrdKeys.PRDCONNECTION_Connections, iid);
    const auto holders =
        ListAnswering(attributes, kPrdKeys.PRDCONNECTION_Connections, IID_KIVIPrdConnections);
    // Positions start at 1. Because the loop runs backwards, the connections of the last holder
    // come first among those appended.
    for (int i = holders.Size(); i >= 1; --i) {
      // Answering KIVIPrdConnections is not enough to be a holder, since PRDCXMANAGER answers it
      // too. Only the two holder types are opened.
      if (!holders[i]->IsAKindOf("PRDCXLINK") && !holders[i]->IsAKindOf("PRDCXLINKS")) continue;
      // Starts as null for each holder. The result of the call can be ignored, because a holder
      // that fails leaves null or an empty list, and neither adds anything.
      KIVListValKIVBaseUnknown_var* held = nullptr;
      (void)KIVIPrdConnections_var(holders[i])->ListPrdConnections(held, iid);
      found.Append(TakeList(held));
    }
    return HandOut(std::move(found), connections);
  }

  // Unlike ListConnections, applies no interface filter and looks into no holders.
  HRESULT GetLinksValue(KIVListValKIVBaseUnknown_var*& links) override {
    return HandOut(TakeList(Attributes()->ListValues(kPrdKeys.PRDCONNECTION_Links)), links);
  }

  KIVIProduct* GetOwnerProduct() override { return PrdProductAbove(GetImpl()).Detach(); }

  void OnInit(KIVIConnector* connector) override { OnConnectorWarning(PrdWarnInit, connector); }

 private:
  // Callers use the result without a null check and rely on the assertion here.
  KIVISpecAttrAccess_var Attributes() {
    const KIVISpecAttrAccess_var hAcc(this);
    KIV_ASSERT(!!hAcc);
    return hAcc;
  }

  // Makes the manager on the reference if need be, but looks it up from this object, so that a
  // manager of the instance's own is found as well. `iid` must be the interface of `Manager`,
  // because the query writes through an untyped pointer. On success the caller owns a reference.
  template <class Manager>
  HRESULT GetManager(const IID& iid, bool create, const ManagerHome& wanted,
                     const ManagerHome& standard, Manager*& manager) {
    manager = nullptr;
    const KIVIExtendable_var extThis(this);
    KIV_ASSERT(!!extThis);
    // In files of older versions, an instance can have a manager of connections or links of its
    // own, beside the one on its reference. Only make one when there is none.
    if (PrdListExtensions(GetImpl(), iid).IsEmpty()) {
      // The manager of connections or links is made on the reference, so all instances show it. An
      // instance with a manager of its own would have two as soon as the reference gets one.
      const ManagerHome& home = wanted.IsComplete() ? wanted : standard;
      const KIVIExtendable_var original(PrdReferenceObjectOf(GetImpl()));
      // Has to come before ActivateExtension, which is given the name of the container prepared
      // here.
      if (KIVDocument* document = PrdDocumentOf(original)) PrepareContainer(document, home, create);
      if (original) (void)original->ActivateExtension(home.startUp, home.container, create);
    }
    KIV_var<Manager> found;
    const HRESULT result = extThis->QueryTopExtension(iid, found.OutVoid());
    manager = found.Detach();
    return result;
  }

  void PassOn(const PrdConnectorEvent& event) override {
    for (const KIVBaseUnknown_var& user : PrdListExtensions(GetImpl(), IID_KIVICstChanged)) {
      event.SendTo(user);
    }
  }
};

KIV_DEFINE_CLASS(KIVEPrdConnection, KIVBaseUnknown, KIVCodeExtension, "PRDCONNECTION")
KIV_TIE(KIVIPrdConnection, KIVEPrdConnection)
KIV_TIE(KIVICstChanged, KIVEPrdConnection)

/// The connections of a product connection, by role.
class KIVEPrdCxManager final : public KIVPrdManagerAdapter {
  KIV_CLASS(KIVEPrdCxManager)
};

KIV_DEFINE_CLASS(KIVEPrdCxManager, KIVPrdManagerAdapter, KIVCodeExtension, "PRDCXMANAGER")
KIV_TIE(KIVIPrdConnections, KIVEPrdCxManager)

/// Points at connections that another object owns. A holder has no roles: it answers all that it
/// holds, whatever role is asked for.
class KIVPrdCxHolder : public KIVIPrdConnections {
  KIV_CLASS(KIVPrdCxHolder)

 public:
  // The role is dropped, and the derived class's ListPrdConnections supplies the list.
  HRESULT GetPrdConnectionList(const KIVUnicodeString&,
                               KIVListValKIVBaseUnknown_var*& connections) override {
    return ListPrdConnections(connections, IID_KIVIPrdConnection);
  }
  HRESULT ListLinkRoles(KIVListValKIVUnicodeString*& roles) override {
    roles = nullptr;
    return E_FAIL;
  }
  HRESULT SetPrdConnection(const KIVUnicodeString&, KIVIPrdConnection*&, unsigned char,
                           unsigned char) override {
    return E_FAIL;
  }
  HRESULT UnsetConnectionValue(const KIVUnicodeString&, unsigned char) override { return E_FAIL; }
  // Nothing is returned here or from RemoveLinkRole, so a caller gets no sign that the role was
  // ignored.
  void AddLinkRole(const KIVUnicodeString&, const KIVUnicodeString&, const KIVUnicodeString&,
                   unsigned char, KIVAttrInOut) override {}
  void RemoveLinkRole(const KIVUnicodeString&) override {}

 protected:
  /// The answers of RemovePrdConnection.
  enum { kOnlyOneHeld = -1, kNotHeld = 0, kRemoved = 1 };
};

KIV_DEFINE_CLASS(KIVPrdCxHolder, KIVBaseUnknown, KIVCodeExtension)

/// Holds one connection.
class KIVEPrdCxLink final : public KIVPrdCxHolder {
  KIV_CLASS(KIVEPrdCxLink)

 public:
  // Has two kinds of failure. With nothing held, the list is null and the result E_FAIL. With a
  // held object that does not answer `iid`, the result is E_NOINTERFACE and the caller still
  // receives an empty list, which it has to release.
  HRESULT ListPrdConnections(KIVListValKIVBaseUnknown_var*& connections, const IID& iid) override {
    const KIVISpecObject_var held = Held();
    connections = held ? new KIVListValKIVBaseUnknown_var : nullptr;
    if (!held) return E_FAIL;
    if (!held->Answers(iid)) return E_NOINTERFACE;
    connections->Append(held);
    return S_OK;
  }

  HRESULT GetPrdConnection(const KIVUnicodeString&, KIVIPrdConnection*& connection) override {
    const KIVISpecObject_var held = Held();
    connection = KIVIPrdConnection_var(held).Detach();
    if (!held) return E_FAIL;
    return connection ? S_OK : E_NOINTERFACE;
  }

  // Removes nothing, even when the connection matches: kOnlyOneHeld tells the caller that it is
  // the sole one and is still held.
  int RemovePrdConnection(KIVIPrdConnection* connection, const KIVUnicodeString*) override {
    if (connection) return Held() == connection ? kOnlyOneHeld : kNotHeld;
    KIVSysLogAbend("KIVEPrdCxLink::RemovePrdConnection called with a NULL argument");
    return kNotHeld;
  }

 private:
  // Null both when the attributes can't be reached and when no connection is set; callers treat
  // the two alike.
  KIVISpecObject_var Held() {
    const KIVISpecAttrAccess_var attributes(this);
    return attributes ? attributes->GetSpecObject(kPrdKeys.PRDCXLINK_Connection) : nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCxLink, KIVPrdCxHolder, KIVCodeExtension, "PRDCXLINK")
KIV_TIE(KIVIPrdConnections, KIVEPrdCxLink)

/// Holds a list of connections.
class KIVEPrdCxLinks final : public KIVPrdCxHolder {
  KIV_CLASS(KIVEPrdCxLinks)

 public:
  HRESULT ListPrdConnections(KIVListValKIVBaseUnknown_var*& connections, const IID& iid) override {
    connections = nullptr;
    const KIVISpecAttrAccess_var attributes(this);
    if (!attributes) return E_FAIL;
    return HandOut(ListAnswering(attributes, kPrdKeys.PRDCXLINKS_Connections, iid), connections);
  }

  // A list has no single connection to answer, so this fails even when exactly one is held.
  HRESULT GetPrdConnection(const KIVUnicodeString&, KIVIPrdConnection*& connection) override {
    connection = nullptr;
    return E_FAIL;
  }

  int RemovePrdConnection(KIVIPrdConnection* connection, const KIVUnicodeString*) override {
    KIVISpecAttrKey* const key = kPrdKeys.PRDCXLINKS_Connections;
    const KIVISpecAttrAccess_var attributes(this);
    // Position 0 stands for "not found" and also covers a null connection or missing attributes,
    // so all three end in kNotHeld.
    const int position = attributes && connection ? attributes->GetPosition(key, connection) : 0;
    if (position == 0) return kNotHeld;
    // Checked before the removal, so the last connection stays in the list. With three held, a
    // match at position 2 is removed and gives kRemoved; with one held, the match stays and gives
    // kOnlyOneHeld.
    if (PrdHoldsExactly(1, attributes, key)) return kOnlyOneHeld;

    (void)attributes->RemoveElement(key, position);
    const KIVListValKIVISpecAttrKey_var changed{key};
    (void)attributes->SynchronizeKeys(&changed);
    return kRemoved;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCxLinks, KIVPrdCxHolder, KIVCodeExtension, "PRDCXLINKS")
KIV_TIE(KIVIPrdConnections, KIVEPrdCxLinks)
