/*
 * Tells whether a list holds an object by means of a hash set, which directly nested indexes on
 * the same list share through session state. Indexes must end in the reverse order of their
 * making.
 */
#include "platform/document/clipboard/KIVBoundaryIndex.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct Indexes {
  KIVBoundaryIndex* innermost = nullptr;
};

}  // namespace

KIVBoundaryIndex::KIVBoundaryIndex(KIVListValKIVBaseUnknown_var& boundary)
    : m_boundary(boundary),
      m_outer(std::exchange(KIVSessionState<Indexes>().innermost, this)),
      m_keeper(m_outer && &m_outer->m_boundary == &boundary ? m_outer->m_keeper : this) {}

KIVBoundaryIndex::~KIVBoundaryIndex() { KIVSessionState<Indexes>().innermost = m_outer; }

bool KIVBoundaryIndex::Contains(const KIVBaseUnknown* object) {
  // Catches up with objects appended without Add: with 3 of 5 entries indexed, it reads entries 4
  // and 5.
  while (m_keeper->m_indexed < m_boundary.Size()) {
    m_keeper->m_members.insert(m_boundary[++m_keeper->m_indexed].GetComponent());
  }
  return m_keeper->m_members.contains(object->GetImpl());
}

bool KIVBoundaryIndex::Add(const KIVBaseUnknown* object) {
  if (Contains(object)) return false;
  m_boundary.Append(object);
  return true;
}
