/*
 * Keeps a path as a vector from top to leaf, with a cursor that stands between elements. Walking
 * down gives the element at the cursor and then moves; walking up moves first. Insert and
 * RemoveElement shift the cursor when the change lies above it, and the Add methods all go through
 * Insert.
 */
#include "platform/visualization/KIVPathElement.h"

#include <algorithm>

KIV_DEFINE_CLASS(KIVPathElement, KIVBaseUnknown, KIVImplementation)

namespace {

template <class Interface>
KIVBaseUnknown* LastThatAnswers(const std::vector<KIVBaseUnknown_var>& elements,
                                const Interface& interface) {
  const auto found = std::find_if(elements.rbegin(), elements.rend(),
                                  [&](const auto& element) { return element->Answers(interface); });
  return found == elements.rend() ? nullptr : found->Get();
}

}  // namespace

KIVPathElement::KIVPathElement(KIVBaseUnknown* top) { AddChildElement(top); }

// The cursor is copied too, so call an Init method before walking a copy.
KIVPathElement::KIVPathElement(const KIVPathElement&) = default;

KIVPathElement& KIVPathElement::operator=(const KIVPathElement&) = default;

KIVPathElement* KIVPathElement::Clone() const { return new KIVPathElement(*this); }

KIVBaseUnknown* KIVPathElement::GetLeafElement() const {
  return m_elements.empty() ? nullptr : m_elements.back().Get();
}

void KIVPathElement::InitToTopElement() { m_cursor = 0; }

KIVBaseUnknown* KIVPathElement::NextChildElement() {
  return m_cursor < GetSize() ? m_elements[m_cursor++].Get() : nullptr;
}

void KIVPathElement::InitToLeafElement() { m_cursor = GetSize(); }

KIVBaseUnknown* KIVPathElement::NextFatherElement() {
  return m_cursor > 0 ? m_elements[--m_cursor].Get() : nullptr;
}

KIVBaseUnknown* KIVPathElement::FindElement(const IID& answered) const {
  // Any component answers these two identifiers, so the leaf is the answer without a search.
  if (answered == IID_KIVBaseUnknown || answered == IID_IUnknown) return GetLeafElement();
  return LastThatAnswers(m_elements, answered);
}

KIVBaseUnknown* KIVPathElement::FindElement(const char* interfaceName) const {
  return LastThatAnswers(m_elements, interfaceName);
}

KIVBaseUnknown* KIVPathElement::FindElement(KIVBaseUnknown* object) const {
  // Null is never stored, so IndexOf gives -1 for it and GetImpl is not called on null.
  return IndexOf(object) >= 0 ? object->GetImpl() : nullptr;
}

void KIVPathElement::AddChildElement(KIVBaseUnknown* object) { Insert(GetSize(), object); }

void KIVPathElement::AddFatherElement(KIVBaseUnknown* object) { Insert(0, object); }

void KIVPathElement::AddBrotherElement(KIVBaseUnknown* object, KIVBaseUnknown* beside) {
  // An absent `beside` gives -1, which max turns into 0, the top, so the object goes to 1. In an
  // empty path min brings that back to 0. In A, B, C with B given, the index is 2, between B and
  // C.
  Insert(std::min(std::max(IndexOf(beside), 0) + 1, GetSize()), object);
}

void KIVPathElement::RemoveElement(KIVBaseUnknown* object) {
  const int index = IndexOf(object);
  if (index < 0) return;
  m_elements.erase(m_elements.begin() + index);
  // With the cursor at 2, removing element 0 moves it to 1, before the same next element.
  if (index < m_cursor) --m_cursor;
}

void KIVPathElement::Reverse() {
  std::reverse(m_elements.begin(), m_elements.end());
  m_cursor = 0;
}

// Gives the lowest place when the object occurs twice, and -1 when it is absent.
int KIVPathElement::IndexOf(const KIVBaseUnknown* object) const {
  int index = GetSize() - 1;
  while (index >= 0 && m_elements[index] != object) --index;
  return index;
}

void KIVPathElement::Insert(int index, KIVBaseUnknown* object) {
  if (!object) return;
  m_elements.emplace(m_elements.begin() + index, object);
  if (index < m_cursor) ++m_cursor;
}
