/*
 * Presents the connector families of a plain connection as links, so that callers of KIVIPrdLinks
 * need no separate path for it. The connection acts as its own manager of links and reads families
 * and connectors through KIVIConnection and its attributes. Asking for one link by role can create
 * a family, whereas the list methods just read. Requests for inner connections, and changes
 * through SetPrdLink or UnsetLinkValue, are refused.
 */
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"

namespace {

// Clears the out parameter before failing, so that the caller does not go on with an old pointer.
template <class T>
HRESULT Refuse(T*& out) {
  out = nullptr;
  return E_FAIL;
}

// Null and empty lists both fail. The out parameter of the calling method is left as it is, so an
// empty list can come back together with E_FAIL.
template <class List>
HRESULT FailsWhenEmpty(const List* list) {
  return list && !list->IsEmpty() ? S_OK : E_FAIL;
}

}  // namespace

/// Lets a connection that has no manager of links answer KIVIPrdLinks: its connector families stand
/// for the links, and their names for the roles. To change them, use KIVIConnection.
class KIVEPrdSimpleConnection final : public KIVIPrdConnection, public KIVIPrdLinks {
  KIV_CLASS(KIVEPrdSimpleConnection)

 public:
  HRESULT GetConnectionsManager(KIVIPrdConnections*& manager, unsigned char, const char*,
                                const char*, const char*) override {
    return Refuse(manager);
  }

  HRESULT GetLinksManager(KIVIPrdLinks*& manager, unsigned char, const char*, const char*,
                          const char*) override {
    // Detach hands the reference over to the caller, which has to release it.
    manager = KIVIPrdLinks_var(this).Detach();
    return S_OK;
  }

  HRESULT ListConnections(KIVListValKIVBaseUnknown_var*& connections, const IID&) override {
    return Refuse(connections);
  }

  HRESULT GetLinksValue(KIVListValKIVBaseUnknown_var*& links) override { return Refuse(links); }

  KIVIProduct* GetOwnerProduct() override { return PrdProductAbove(GetImpl()).Detach(); }

  HRESULT GetAllPrdLinks(KIVListValKIVBaseUnknown_var*& links) override { return Refuse(links); }

  /// The connector family with the name `role`. It is made when it does not exist yet.
  HRESULT GetPrdLink(const KIVUnicodeString& role, KIVIPrdLink*& link) override {
    const KIVISpecAttrAccess_var attributes(this);
    const KIVIConnection_var connection(this);
    if (!attributes || !connection) return Refuse(link);

    // Positions start at 1, and 0 means not found. With families "A" and "B", role "B" gives 2 and
    // fetches the second family of the attribute, while "C" gives 0 and makes a new one. This
    // relies on ListFamilies naming the families in the order of the attribute.
    const int position = TakeList(connection->ListFamilies()).Locate(role);
    const KIVISpecObject_var family =
        position ? attributes->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, position)
                 : AddFamily(attributes, role);
    if (!family) return Refuse(link);
    link = KIVIPrdLink_var(family).Detach();
    // A family made just above stays in the connection even when it does not answer KIVIPrdLink.
    return link ? S_OK : E_NOINTERFACE;
  }

  HRESULT ListRoles(KIVListValKIVUnicodeString*& roles) override { return Refuse(roles); }

  HRESULT GetPrdLinkList(const KIVUnicodeString& role,
                         KIVListValKIVBaseUnknown_var*& connectors) override {
    const KIVIConnection_var connection(this);
    // The list of one name restricts the answer to the connectors of that family.
    KIVListValKIVUnicodeString families{role};
    connectors = connection ? connection->ListConnectors(&families) : nullptr;
    return FailsWhenEmpty(connectors);
  }

  HRESULT ListLinkRoles(KIVListValKIVUnicodeString*& roles) override {
    const KIVIConnection_var connection(this);
    roles = connection ? connection->ListFamilies() : nullptr;
    return FailsWhenEmpty(roles);
  }

  HRESULT SetPrdLink(const KIVUnicodeString&, KIVIPrdLink*&, unsigned char) override {
    return E_FAIL;
  }

  HRESULT UnsetLinkValue(const KIVUnicodeString&, unsigned char) override { return E_FAIL; }

  HRESULT ListPrdLinks(KIVListValKIVBaseUnknown_var*& links) override {
    const KIVISpecAttrAccess_var attributes(this);
    // These are the families themselves, not their connectors, which come from GetPrdLinkList.
    links = attributes ? attributes->ListValues(kPrdKeys.CONNECTION_ToConnectorsFamily) : nullptr;
    return FailsWhenEmpty(links);
  }

  int RemovePrdLink(const KIVUnicodeString&, KIVIPrdLink*) override { return 1; }
  void AddLinkRole(const KIVUnicodeString&, const KIVUnicodeString&, const KIVUnicodeString&,
                   unsigned char, KIVAttrInOut) override {}
  void RemoveLinkRole(const KIVUnicodeString&) override {}

 private:
  KIVISpecObject_var AddFamily(KIVISpecAttrAccess* attributes, const KIVUnicodeString& name) {
    // The new family is made in the container of the connection itself. An empty name is refused
    // before anything is created.
    const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(this)->GetFeatContainer());
    if (!factory || name.IsEmpty()) return nullptr;
    const KIVISpecObject_var family = factory->CreateConnectorsFamily(name);
    // A family that could not be appended is not returned, so GetPrdLink reports a failure instead
    // of a link outside the connection. The change is announced after the append has succeeded.
    if (!family ||
        FAILED(attributes->AppendSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, family)))
      return nullptr;
    (void)attributes->NotifyListChange(nullptr);
    return family;
  }
};

KIV_DEFINE_CLASS(KIVEPrdSimpleConnection, KIVBaseUnknown, KIVCodeExtension, "CONNECTION")
KIV_TIE(KIVIPrdConnection, KIVEPrdSimpleConnection)
KIV_TIE(KIVIPrdLinks, KIVEPrdSimpleConnection)
