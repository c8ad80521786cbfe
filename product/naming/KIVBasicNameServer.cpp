/*
 * Keeps one holder for each name and a list of the other objects that claim it. AddObject either
 * makes a new holder or queues a claim; Remove counts a claim down and, when the holder reaches
 * zero, Free passes the name to an heir or gives it up. Lookups through FindLive remove deleted
 * holders on the way, so even a question such as IsFree can change the tables. CreateName relies
 * on numberings by prefix, which AddObject moves on and NoteFreeNumber refills.
 */
#include "product/naming/KIVBasicNameServer.h"

#include <algorithm>
#include <string>

#include "platform/document/KIVIAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

KIV_DEFINE_CLASS(KIVBasicNameServer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINameServer, KIVBasicNameServer)

namespace {

/// Whether the product has a reference that is not the root of a document. The name of such a
/// reference matters to its own document alone.
bool IsLocalProduct(const KIVIProduct_var& product) {
  // Without a product or a reference the answer is false, so Dump keeps such objects.
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  return reference && !KIVPrdIsItARootProduct(reference);
}

template <class Claim>
void AppendInOrder(std::vector<const Claim*> claims, KIVListPtrKIVIAlias& objects) {
  // Removals shuffle the holders and the conflicts are hashed, so only the serials can bring back
  // the order of entry.
  std::sort(claims.begin(), claims.end(), [](auto* a, auto* b) { return a->serial < b->serial; });
  for (const Claim* claim : claims) objects.Append(claim->object);
}

}  // namespace

HRESULT KIVBasicNameServer::AddObject(const KIVUnicodeString& name, KIVIAlias* object) {
  if (!object) return S_OK;
  const Claim* const holder = FindLive(name);
  if (!holder) {
    // Slot i of m_index stands for m_holders[i], so both have to grow together.
    m_index.Append(name.Hash());
    m_holders.push_back({name, {object, ++m_lastSerial}});
    if (m_latestNumbering && name == m_latestName) {
      // Spares the next CreateName a test of this number: once Bolt3 is entered, `next` goes from
      // 3 to 4. Clearing the pointer keeps it from being counted twice.
      ++std::exchange(m_latestNumbering, nullptr)->next;
    }
    return S_OK;
  }
  if (holder->IsOf(object)) return S_OK;
  // An object that already waits is not queued again, but still gets E_FAIL.
  if (!FindClaim(name, object)) {
    m_conflicts[name].push_back({object, ++m_lastSerial});
    ++m_conflictCount;
  }
  return E_FAIL;
}

HRESULT KIVBasicNameServer::AddSubset(KIVICollectionAlias*) { return E_FAIL; }

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString& name, unsigned char) {
  return FindLive(name) ? E_FAIL : S_OK;
}

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString& name) { return IsFree(name, 0); }

HRESULT KIVBasicNameServer::RemoveObject(KIVIAlias* object) {
  // This looks under the present alias. After a rename, the old entry can only be removed by
  // Remove with the old name.
  return object ? Remove(object->GetAlias(), object) : E_FAIL;
}

HRESULT KIVBasicNameServer::Remove(const KIVUnicodeString& name, KIVIAlias* object) {
  Claim* const claim = object ? FindClaim(name, object) : nullptr;
  if (!claim) return E_FAIL;
  if (--claim->count > 0) return S_OK;
  // This can erase the entry that `claim` points to, when a waiting object was removed. So the
  // holder is looked up afresh, and the name is freed only if the holder itself has reached zero.
  DropSpentConflicts(name);
  if (FindHeld(name)->count == 0) Free(name);
  return S_OK;
}

bool KIVBasicNameServer::IsContested(const KIVUnicodeString& name) {
  DropSpentConflicts(name);
  return m_conflicts.contains(name);
}

HRESULT KIVBasicNameServer::InitWithList(KIVListPtrKIVIAlias& objects) {
  ReleaseAll();
  HRESULT result = S_OK;
  for (KIVIAlias* const object : objects) {
    // The qualified call stays in this class even if a derived server overrides AddObject. A clash
    // does not end the loop: the object is queued and the result becomes E_FAIL.
    if (object && FAILED(KIVBasicNameServer::AddObject(object->GetAlias(), object)))
      result = E_FAIL;
  }
  return result;
}

HRESULT KIVBasicNameServer::GetItem(const KIVUnicodeString& name, KIVIAlias*& object) {
  // The pointer passed in must be null or a reference that the caller gives up.
  if (object) object->Release();
  const Claim* const holder = FindLive(name);
  object = holder ? KIVIAlias_var(holder->object.Get()).Detach() : nullptr;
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
    // The number stays in `freed` when it is answered, as the caller may never enter the name; if
    // it was entered, the next call erases it. With Bolt1 to Bolt3 created and entered, then Bolt2
    // removed, `freed` is {2} and `next` is 4, so the answer is Bolt2.
    const int smallest = *numbering.freed.begin();
    if (isFree(smallest)) return S_OK;
    numbering.freed.erase(smallest);
  }
  while (!isFree(numbering.next)) ++numbering.next;
  m_latestName = name;
  // Elements of a std::unordered_map keep their address when it grows, so the pointer holds until
  // ReleaseAll clears the map.
  m_latestNumbering = &numbering;
  return S_OK;
}

HRESULT KIVBasicNameServer::Dump(KIVListPtrKIVIAlias& objects) {
  objects.RemoveAll();
  std::vector<const Claim*> holders;
  for (const auto& [name, holder] : m_holders) {
    if (!holder.object->IsNull() && !IsLocalProduct(holder.object.Get()))
      holders.push_back(&holder);
  }
  AppendInOrder(std::move(holders), objects);
  KIVListPtrKIVIAlias conflicts;
  AppendConflicts(conflicts);
  for (KIVIAlias* const object : conflicts) {
    if (!IsLocalProduct(object)) objects.Append(object);
  }
  return S_OK;
}

HRESULT KIVBasicNameServer::GetConflict(KIVListPtrKIVIAlias*& objects) {
  // The list belongs to the server and is refilled by the next call. On failure `objects` is left
  // as it was.
  m_conflictList.RemoveAll();
  AppendConflicts(m_conflictList);
  if (m_conflictList.IsEmpty()) return E_FAIL;
  objects = &m_conflictList;
  return S_OK;
}

HRESULT KIVBasicNameServer::GetObjectName(KIVIAlias* object, KIVUnicodeString& name) {
  if (!object) return E_FAIL;
  const auto isItsOwn = [&](const Claim& claim) { return claim.IsOf(object); };
  const KIVUnicodeString alias = object->GetAlias();
  if (const Claim* const claim = FindClaim(alias, object); claim && isItsOwn(*claim)) {
    name = alias;
    return S_OK;
  }
  // The object can have been renamed without a call of this server. So the server searches for the
  // object itself, and not for its name.
  const auto held = std::find_if(m_holders.begin(), m_holders.end(),
                                 [&](const Holder& each) { return isItsOwn(each.claim); });
  if (held != m_holders.end()) {
    name = held->name;
    return S_OK;
  }
  const auto awaited = std::find_if(m_conflicts.begin(), m_conflicts.end(), [&](const auto& each) {
    return std::any_of(each.second.begin(), each.second.end(), isItsOwn);
  });
  if (awaited == m_conflicts.end()) return E_FAIL;
  name = awaited->first;
  return S_OK;
}

HRESULT KIVBasicNameServer::SetCurrentObject(const KIVIProduct_var& product) {
  if (!product) return E_FAIL;
  m_currentObject = product;
  return S_OK;
}

KIVBasicNameServer::Claim* KIVBasicNameServer::FindLive(const KIVUnicodeString& name) {
  // Each pass lowers the count of a deleted holder by one, so a count of 3 takes three passes
  // before an heir appears or the name is free.
  for (;;) {
    Claim* const held = FindHeld(name);
    if (!held || !held->object->IsNull()) return held;
    (void)Remove(name, KIVIAlias_var(held->object.Get()));
  }
}

KIVBasicNameServer::Claim* KIVBasicNameServer::FindClaim(const KIVUnicodeString& name,
                                                         KIVIAlias* object) {
  Claim* const held = FindHeld(name);
  if (!held || held->IsOf(object)) return held;  // nobody waits for a free name
  const auto waiting = m_conflicts.find(name);
  if (waiting == m_conflicts.end()) return nullptr;
  const auto found = std::find_if(waiting->second.rbegin(), waiting->second.rend(),
                                  [&](const Claim& claim) { return claim.IsOf(object); });
  return found != waiting->second.rend() ? &*found : nullptr;
}

void KIVBasicNameServer::ReleaseAll() {
  m_index.Clear();
  m_holders.clear();
  m_conflicts.clear();
  m_numberings.clear();
  // It points into m_numberings, which was just cleared.
  m_latestNumbering = nullptr;
  m_conflictList.RemoveAll();
  m_conflictCount = 0;
  m_currentObject = nullptr;
}

KIVBasicNameServer::Claim* KIVBasicNameServer::FindHeld(const KIVUnicodeString& name) {
  const int index = IndexOf(name);
  return index == KIVHashIndex::kNone ? nullptr : &m_holders[index].claim;
}

int KIVBasicNameServer::IndexOf(const KIVUnicodeString& name) const {
  // Different names can share a hash, so the text decides.
  return m_index.Find(name.Hash(), [&](int index) { return m_holders[index].name == name; });
}

// Forgets the objects that wait for this name but were deleted, or were removed again by each
// document that had entered them.
void KIVBasicNameServer::DropSpentConflicts(const KIVUnicodeString& name) {
  const auto waiting = m_conflicts.find(name);
  if (waiting == m_conflicts.end()) return;
  const auto isSpent = [](const Claim& claim) {
    return claim.count == 0 || claim.object->IsNull();
  };
  m_conflictCount -= static_cast<int>(std::erase_if(waiting->second, isSpent));
  // An empty list must not stay: IsContested and Free take the mere presence of the name to mean
  // that somebody waits.
  if (waiting->second.empty()) m_conflicts.erase(waiting);
}

void KIVBasicNameServer::Free(const KIVUnicodeString& name) {
  const auto waiting = m_conflicts.find(name);
  if (waiting == m_conflicts.end()) {
    const int index = IndexOf(name);
    // The last holder fills the gap, and m_index has to renumber its slot likewise: of five
    // holders, removing slot 1 turns slot 4 into slot 1.
    m_index.Remove(index);
    std::swap(m_holders[index], m_holders.back());
    m_holders.pop_back();
    return NoteFreeNumber(name);
  }
  // Remove has dropped the spent claims before, so the list is not empty and its last entry is a
  // live object.
  Claim& heir = waiting->second.back();
  *FindHeld(name) = heir;
  // The holder is now a copy of this claim. A count of zero marks the queued one as spent, so that
  // the next call erases it and corrects m_conflictCount.
  heir.count = 0;
  DropSpentConflicts(name);
}

// "Bolt12" frees 2 of the prefix "Bolt1" and 12 of "Bolt".
void KIVBasicNameServer::NoteFreeNumber(const KIVUnicodeString& name) {
  // Nine digits give at most 999,999,999, and `weight` ends at 1,000,000,000; both fit into a
  // 32-bit int.
  constexpr int kMostDigits = 9;
  const KIVWChar* const text = name.ConvertToWChar();
  const int length = name.GetLengthInChar();
  int number = 0;
  for (int at = length - 1, weight = 1; at >= 0 && length - at <= kMostDigits; --at, weight *= 10) {
    if (text[at] < '0' || text[at] > '9') return;
    number += (text[at] - '0') * weight;
    const auto numbering = m_numberings.find(name.SubString(0, at));
    // A leading zero is skipped because CreateName never writes one: "Bolt05" frees 5 of "Bolt0",
    // but not of "Bolt". Numbers from `next` on need no note, since the search reaches them
    // anyway.
    if (text[at] != '0' && numbering != m_numberings.end() && number < numbering->second.next) {
      numbering->second.freed.insert(number);
    }
  }
}

void KIVBasicNameServer::AppendConflicts(KIVListPtrKIVIAlias& objects) const {
  std::vector<const Claim*> claims;
  for (const auto& [name, waiting] : m_conflicts) {
    for (const Claim& claim : waiting) {
      // Deleted objects can still be queued here until DropSpentConflicts runs for their name.
      if (!claim.object->IsNull()) claims.push_back(&claim);
    }
  }
  AppendInOrder(std::move(claims), objects);
}
