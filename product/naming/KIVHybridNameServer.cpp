#include "product/naming/KIVHybridNameServer.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/system/KIVSessionState.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdShownPartNumbers.h"

namespace {

/// The latest numbers that CreateFreeName has given. All servers share them, since the names that
/// are taken elsewhere are much the same for each.
struct LatestNumbers {
  std::unordered_map<KIVUnicodeString, int> byPrefix;
};

}  // namespace

KIV_DEFINE_CLASS(KIVHybridNameServer, KIVBasicNameServer, KIVImplementation)
KIV_TIE(KIVINameServer, KIVHybridNameServer)

HRESULT KIVHybridNameServer::IsFree(const KIVUnicodeString& name) {
  const KIVIProduct_var asking = std::exchange(m_currentObject, nullptr);
  if (asking && !KIVPrdIsItARootProduct(asking)) return IsFree(name, 1);
  for (const KIVHybridNameServer_var& server : ListUpward()) {
    if (const HRESULT result = server->IsFree(name, 1); FAILED(result)) return result;
  }
  return S_OK;
}

HRESULT KIVHybridNameServer::IsFree(const KIVUnicodeString& name, unsigned char flag) {
  const HRESULT result = KIVBasicNameServer::IsFree(name, flag);
  return SUCCEEDED(result) && !PrdFindShownPart(*this, name).IsEmpty() ? E_FAIL : result;
}

HRESULT KIVHybridNameServer::AddSuperSet(KIVINameServer* server) {
  if (!server) return S_OK;
  const KIVHybridNameServer_var superSet(server);
  if (!superSet) return E_NOINTERFACE;
  DropClosedSuperSets();
  if (HasSuperSet(superSet)) return E_UNEXPECTED;
  m_superSets.Append(superSet);
  return S_OK;
}

HRESULT KIVHybridNameServer::RemoveSuperSet(KIVINameServer* server) {
  if (!server || m_superSets.IsEmpty()) return E_FAIL;
  m_superSets.RemoveValue(server);
  return S_OK;
}

// A document that is out of use includes this one too, but ListUpward lacks it. So this looks at
// the super sets of each listed server.
bool KIVHybridNameServer::AnswersTo(const KIVHybridNameServer_var& server) {
  const std::vector<KIVHybridNameServer_var> servers = ListUpward();
  return std::any_of(servers.begin(), servers.end(),
                     [&](const auto& each) { return each->HasSuperSet(server); });
}

std::vector<KIVHybridNameServer_var> KIVHybridNameServer::ListUpward() {
  std::vector<KIVHybridNameServer_var> servers{KIVHybridNameServer_var(this)};
  std::unordered_set<KIVBaseUnknown*> seen{GetImpl()};
  for (std::size_t next = 0; next < servers.size(); ++next) {
    for (const KIVHybridNameServer_var& superSet : servers[next]->SuperSets()) {
      const bool isNew = seen.insert(superSet.GetComponent()).second;
      if (isNew && !superSet->IsOutOfUse()) servers.push_back(superSet);
    }
  }
  return servers;
}

HRESULT KIVHybridNameServer::InitWithList(KIVListPtrKIVIAlias& objects) {
  ReleaseAll();
  (void)AppendList(objects, 0);  // conflicts are recorded, not refused
  return S_OK;
}

HRESULT KIVHybridNameServer::AppendList(KIVListPtrKIVIAlias& objects, unsigned char) {
  HRESULT result = S_OK;
  for (KIVIAlias* const object : objects) {
    if (object && FAILED(Join(object->GetAlias(), object))) result = E_FAIL;
  }
  return result;
}

void KIVHybridNameServer::Refresh(const KIVListPtrKIVIAlias& objects) {
  for (KIVIAlias* const object : objects) {
    KIVUnicodeString name;
    if (SUCCEEDED(GetObjectName(object, name)) && name != object->GetAlias()) {
      (void)Remove(name, object);
    }
    (void)AddObject(object->GetAlias(), object);  // a conflict is recorded, not refused
  }
}

// The assemblies above know most names in this document. So the first name that is free there is
// mostly free everywhere.
KIVUnicodeString KIVHybridNameServer::CreateFreeName(
    const KIVUnicodeString& prefix, const std::function<bool(const KIVUnicodeString&)>& suits) {
  KIVUnicodeString name;
  const auto fits = [&] { return SUCCEEDED(IsFree(name)) && suits(name); };
  for (const KIVHybridNameServer_var& server : ListUpward()) {
    (void)server->CreateName(prefix, name);
    if (fits()) return name;
  }

  // Other documents may have used many numbers. The search starts at the latest number that was
  // given for this prefix, and at 1 again when that number is free.
  int& latest = KIVSessionState<LatestNumbers>().byPrefix[prefix];
  const auto fitsWith = [&](int number) {
    name = prefix + std::to_string(number).c_str();
    return fits();
  };
  if (latest > 0 && fitsWith(latest)) latest = 0;
  while (!fitsWith(++latest)) {
  }
  return name;
}

KIVHybridNameServer::Rival KIVHybridNameServer::FindRival(const KIVUnicodeString& name,
                                                          KIVIAlias* object) {
  return FindRivalIn(ListUpward(), name, object, "");
}

KIVHybridNameServer::Rival KIVHybridNameServer::FindRivalIn(
    const std::vector<KIVHybridNameServer_var>& servers, const KIVUnicodeString& name,
    KIVIAlias* object, const KIVUnicodeString& part) {
  for (const KIVHybridNameServer_var& server : servers) {
    if (const Rival rival = server->FindRivalHere(name, object, part)) return rival;
  }
  return {};
}

KIVHybridNameServer::Rival KIVHybridNameServer::FindRivalHere(const KIVUnicodeString& name,
                                                              KIVIAlias* object,
                                                              const KIVUnicodeString& part) {
  const Claim* const holder = FindLive(name);
  if (holder && !holder->IsOf(object)) {
    const KIVIAlias_var product = holder->object.Get();
    const KIVDocument* const document = PrdDocumentOf(product);
    if (!document) return {product, "", this};  // a program has entered an object of its own
    const KIVUnicodeString file = document->StorageName();
    return {product, file.IsEmpty() ? document->displayName() : file, this};
  }
  const KIVUnicodeString shown = PrdFindShownPart(*this, name, part);
  return shown.IsEmpty() ? Rival() : Rival{nullptr, shown, this};
}

void KIVHybridNameServer::Close() {
  m_isClosed = true;
  // The documents that this one includes may stay open. But the documents above no longer include
  // them through this one, so the names of this server are removed from theirs.
  for (const KIVHybridNameServer_var& superSet : SuperSets()) {
    KIVListPtrKIVIAlias objects;
    (void)Dump(objects);
    for (KIVIAlias* const object : objects) (void)superSet->RemoveObject(object);
  }
  m_superSets.RemoveAll();
  ReleaseAll();
}

HRESULT KIVHybridNameServer::AddObject(const KIVUnicodeString& name, KIVIAlias* object) {
  if (!object || object->IsNull() || m_isClosed) return S_OK;
  const KIVIProduct_var product(object);
  const bool isRoot = product && KIVPrdIsItARootProduct(product->GetReferenceProduct());
  // A conflict is recorded, not refused.
  if (!isRoot) {
    (void)KIVBasicNameServer::AddObject(name, object);
  } else if (!FindClaim(name, object)) {
    (void)Join(name, object);
  } else {
    // The product may have been entered before it became the root of its document. The servers of
    // the documents above do not have it then.
    for (const KIVHybridNameServer_var& superSet : SuperSets()) {
      (void)superSet->AddObject(name, object);
    }
  }
  return S_OK;
}

HRESULT KIVHybridNameServer::AddSubset(KIVICollectionAlias* collection) {
  if (!collection) return E_FAIL;
  KIVINameServer_var server;
  const HRESULT found = collection->GetNameServer(server.Out());
  const KIVHybridNameServer_var subset(server);
  if (FAILED(found) || !subset) return found;

  KIVListPtrKIVIAlias objects;
  (void)subset->Dump(objects);
  if (FAILED(subset->AddSuperSet(this))) {
    // The two servers are linked already. If the names were counted again, they would stay taken
    // after the link is removed.
    for (KIVIAlias* const object : objects) {
      const Claim* const holder = FindLive(object->GetAlias());
      if (holder && !holder->IsOf(object)) return E_FAIL;
    }
    return S_OK;
  }

  if (!AnswersTo(server)) return AppendList(objects, 1);
  // The documents include each other. Takes back the link between the two servers, and enters no
  // names: without the link, they could never be removed.
  subset->BreakRing(this);
  return S_OK;
}

HRESULT KIVHybridNameServer::Remove(const KIVUnicodeString& name, KIVIAlias* object) {
  const HRESULT result = KIVBasicNameServer::Remove(name, object);
  if (FAILED(result) || FindClaim(name, object)) return result;
  for (const KIVHybridNameServer_var& superSet : SuperSets()) {
    (void)superSet->Remove(name, object);
  }
  return result;
}

HRESULT KIVHybridNameServer::Join(const KIVUnicodeString& name, KIVIAlias* object) {
  if (m_isClosed) return S_OK;
  Claim* const known = FindClaim(name, object);
  if (known) ++known->count;
  const bool isFirst = !known;
  HRESULT result = KIVBasicNameServer::AddObject(name, object);
  if (!isFirst) return result;

  for (const KIVHybridNameServer_var& superSet : SuperSets()) {
    if (FAILED(superSet->Join(name, object))) result = E_FAIL;
  }
  return result;
}

void KIVHybridNameServer::BreakRing(const KIVHybridNameServer_var& superSet) {
  KIVListPtrKIVIAlias objects;
  (void)Dump(objects);
  if (!objects.IsEmpty()) {
    PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_912", {objects[1]->GetAlias()});
  }
  m_superSets.RemoveValue(superSet);
}

void KIVHybridNameServer::DropClosedSuperSets() {
  for (int position = m_superSets.Size(); position >= 1; --position) {
    if (m_superSets[position]->m_isClosed) m_superSets.RemovePosition(position);
  }
}

KIVListVal<KIVHybridNameServer_var> KIVHybridNameServer::SuperSets() {
  DropClosedSuperSets();
  return m_superSets;
}
