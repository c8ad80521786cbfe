#include "product/naming/KIVHybridNameServer.h"

#include "platform/document/KIVIAlias.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/services/PrdErrors.h"
#include "product/services/PrdRoots.h"

KIV_DEFINE_CLASS(KIVHybridNameServer, KIVBasicNameServer, KIVImplementation)
KIV_TIE(KIVINameServer, KIVHybridNameServer)

HRESULT KIVHybridNameServer::IsFree(const KIVUnicodeString& name) {
  const KIVIProduct_var asking = std::exchange(m_currentObject, nullptr);
  if (!asking || KIVPrdIsItARootProduct(asking)) {
    for (const KIVINameServer_var& superSet : SuperSets()) {
      if (const HRESULT result = superSet->IsFree(name); FAILED(result)) return result;
    }
  }
  return IsFree(name, 1);
}

HRESULT KIVHybridNameServer::AddSuperSet(KIVINameServer* server) {
  if (!server) return S_OK;
  if (m_superSets.Locate(server)) return E_UNEXPECTED;
  m_superSets.Append(server);
  return S_OK;
}

HRESULT KIVHybridNameServer::RemoveSuperSet(KIVINameServer* server) {
  return server && m_superSets.RemoveValue(server) ? S_OK : E_FAIL;
}

HRESULT KIVHybridNameServer::InitWithList(KIVListPtrKIVIAlias& objects) {
  ReleaseAll();
  (void)AppendList(objects, 0);  // the conflicts can be asked for
  return S_OK;
}

HRESULT KIVHybridNameServer::AppendList(KIVListPtrKIVIAlias& objects, unsigned char) {
  HRESULT result = S_OK;
  for (KIVIAlias* const object : objects) {
    if (!object || m_isClosed) continue;
    const KIVUnicodeString name = object->GetAlias();
    Entry* const entry = FindLive(name);
    if (!entry) {
      Enter(name, object);
    } else if (entry->holder.object == object) {
      ++entry->count;
    } else {
      AddConflict(name, object);
      result = E_FAIL;
    }
  }
  return result;
}

void KIVHybridNameServer::Close() {
  m_isClosed = true;
  m_superSets.RemoveAll();
  ReleaseAll();
}

HRESULT KIVHybridNameServer::AddObject(const KIVUnicodeString& name, KIVIAlias* object) {
  if (!object || object->IsNull() || m_isClosed) return S_OK;
  const KIVIProduct_var product(object);
  if (product && KIVPrdIsItARootProduct(product->GetReferenceProduct())) {
    for (const KIVBasicNameServer_var superSet : SuperSets()) {
      if (superSet) (void)superSet->AddObject(name, object);
    }
  }
  (void)KIVBasicNameServer::AddObject(name, object);  // a conflict is recorded, not refused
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
    // Joined before. Counting the names again would keep them taken after the link has gone.
    for (KIVIAlias* const object : objects) {
      const Entry* const entry = FindLive(object->GetAlias());
      if (entry && entry->holder.object != object) return E_FAIL;
    }
    return S_OK;
  }

  const HRESULT result = AppendList(objects, 1);
  KIVListValKIVBaseUnknown_var path;
  AppendAllSuperSet(objects, path);
  return result;
}

HRESULT KIVHybridNameServer::Remove(const KIVUnicodeString& name, KIVIAlias* object) {
  const HRESULT result = KIVBasicNameServer::Remove(name, object);
  if (FAILED(result)) return result;
  for (const KIVBasicNameServer_var superSet : SuperSets()) {
    if (superSet) (void)superSet->Remove(name, object);
  }
  return result;
}

// A server that is reached on two ways counts the names twice, as Remove later visits it twice.
void KIVHybridNameServer::AppendAllSuperSet(KIVListPtrKIVIAlias& objects,
                                            KIVListValKIVBaseUnknown_var& path) {
  path.Append(this);
  for (const KIVHybridNameServer_var superSet : SuperSets()) {
    if (!superSet) continue;
    if (path.Locate(superSet)) {
      BreakRing(superSet);
      continue;
    }
    (void)superSet->AppendList(objects, 1);
    superSet->AppendAllSuperSet(objects, path);
  }
  path.RemovePosition(path.Size());
}

void KIVHybridNameServer::BreakRing(KIVINameServer* superSet) {
  KIVListPtrKIVIAlias objects;
  (void)Dump(objects);
  if (!objects.IsEmpty()) {
    PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_912", {objects[1]->GetAlias()});
  }
  m_superSets.RemoveValue(superSet);
}

KIVListVal<KIVINameServer_var> KIVHybridNameServer::SuperSets() {
  for (int position = m_superSets.Size(); position >= 1; --position) {
    const KIVHybridNameServer_var superSet(m_superSets[position]);
    if (superSet && superSet->m_isClosed) m_superSets.RemovePosition(position);
  }
  return m_superSets;
}
