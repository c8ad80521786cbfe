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

KIVPathElement::KIVPathElement(const KIVPathElement&) = default;

KIVPathElement& KIVPathElement::operator=(const KIVPathElement&) = default;

KIVPathElement* KIVPathElement::Clone() const { return new KIVPathElement(*this); }

KIVBaseUnknown* KIVPathElement::GetLeafElement() const {
  return elements_.empty() ? nullptr : elements_.back().Get();
}

void KIVPathElement::InitToTopElement() { cursor_ = 0; }

KIVBaseUnknown* KIVPathElement::NextChildElement() {
  return cursor_ < GetSize() ? elements_[cursor_++].Get() : nullptr;
}

void KIVPathElement::InitToLeafElement() { cursor_ = GetSize(); }

KIVBaseUnknown* KIVPathElement::NextFatherElement() {
  return cursor_ > 0 ? elements_[--cursor_].Get() : nullptr;
}

KIVBaseUnknown* KIVPathElement::FindElement(const IID& answered) const {
  if (answered == IID_KIVBaseUnknown || answered == IID_IUnknown) return GetLeafElement();
  return LastThatAnswers(elements_, answered);
}

KIVBaseUnknown* KIVPathElement::FindElement(const char* interfaceName) const {
  return LastThatAnswers(elements_, interfaceName);
}

KIVBaseUnknown* KIVPathElement::FindElement(KIVBaseUnknown* object) const {
  return IndexOf(object) >= 0 ? object->GetImpl() : nullptr;
}

void KIVPathElement::AddChildElement(KIVBaseUnknown* object) { Insert(GetSize(), object); }

void KIVPathElement::AddFatherElement(KIVBaseUnknown* object) { Insert(0, object); }

void KIVPathElement::AddBrotherElement(KIVBaseUnknown* object, KIVBaseUnknown* beside) {
  Insert(std::min(std::max(IndexOf(beside), 0) + 1, GetSize()), object);
}

void KIVPathElement::RemoveElement(KIVBaseUnknown* object) {
  const int index = IndexOf(object);
  if (index < 0) return;
  elements_.erase(elements_.begin() + index);
  if (index < cursor_) --cursor_;
}

void KIVPathElement::Reverse() {
  std::reverse(elements_.begin(), elements_.end());
  cursor_ = 0;
}

int KIVPathElement::IndexOf(const KIVBaseUnknown* object) const {
  int index = GetSize() - 1;
  while (index >= 0 && elements_[index] != object) --index;
  return index;
}

void KIVPathElement::Insert(int index, KIVBaseUnknown* object) {
  if (!object) return;
  elements_.emplace(elements_.begin() + index, object);
  if (index < cursor_) ++cursor_;
}
