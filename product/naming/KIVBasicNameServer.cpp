#include "product/naming/KIVBasicNameServer.h"

#include <algorithm>
#include <string>

#include "platform/document/KIVIAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/services/PrdRoots.h"

KIV_DEFINE_CLASS(KIVBasicNameServer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINameServer, KIVBasicNameServer)

namespace {

/// The name of a reference inside a document matters to that document alone.
bool IsLocalProduct(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  return reference && !KIVPrdIsItARootProduct(reference);
}

template <class Claim>
void AppendInOrder(std::vector<const Claim*> claims, KIVListPtrKIVIAlias& objects) {
  std::sort(claims.begin(), claims.end(), [](auto* a, auto* b) { return a->serial < b->serial; });
  for (const Claim* claim : claims) objects.Append(claim->object);
}

}  // namespace

HRESULT KIVBasicNameServer::AddObject(const KIVUnicodeString& name, KIVIAlias* object) {
  if (!object) return S_OK;
  const Entry* const entry = FindLive(name);
  if (!entry) {
    Enter(name, object);
  } else if (entry->holder.object != object) {
    AddConflict(name, object);
    return E_FAIL;
  }
  return S_OK;
}

HRESULT KIVBasicNameServer::AddSubset(KIVICollectionAlias*) { return E_FAIL; }

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString& name, unsigned char) {
  return FindLive(name) ? E_FAIL : S_OK;
}

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString& name) { return IsFree(name, 0); }

HRESULT KIVBasicNameServer::RemoveObject(KIVIAlias* object) {
  return object ? Remove(object->GetAlias(), object) : E_FAIL;
}

HRESULT KIVBasicNameServer::Remove(const KIVUnicodeString& name, KIVIAlias* object) {
  if (!object) return E_FAIL;
  const bool wasConflict = RemoveConflict(name, object);
  const auto found = m_entries.find(name);
  if (found == m_entries.end() || found->second.holder.object != object) {
    return wasConflict ? S_OK : E_FAIL;
  }
  if (--found->second.count == 0) Free(name);
  return S_OK;
}

HRESULT KIVBasicNameServer::InitWithList(KIVListPtrKIVIAlias& objects) {
  ReleaseAll();
  m_entries.reserve(objects.Size());
  HRESULT result = S_OK;
  for (KIVIAlias* const object : objects) {
    if (object && FAILED(KIVBasicNameServer::AddObject(object->GetAlias(), object)))
      result = E_FAIL;
  }
  return result;
}

HRESULT KIVBasicNameServer::GetItem(const KIVUnicodeString& name, KIVIAlias*& object) {
  if (object) object->Release();
  const Entry* const entry = FindLive(name);
  object = entry ? KIVIAlias_var(entry->holder.object).Detach() : nullptr;
  return object ? S_OK : E_FAIL;
}

HRESULT KIVBasicNameServer::CreateName(const KIVUnicodeString& prefix, KIVUnicodeString& name) {
  Numbering& numbering = m_numberings[prefix];
  const KIVUnicodeString stem = prefix;  // the caller may pass one text for both
  const auto isFree = [&](int number) {
    name = stem + std::to_string(number).c_str();
    return SUCCEEDED(IsFree(name, 0));
  };
  while (!numbering.freed.empty()) {
    const int smallest = *numbering.freed.begin();
    if (isFree(smallest)) return S_OK;
    numbering.freed.erase(smallest);
  }
  while (!isFree(numbering.next)) ++numbering.next;
  return S_OK;
}

HRESULT KIVBasicNameServer::Dump(KIVListPtrKIVIAlias& objects) {
  objects.RemoveAll();
  std::vector<const Claim*> holders;
  for (const auto& [name, entry] : m_entries) {
    const KIVIAlias_var& holder = entry.holder.object;
    if (!holder->IsNull() && !IsLocalProduct(holder)) holders.push_back(&entry.holder);
  }
  AppendInOrder(std::move(holders), objects);
  AppendConflicts(objects);
  return S_OK;
}

HRESULT KIVBasicNameServer::GetConflict(KIVListPtrKIVIAlias*& objects) {
  m_conflictList.RemoveAll();
  AppendConflicts(m_conflictList);
  if (m_conflictList.IsEmpty()) return E_FAIL;
  objects = &m_conflictList;
  return S_OK;
}

HRESULT KIVBasicNameServer::GetObjectName(KIVIAlias* object, KIVUnicodeString& name) {
  if (!object) return E_FAIL;
  const auto isHeld = [&](const auto& entry) { return entry.second.holder.object == object; };
  auto found = m_entries.find(object->GetAlias());
  if (found == m_entries.end() || !isHeld(*found)) {
    found = std::find_if(m_entries.begin(), m_entries.end(), isHeld);  // renamed behind our back
  }
  if (found == m_entries.end()) return E_FAIL;
  name = found->first;
  return S_OK;
}

HRESULT KIVBasicNameServer::SetCurrentObject(const KIVIProduct_var& product) {
  if (!product) return E_FAIL;
  m_currentObject = product;
  return S_OK;
}

KIVBasicNameServer::Entry* KIVBasicNameServer::FindLive(const KIVUnicodeString& name) {
  for (;;) {
    const auto found = m_entries.find(name);
    if (found == m_entries.end()) return nullptr;
    if (!found->second.holder.object->IsNull()) return &found->second;
    (void)Remove(name, KIVIAlias_var(found->second.holder.object));
  }
}

void KIVBasicNameServer::Enter(const KIVUnicodeString& name, KIVIAlias* object) {
  m_entries.emplace(name, Entry{{object, ++m_lastSerial}});
}

void KIVBasicNameServer::AddConflict(const KIVUnicodeString& name, KIVIAlias* object) {
  std::vector<Claim>& waiting = m_conflicts[name];
  const auto isIt = [&](const Claim& claim) { return claim.object == object; };
  if (std::any_of(waiting.rbegin(), waiting.rend(), isIt)) return;
  waiting.push_back({object, ++m_lastSerial});
  ++m_conflictCount;
}

void KIVBasicNameServer::ReleaseAll() {
  m_entries.clear();
  m_conflicts.clear();
  m_numberings.clear();
  m_conflictList.RemoveAll();
  m_conflictCount = 0;
  m_currentObject = nullptr;
}

// Conflicts that have become null objects go on the same occasion.
bool KIVBasicNameServer::RemoveConflict(const KIVUnicodeString& name, KIVIAlias* object) {
  const auto found = m_conflicts.find(name);
  if (found == m_conflicts.end()) return false;
  const auto removed = std::erase_if(found->second, [&](const Claim& claim) {
    return claim.object == object || claim.object->IsNull();
  });
  m_conflictCount -= static_cast<int>(removed);
  if (found->second.empty()) m_conflicts.erase(found);
  return removed > 0;
}

void KIVBasicNameServer::Free(const KIVUnicodeString& name) {
  m_entries.erase(name);
  const auto waiting = m_conflicts.find(name);
  if (waiting == m_conflicts.end()) return NoteFreeNumber(name);
  const KIVIAlias_var heir = waiting->second.back().object;
  RemoveConflict(name, heir);
  Enter(name, heir);
}

// "Bolt12" frees 2 of the prefix "Bolt1" and 12 of "Bolt".
void KIVBasicNameServer::NoteFreeNumber(const KIVUnicodeString& name) {
  constexpr int kMostDigits = 9;
  const KIVWChar* const text = name.ConvertToWChar();
  const int length = name.GetLengthInChar();
  int number = 0;
  for (int at = length - 1, weight = 1; at >= 0 && length - at <= kMostDigits; --at, weight *= 10) {
    if (text[at] < '0' || text[at] > '9') return;
    number += (text[at] - '0') * weight;
    const auto numbering = m_numberings.find(name.SubString(0, at));
    if (text[at] != '0' && numbering != m_numberings.end() && number < numbering->second.next) {
      numbering->second.freed.insert(number);
    }
  }
}

void KIVBasicNameServer::AppendConflicts(KIVListPtrKIVIAlias& objects) const {
  std::vector<const Claim*> claims;
  for (const auto& [name, waiting] : m_conflicts) {
    for (const Claim& claim : waiting) {
      if (!claim.object->IsNull()) claims.push_back(&claim);
    }
  }
  AppendInOrder(std::move(claims), objects);
}
