/*
 * Puts product links and product connections behind one class that answers two interfaces with
 * parallel sets of calls. A caller names a role and then reads, sets or unsets the value kept
 * under it. The role itself is added and removed by separate calls, so emptying a role and
 * dropping it are different acts. Read calls hand their result back through a reference parameter
 * and report success in the HRESULT.
 */
#pragma once

#include "platform/feature/KIVISpecAttrKey.h"
#include "product/interfaces/KIVIPrdConnections.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdManagerAdapter)

/// Keeps the links or the inner connections of a product connection, each under the name of a role.
/// The roles are attributes of a manager, an extension feature of the connection. One derived class
/// answers KIVIPrdLinks, another one KIVIPrdConnections.
class KIVPrdManagerAdapter : public KIVIPrdLinks, public KIVIPrdConnections {
  KIV_CLASS(KIVPrdManagerAdapter)

 public:
  /// Second names of ListLinkRoles, AddLinkRole and RemoveLinkRole.
  HRESULT ListConnectionRoles(KIVListValKIVUnicodeString*& roles);

  // Takes the arguments of AddLinkRole in the same order, but is not declared as an override of an
  // interface.
  void AddConnectionRole(const KIVUnicodeString& role, const KIVUnicodeString& text1,
                         const KIVUnicodeString& text2, unsigned char isList, KIVAttrInOut quality);
  void RemoveConnectionRole(const KIVUnicodeString& role);

  // KIVIPrdLinks
  HRESULT GetAllPrdLinks(KIVListValKIVBaseUnknown_var*& links) override;
  HRESULT GetPrdLink(const KIVUnicodeString& role, KIVIPrdLink*& link) override;
  HRESULT ListRoles(KIVListValKIVUnicodeString*& roles) override;
  HRESULT GetPrdLinkList(const KIVUnicodeString& role,
                         KIVListValKIVBaseUnknown_var*& links) override;
  HRESULT ListLinkRoles(KIVListValKIVUnicodeString*& roles) override;
  // The pointer comes in by non-const reference, so a caller needs a variable to pass, not a
  // temporary, and must expect that it can be changed.
  HRESULT SetPrdLink(const KIVUnicodeString& role, KIVIPrdLink*& link,
                     unsigned char isList) override;
  HRESULT UnsetLinkValue(const KIVUnicodeString& role, unsigned char removeValues) override;
  HRESULT ListPrdLinks(KIVListValKIVBaseUnknown_var*& links) override;
  int RemovePrdLink(const KIVUnicodeString& role, KIVIPrdLink* link) override;
  void AddLinkRole(const KIVUnicodeString& role, const KIVUnicodeString& text1,
                   const KIVUnicodeString& text2, unsigned char isList,
                   KIVAttrInOut quality) override;
  void RemoveLinkRole(const KIVUnicodeString& role) override;

  // KIVIPrdConnections
  HRESULT ListPrdConnections(KIVListValKIVBaseUnknown_var*& connections, const IID& iid) override;
  HRESULT GetPrdConnection(const KIVUnicodeString& role, KIVIPrdConnection*& connection) override;
  HRESULT GetPrdConnectionList(const KIVUnicodeString& role,
                               KIVListValKIVBaseUnknown_var*& connections) override;
  // Here the role comes second and as a pointer, so a caller can pass null for it, whereas
  // RemovePrdLink takes the role first and by reference.
  int RemovePrdConnection(KIVIPrdConnection* connection, const KIVUnicodeString* role) override;
  HRESULT SetPrdConnection(const KIVUnicodeString& role, KIVIPrdConnection*& connection,
                           unsigned char aggregate, unsigned char isList) override;
  HRESULT UnsetConnectionValue(const KIVUnicodeString& role, unsigned char removeValues) override;
};
