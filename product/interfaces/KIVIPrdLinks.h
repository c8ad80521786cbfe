#pragma once

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The links of a connection, by role. A role holds one link or a list. Lists handed out are new.
KIV_INTERFACE(KIVIPrdLinks, "{C6C3E559-E151-11D4-9F02-00508B675461}")
class KIVIPrdLinks : public virtual KIVBaseUnknown {
 public:
  /// Always E_FAIL: use ListPrdLinks.
  virtual HRESULT GetAllPrdLinks(KIVListValKIVBaseUnknown_var*& links) = 0;

  virtual HRESULT GetPrdLink(const KIVUnicodeString& role, KIVIPrdLink*& link) = 0;

  /// Always E_FAIL: use ListLinkRoles.
  virtual HRESULT ListRoles(KIVListValKIVUnicodeString*& roles) = 0;

  virtual HRESULT GetPrdLinkList(const KIVUnicodeString& role,
                                 KIVListValKIVBaseUnknown_var*& links) = 0;
  virtual HRESULT ListLinkRoles(KIVListValKIVUnicodeString*& roles) = 0;

  /// Sets the link of a role, which is declared when it is new. For a null link, a new one is made
  /// and returned.
  virtual HRESULT SetPrdLink(const KIVUnicodeString& role, KIVIPrdLink*& link,
                             unsigned char isList) = 0;

  /// Removes all values from the role. `removeValues` also deletes them.
  virtual HRESULT UnsetLinkValue(const KIVUnicodeString& role, unsigned char removeValues) = 0;

  virtual HRESULT ListPrdLinks(KIVListValKIVBaseUnknown_var*& links) = 0;

  /// Removes the link from the role. 0 when nothing was removed.
  virtual int RemovePrdLink(const KIVUnicodeString& role, KIVIPrdLink* link) = 0;

  /// Declares a role, also on all instances of the feature that holds the links.
  virtual void AddLinkRole(const KIVUnicodeString& role, const KIVUnicodeString& text1,
                           const KIVUnicodeString& text2, unsigned char isList,
                           KIVAttrInOut quality) = 0;
  virtual void RemoveLinkRole(const KIVUnicodeString& role) = 0;
};
