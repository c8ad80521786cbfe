/*
 * Keeps the pairs in a vector and finds them through two hash maps, which lead from the component
 * of a source or copy to its position. An unknown object gets position 0, which the lookups by
 * position answer with an empty result.
 */
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"

namespace {

/// The position of the object, from 1; 0 when it is not listed.
int PositionIn(const std::unordered_map<const KIVBaseUnknown*, int>& positions,
               const KIVBaseUnknown* object) {
  const auto found = object ? positions.find(object->GetImpl()) : positions.end();
  return found == positions.end() ? 0 : found->second;
}

}  // namespace

void KIVBaseUnknown_Associations::AddAssociation(KIVBaseUnknown* source, KIVBaseUnknown* copy) {
  if (!source) return;
  // A listed source keeps its entry. A new one gets the position that the next line fills: after
  // two pairs it is 3, held in m_pairs[2].
  const auto [entry, isNew] = m_positionOfSource.emplace(source->GetImpl(), Size() + 1);
  if (isNew) m_pairs.push_back({source, nullptr});
  const int position = entry->second;

  KIVBaseUnknown_var& held = m_pairs[position - 1].copy;
  // Must run before `held` changes. If positions 2 and 5 share a copy, the map names 2, so a new
  // copy at 5 leaves that entry alone.
  if (PositionIn(m_positionOfCopy, held) == position) m_positionOfCopy.erase(held.GetComponent());
  held = copy;
  if (copy) m_positionOfCopy.emplace(copy->GetImpl(), position);
}

KIVBaseUnknown_var KIVBaseUnknown_Associations::IsAssociatedTo(KIVBaseUnknown* source) const {
  return IsAssociatedTo(PositionIn(m_positionOfSource, source));
}

KIVBaseUnknown_var KIVBaseUnknown_Associations::IsAssociatedTo(int position) const {
  return position >= 1 && position <= Size() ? m_pairs[position - 1].copy : nullptr;
}

KIVBaseUnknown_var KIVBaseUnknown_Associations::WasAssociatedTo(KIVBaseUnknown* copy) const {
  return WasAssociatedTo(PositionIn(m_positionOfCopy, copy));
}

KIVBaseUnknown_var KIVBaseUnknown_Associations::WasAssociatedTo(int position) const {
  return position >= 1 && position <= Size() ? m_pairs[position - 1].source : nullptr;
}

KIVListValKIVBaseUnknown_var KIVBaseUnknown_Associations::GetIsAssociatedTo() const {
  KIVListValKIVBaseUnknown_var copies(Size());
  for (const Pair& pair : m_pairs) copies.Append(pair.copy);
  return copies;
}

KIVListValKIVBaseUnknown_var KIVBaseUnknown_Associations::GetWasAssociatedTo() const {
  KIVListValKIVBaseUnknown_var sources(Size());
  for (const Pair& pair : m_pairs) sources.Append(pair.source);
  return sources;
}
