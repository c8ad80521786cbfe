#pragma once

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The inner connections of a connection, by role. A role has one connection or a list of them. Two
/// kinds of feature answer this: a *manager* has many roles. A *holder* has no roles, only one
/// connection or one list (KIVEPrdConnection.cpp). Lists handed out are new.
KIV_INTERFACE(KIVIPrdConnections, "{C6C3E558-E151-11D4-9F02-00508B675461}")
class KIVIPrdConnections : public virtual KIVBaseUnknown {
 public:
  /// The connections of all roles, as far as they answer `iid`.
  virtual HRESULT ListPrdConnections(KIVListValKIVBaseUnknown_var*& connections,
                                     const IID& iid) = 0;

  virtual HRESULT GetPrdConnection(const KIVUnicodeString& role,
                                   KIVIPrdConnection*& connection) = 0;
  virtual HRESULT GetPrdConnectionList(const KIVUnicodeString& role,
                                       KIVListValKIVBaseUnknown_var*& connections) = 0;

  /// Removes a connection. A manager removes it from `role`, or from the first role that has it
  /// when `role` is null, and returns the number of removals. A holder, which has no roles, returns
  /// 1 when it has removed the connection, and 0 when it does not have the connection. It returns
  /// -1, and removes nothing, when this is its only connection.
  virtual int RemovePrdConnection(KIVIPrdConnection* connection, const KIVUnicodeString* role) = 0;

  virtual HRESULT ListLinkRoles(KIVListValKIVUnicodeString*& roles) = 0;

  /// Puts a connection into the role, which is declared when it is new. With `aggregate`, a
  /// connection without an owner becomes part of this one and is removed with it; any other is only
  /// pointed at. E_FAIL for a null connection.
  virtual HRESULT SetPrdConnection(const KIVUnicodeString& role, KIVIPrdConnection*& connection,
                                   unsigned char aggregate, unsigned char isList) = 0;

  /// Removes all values from the role. `removeValues` also deletes them.
  virtual HRESULT UnsetConnectionValue(const KIVUnicodeString& role,
                                       unsigned char removeValues) = 0;

  /// Declares a role, also on all instances of the manager.
  virtual void AddLinkRole(const KIVUnicodeString& role, const KIVUnicodeString& text1,
                           const KIVUnicodeString& text2, unsigned char isList,
                           KIVAttrInOut quality) = 0;
  virtual void RemoveLinkRole(const KIVUnicodeString& role) = 0;
};
