/*
 * Turns requests by role name into changes in two places: the role attribute of the manager, and
 * the list in which the product connection owns the values. Most methods build a short-lived
 * StoredRole from the name and the owned list, and it does the reading, storing and removing.
 * Storing gives a value its owner before the role points at it; removing clears the role before
 * the value is deleted. A connection that already has a father goes through a holder, which is
 * then asked the same questions one level down.
 */
#include "product/links/KIVPrdManagerAdapter.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIExtension.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/system/KIVLog.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/pointing/PrdConnectionRelay.h"

// A product connection keeps links and inner connections by role. A role is an attribute of its
// manager, an extension feature, and only points at these values. The product connection owns them
// in "_Links" or "_Connections". When another feature owns an inner connection, the role points at
// a holder, a feature that points at this connection.

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

/// A holder keeps an inner connection that another feature owns. It answers this when it is asked
/// to remove its only one.
constexpr int kLastOfHolder = -1;

bool IsList(KIVISpecAttrKey* key) { return key->GetType() == tk_list; }
bool IsSingleHolder(KIVBaseUnknown* value) { return value && value->IsAKindOf("PRDCXLINK"); }
bool IsListHolder(KIVBaseUnknown* value) { return value && value->IsAKindOf("PRDCXLINKS"); }
bool IsHolder(KIVBaseUnknown* value) { return IsSingleHolder(value) || IsListHolder(value); }

/// Brings a pointing attribute of every instance in step with that of the feature.
void SynchronizeInstances(KIVISpecObject* feature, KIVISpecAttrKey* key, KIVISpecObject* owner,
                          int isWrite) {
  // Without an owner there is no scope in which to look for instances, so nothing is synchronised.
  if (!owner) return;
  const KIVListValKIVISpecAttribute_var attributes{feature->GetAttribute(key->GetName())};
  (void)KIVSpecSmartSynchroAllInstances(feature, nullptr, 1, &attributes, owner, nullptr, isWrite,
                                        1);
}

/// Deletes the extension features of a value, and answers their number.
int RemoveExtensions(KIVBaseUnknown* value) {
  const Objects extensions = PrdListExtensions(value, IID_LifeCycleObject);
  for (const LifeCycleObject_var extension : extensions) extension->remove(0);
  return extensions.Size();
}

/// Deletes a link or connection, and its extension features, from the list that owns it. Answers
/// how many features it has deleted.
int DeleteValue(KIVISpecAttrAccess* owner, KIVISpecAttrKey* list, KIVBaseUnknown* value) {
  // The extensions go first, while the value still exists to list them. A value with two
  // extensions counts as 3 removals.
  const int removals = RemoveExtensions(value) + 1;
  (void)owner->RemoveSpecObject(list, value);  // the role no longer points at it
  return removals;
}

HRESULT PutInHolder(const KIVISpecObject_var& holder, const KIVISpecObject_var& connection) {
  // The two kinds of holder keep their connections in different attributes. For a single holder,
  // the write replaces the connection it had.
  KIVISpecAttrKey* const key =
      IsListHolder(holder) ? kPrdKeys.PRDCXLINKS_Connections : kPrdKeys.PRDCXLINK_Connection;
  const HRESULT result = KIVISpecAttrAccess_var(holder)->SetSpecObject(key, connection);
  if (SUCCEEDED(result)) {
    SynchronizeInstances(holder, key, KIVClosestCommonOwner(holder, connection), 1);
  }
  return result;
}

KIVISpecObject_var BaseOf(KIVBaseUnknown* manager) {
  // The manager is an extension feature, and the feature it extends is the product connection. The
  // result is null when the manager extends nothing.
  const KIVIExtension_var extension(manager);
  return extension ? extension->GetExtendedFeature() : nullptr;
}

/// A role: the attribute of a manager that points at links or inner connections. Converts to false
/// when the manager has no such attribute.
class StoredRole {
 public:
  /// `ownedList` is the attribute in which the product connection owns the links or connections of
  /// the role: "_Links" or "_Connections".
  StoredRole(KIVBaseUnknown* manager, const KIVUnicodeString& name, KIVISpecAttrKey* ownedList)
      : m_manager(manager), m_attributes(manager), m_ownedList(ownedList) {
    const KIVISpecAttrAccess_var& hAcc = m_attributes;
    KIV_ASSERT(!!hAcc);
    KIVISpecAttrKey* const key = m_attributes->GetAttrKey(name);
    // For a list, the type of its elements counts. An attribute of another type, such as an
    // integer or a list of strings, leaves m_key null and is no role. Callers can therefore try
    // the names of arbitrary attributes, as RemovePrdConnection does.
    if (key && (IsList(key) ? key->GetListType() : key->GetType()) == tk_component) m_key = key;
  }

  explicit operator bool() const { return m_key != nullptr; }
  bool HasValue() const { return m_key && m_attributes->HasValue(m_key); }
  // Concerns the kind of attribute, where HoldsSeveral concerns its present content: a list with
  // one entry takes several but does not hold several. The role must exist, because the key is
  // used without a test.
  bool TakesSeveral() const { return IsList(m_key); }
  bool HoldsSeveral() const { return m_attributes->GetListSize(m_key) > 1; }

  /// The value of a role that holds one value; empty for a list.
  KIVISpecObject_var Single() const { return m_attributes->GetSpecObject(m_key); }

  // In a list, position 0 means that the value is absent. The role must exist here too.
  bool Holds(KIVBaseUnknown* value) const {
    return IsList(m_key) ? m_attributes->GetPosition(m_key, value) != 0 : Single() == value;
  }

  // A missing role gives an empty list. Callers work on the returned list, so they can change the
  // role while they walk through it.
  Objects Values() const { return TakeList(m_key ? m_attributes->ListValues(m_key) : nullptr); }

  /// The factory of the container in which new values are made.
  KIVIAsmPiecesFactory_var Factory() const {
    const KIVISpecObject_var base = Base();
    // New values go into the container of the father of the product connection, or into its own
    // container when it has no father.
    const KIVISpecObject_var father = base->GetFather();
    return (father ? father : base)->GetFeatContainer();
  }

  /// Makes the role point at this link or connection, in place of the former one, or in addition
  /// when the role has a list. The product connection becomes the owner.
  HRESULT Store(const KIVISpecObject_var& value) const {
    if (!value) return E_FAIL;
    const KIVISpecAttrAccess_var base(Base());
    // A value that is owned already is not appended again: a link stored under two roles has one
    // entry in the owned list.
    if (!base->GetPosition(m_ownedList, value)) {
      if (const HRESULT result = base->AppendSpecObject(m_ownedList, value); FAILED(result)) {
        return result;
      }
    }
    if (const HRESULT result = m_attributes->SetSpecObject(m_key, value); FAILED(result)) {
      return result;
    }
    (void)base->NotifyChange(m_ownedList);
    // Done after the write, when the manager and the value have their final places from which the
    // common owner is found.
    SynchronizeInstances(m_manager, m_key, KIVClosestCommonOwner(m_manager, value), 1);
    return S_OK;
  }

  /// Removes a value from the role, then deletes it; returns the number of removals. Deleted first,
  /// the value would leave a null entry in the role.
  int Remove(KIVBaseUnknown* value) const {
    // Takes out repeated entries, but leaves the last entry of the role to Unset. From A, B, A,
    // removing A leaves B, and Unset is not needed. From A, A, one goes here and Unset clears the
    // other.
    while (HoldsSeveral() && Holds(value)) {
      // A failure stops before the deletion, so the value keeps its owner and the answer is 0.
      if (FAILED(m_attributes->RemoveSpecObject(m_key, value))) return 0;
    }
    if (Holds(value) && FAILED(Unset())) return 0;
    return Delete(value);
  }

  /// Deletes a link or connection at which the role no longer points. Answers the number of
  /// removals.
  int Delete(KIVBaseUnknown* value) const {
    const KIVISpecAttrAccess_var base(Base());
    const int removals = DeleteValue(base, m_ownedList, value);
    (void)base->NotifyChange(m_ownedList);
    return removals;
  }

  HRESULT Unset() const {
    if (const HRESULT result = m_attributes->Unset(m_key); FAILED(result)) return result;
    if (const KIVIPrdConnection_var connection{Base()}) {
      // With the role empty there is no value from which to find a common owner, so the owner
      // product of the connection serves instead. Adopt takes over the reference that
      // GetOwnerProduct returns.
      const KIVISpecObject_var product = KIVIProduct_var::Adopt(connection->GetOwnerProduct());
      SynchronizeInstances(m_manager, m_key, product, 0);
    }
    return S_OK;
  }

  HRESULT Unset(bool removeValues) const {
    if (!m_key) return E_FAIL;
    // The values must be read before the role is cleared, because afterwards it no longer leads to
    // them. When they are not to be removed, they stay in the owned list.
    const Objects values = removeValues ? Values() : Objects();
    if (const HRESULT result = Unset(); FAILED(result)) return result;
    for (int i = values.Size(); i >= 1; --i) Delete(values[i]);
    return S_OK;
  }

 private:
  KIVISpecObject_var Base() const {
    const KIVISpecObject_var specBase = BaseOf(m_manager);
    const KIVISpecAttrAccess_var hBaseAcc(specBase);
    KIV_ASSERT(specBase && !!hBaseAcc);
    return specBase;
  }

  KIVISpecObject_var m_manager;
  KIVISpecAttrAccess_var m_attributes;
  KIVISpecAttrKey* m_ownedList;
  KIVISpecAttrKey* m_key = nullptr;
};

// Stores a connection that the product connection does not come to own. An existing holder is used
// again where possible; otherwise a new one is made and stored in the role. The role must exist.
HRESULT StoreThroughHolder(const StoredRole& role, const KIVUnicodeString& name,
                           const KIVISpecObject_var& connection, bool isList) {
  for (const KIVBaseUnknown_var& value : role.Values()) {
    // A list holder takes the connection even when the caller did not ask for a list.
    if (IsListHolder(value)) return PutInHolder(value, connection);
  }
  const KIVISpecObject_var stored = role.Single();
  // A role for one value that points directly at a connection is refused, since putting a holder
  // there would displace it. Single() is empty for a role with a list, so past this line `stored`
  // is either empty or a single holder.
  if (role.HasValue() && !role.TakesSeveral() && !IsHolder(stored)) return E_FAIL;
  if (stored && !isList) return PutInHolder(stored, connection);

  const KIVIAsmPiecesFactory_var factory = role.Factory();
  if (!factory) return E_FAIL;
  const KIVISpecObject_var holder =
      isList ? factory->CreateCxLinks(name) : factory->CreateCxLink(name);
  // The holder must belong to the role before it is filled, because PutInHolder looks for the
  // common owner of holder and connection.
  if (const HRESULT result = role.Store(holder); FAILED(result)) return result;

  if (stored) {  // a single holder makes way for a list holder, which takes its connection over
    // Suppose the role points at holder H1 with connection C1, and C2 is added as a list. The role
    // now points at H2, which first takes C1; then H1 is deleted, and H2 takes C2. If C1 cannot be
    // moved, H1 is not deleted.
    const KIVISpecObject_var kept =
        KIVISpecAttrAccess_var(stored)->GetSpecObject(kPrdKeys.PRDCXLINK_Connection);
    if (const HRESULT result = kept ? PutInHolder(holder, kept) : S_OK; FAILED(result))
      return result;
    role.Delete(stored);
  }
  return PutInHolder(holder, connection);
}

int RemoveFromFather(KIVIPrdConnection* connection) {
  const KIVISpecAttrAccess_var father(KIVISpecObject_var(connection)->GetFather());
  // Deletes the connection just when its father owns it in the list of connections; with another
  // father, or none, the answer is 0.
  if (!father || !father->GetPosition(kPrdKeys.PRDCONNECTION_Connections, connection)) return 0;
  return DeleteValue(father, kPrdKeys.PRDCONNECTION_Connections, connection);
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdManagerAdapter, KIVBaseUnknown, KIVDataExtension)

// Roles

void KIVPrdManagerAdapter::AddLinkRole(const KIVUnicodeString& role, const KIVUnicodeString&,
                                       const KIVUnicodeString&, unsigned char isList,
                                       KIVAttrInOut quality) {
  const KIVISpecAttrAccess_var attributes(this);
  // An existing role is left as it is, so the setters can call this each time. The list flag and
  // the quality count at creation only: a role made for one value does not become a list later.
  if (!BaseOf(GetImpl()) || role.IsEmpty() || attributes->GetAttrKey(role)) return;
  const KIVISpecObject_var manager(this);
  KIVListValKIVISpecAttribute_var added{
      isList ? manager->AddAttribute(role, tk_list, tk_component, quality)
             : manager->AddAttribute(role, tk_component, quality)};
  // The entry is null when the attribute could not be added, and then the instances have nothing
  // to take over.
  if (added[1]) (void)manager->SynchronizeAllInstances(&added);
}

void KIVPrdManagerAdapter::RemoveLinkRole(const KIVUnicodeString& role) {
  const KIVISpecObject_var manager(this);
  const KIVISpecAttribute_var attribute = manager->GetAttribute(role);
  if (!attribute) return;
  // This takes away the attribute alone. The method does not touch the lists in which the product
  // connection owns the values.
  manager->RemoveAttribute(attribute);
  (void)manager->SynchronizeAllInstances(nullptr);
}

HRESULT KIVPrdManagerAdapter::ListRoles(KIVListValKIVUnicodeString*& roles) {
  const KIVISpecAttrAccess_var attributes(this);
  roles = attributes ? attributes->ListAttrNames() : nullptr;
  return roles ? S_OK : E_FAIL;
}

HRESULT KIVPrdManagerAdapter::ListLinkRoles(KIVListValKIVUnicodeString*& roles) {
  // The qualified call goes past overrides of ListRoles. KIVEPrdLinkManager refuses ListRoles, for
  // example, and still lists its link roles through this method.
  return KIVPrdManagerAdapter::ListRoles(roles);
}

HRESULT KIVPrdManagerAdapter::ListConnectionRoles(KIVListValKIVUnicodeString*& roles) {
  // Roles of links and of connections are attributes of the same kind, so both lists give the
  // attribute names of the manager. An override of ListLinkRoles applies here as well.
  return ListLinkRoles(roles);
}

void KIVPrdManagerAdapter::AddConnectionRole(const KIVUnicodeString& role,
                                             const KIVUnicodeString& text1,
                                             const KIVUnicodeString& text2, unsigned char isList,
                                             KIVAttrInOut quality) {
  AddLinkRole(role, text1, text2, isList, quality);
}

void KIVPrdManagerAdapter::RemoveConnectionRole(const KIVUnicodeString& role) {
  RemoveLinkRole(role);
}

// Links

HRESULT KIVPrdManagerAdapter::GetAllPrdLinks(KIVListValKIVBaseUnknown_var*& links) {
  links = nullptr;
  return E_FAIL;
}

HRESULT KIVPrdManagerAdapter::GetPrdLink(const KIVUnicodeString& name, KIVIPrdLink*& link) {
  link = nullptr;
  const KIVISpecObject_var value =
      StoredRole(GetImpl(), name, kPrdKeys.PRDCONNECTION_Links).Single();
  // A role with a list fails here even when it has links, because Single() is empty for it;
  // GetPrdLinkList reads such a role.
  if (!value) return E_FAIL;
  link = KIVIPrdLink_var(value).Detach();
  return link ? S_OK : E_NOINTERFACE;
}

HRESULT KIVPrdManagerAdapter::GetPrdLinkList(const KIVUnicodeString& name,
                                             KIVListValKIVBaseUnknown_var*& links) {
  Objects values = StoredRole(GetImpl(), name, kPrdKeys.PRDCONNECTION_Links).Values();
  // The caller receives a new list of its own. A missing role and an empty one look alike: null
  // and E_FAIL.
  links = values.IsEmpty() ? nullptr : new Objects(std::move(values));
  return links ? S_OK : E_FAIL;
}

HRESULT KIVPrdManagerAdapter::ListPrdLinks(KIVListValKIVBaseUnknown_var*& links) {
  links = nullptr;
  const KIVIPrdConnection_var connection(BaseOf(GetImpl()));
  // The links come from the product connection, not from the roles, so a link that no role points
  // at any more can be among them.
  return connection ? connection->GetLinksValue(links) : E_FAIL;
}

HRESULT KIVPrdManagerAdapter::SetPrdLink(const KIVUnicodeString& name, KIVIPrdLink*& link,
                                         unsigned char isList) {
  const KIVIExtension_var extThis(this);
  const KIVISpecAttrAccess_var hAcc(this);
  KIV_ASSERT(!!extThis && !!hAcc);

  // Creates the role on first use. A role that exists keeps its kind, whatever `isList` says.
  AddLinkRole(name, "", "", isList, KIVAttrOut);
  const StoredRole role(GetImpl(), name, kPrdKeys.PRDCONNECTION_Links);
  if (!role) return E_FAIL;
  // A link given by the caller is stored as it is; a null one asks for a new link.
  if (link) return role.Store(link);

  const KIVIAsmPiecesFactory_var factory = role.Factory();
  KIVIPrdLink_var made = factory ? factory->CreatePrdLink(name) : nullptr;
  // Store answers E_FAIL for null, which covers both a missing factory and a failed creation. The
  // caller's pointer is set after success and otherwise stays null.
  const HRESULT result = role.Store(made);
  if (SUCCEEDED(result)) link = made.Detach();
  return result;
}

HRESULT KIVPrdManagerAdapter::UnsetLinkValue(const KIVUnicodeString& name,
                                             unsigned char removeValues) {
  return StoredRole(GetImpl(), name, kPrdKeys.PRDCONNECTION_Links).Unset(removeValues);
}

int KIVPrdManagerAdapter::RemovePrdLink(const KIVUnicodeString& name, KIVIPrdLink* link) {
  if (!link) {
    KIVSysLogAbend("KIVPrdManagerAdapter::RemovePrdLink called with a NULL argument");
    return 0;
  }
  const StoredRole role(GetImpl(), name, kPrdKeys.PRDCONNECTION_Links);
  if (!role || !role.Holds(link)) return 0;
  // When the role has several links, taking this one out of their list counts as one more removal.
  const bool listStays = role.HoldsSeveral();
  const int removals = role.Remove(link);
  // A link without extensions gives 1 when it was alone in its role, and 2 when the role had three
  // links. A failed removal stays 0.
  return removals > 0 && listStays ? removals + 1 : removals;
}

// Connections

HRESULT KIVPrdManagerAdapter::ListPrdConnections(KIVListValKIVBaseUnknown_var*& connections,
                                                 const IID& iid) {
  connections = nullptr;
  const KIVIPrdConnection_var base(BaseOf(GetImpl()));
  if (!base) return E_FAIL;
  Objects* listed = nullptr;
  const HRESULT result = base->ListConnections(listed, iid);
  // The list is taken over before the result is tested, so that it is not lost when the call
  // fails.
  const Objects all = TakeList(listed);
  if (FAILED(result)) return result;

  connections = new Objects;
  for (const KIVBaseUnknown_var& each : all) {
    // Filters once more by interface and drops null entries. When nothing is left, the caller gets
    // an empty list with S_OK.
    if (each && each->Answers(iid)) connections->Append(each);
  }
  return S_OK;
}

HRESULT KIVPrdManagerAdapter::GetPrdConnection(const KIVUnicodeString& name,
                                               KIVIPrdConnection*& connection) {
  connection = nullptr;
  const KIVISpecObject_var value =
      StoredRole(GetImpl(), name, kPrdKeys.PRDCONNECTION_Connections).Single();
  if (!value) return E_FAIL;
  connection = KIVIPrdConnection_var(value).Detach();
  if (connection) return S_OK;
  // The value is not a connection itself, so it is asked as a holder, under the same role name,
  // for the one it keeps.
  const KIVIPrdConnections_var holder(value);
  return holder ? holder->GetPrdConnection(name, connection) : E_NOINTERFACE;
}

HRESULT KIVPrdManagerAdapter::GetPrdConnectionList(const KIVUnicodeString& name,
                                                   KIVListValKIVBaseUnknown_var*& connections) {
  connections = nullptr;
  const StoredRole role(GetImpl(), name, kPrdKeys.PRDCONNECTION_Connections);
  // A role without a value fails, whereas a role whose holders give nothing succeeds with an empty
  // list.
  if (!role.HasValue()) return E_FAIL;

  const Objects values = role.Values();
  Objects all;
  for (const KIVBaseUnknown_var& value : values) {
    // Connections that the role points at directly come first, in role order, followed by those of
    // the holders from the last to the first. A role with H1, C1, H2, C2 gives C1, C2, then the
    // content of H2, then that of H1.
    if (!IsHolder(value)) all.Append(value);
  }
  for (int i = values.Size(); i >= 1; --i) {
    if (!IsHolder(values[i])) continue;
    Objects* listed = nullptr;
    const HRESULT result = KIVIPrdConnections_var(values[i])->GetPrdConnectionList(name, listed);
    const Objects held = TakeList(listed);
    // A holder that fails is passed over, and the others still contribute.
    if (SUCCEEDED(result)) all.Append(held);
  }
  connections = new Objects(std::move(all));
  return S_OK;
}

HRESULT KIVPrdManagerAdapter::SetPrdConnection(const KIVUnicodeString& name,
                                               KIVIPrdConnection*& connection,
                                               unsigned char aggregate, unsigned char isList) {
  const KIVISpecObject_var spec(this);
  const KIVIExtension_var extThis(this);
  const KIVISpecAttrAccess_var hAcc(this);
  KIV_ASSERT(spec && !!extThis && !!hAcc);

  // The role itself becomes a list just for aggregated connections. Otherwise it points at one
  // value, and a list holder behind it keeps the several connections.
  AddLinkRole(name, "", "", aggregate && isList, KIVAttrOut);
  const StoredRole role(GetImpl(), name, kPrdKeys.PRDCONNECTION_Connections);
  // The role has been added by now, even when the call fails for lack of a connection.
  if (!role || !connection) return E_FAIL;

  const KIVISpecObject_var feature(connection);
  // A connection with a father has its owner already, so it goes through a holder even when the
  // caller asks for aggregation.
  if (aggregate && !feature->GetFather()) return role.Store(feature);
  return StoreThroughHolder(role, name, feature, isList);
}

HRESULT KIVPrdManagerAdapter::UnsetConnectionValue(const KIVUnicodeString& name,
                                                   unsigned char removeValues) {
  return StoredRole(GetImpl(), name, kPrdKeys.PRDCONNECTION_Connections).Unset(removeValues);
}

int KIVPrdManagerAdapter::RemovePrdConnection(KIVIPrdConnection* connection,
                                              const KIVUnicodeString* name) {
  if (!connection) return 0;
  if (!name) {
    // Without a name, the first role that points directly at the connection decides, and the
    // search ends there. Holders are not opened in this search.
    for (const KIVUnicodeString& each : TakeList(KIVISpecAttrAccess_var(this)->ListAttrNames())) {
      const StoredRole role(GetImpl(), each, kPrdKeys.PRDCONNECTION_Connections);
      if (role && role.Holds(connection)) return role.Remove(connection);
    }
    // No role points at the connection, but its father may still own it.
    return RemoveFromFather(connection);
  }

  const StoredRole role(GetImpl(), *name, kPrdKeys.PRDCONNECTION_Connections);
  const Objects values = role.Values();
  int removals = 0;
  for (int i = values.Size(); i >= 1; --i) {
    // A missing role has no values, so the loop does not run and the answer is 0.
    if (values[i] == connection) {
      removals += role.Remove(connection);
    } else if (IsHolder(values[i])) {
      const int answer =
          KIVIPrdConnections_var(values[i])->RemovePrdConnection(connection, nullptr);
      // A holder that answers 2 adds 2. One that answers kLastOfHolder is removed whole, with the
      // connection it kept, and adds 1 however many extensions went with it, or 0 if the removal
      // failed.
      removals += answer == kLastOfHolder ? role.Remove(values[i]) > 0 : answer;
    }
  }
  return removals;
}
