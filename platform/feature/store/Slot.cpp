/*
 * Keeps the rings of pointers around their targets, and manages the one word that holds a slot's
 * content. The content tag decides how that word is destroyed and counted. Deleting a slot's
 * pointers also takes them out of their rings, through Aim.
 */
#include "platform/feature/store/Slot.h"

#include <cstring>

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

static_assert(sizeof(KIVUnicodeString) <= 8 && sizeof(Slot) == 24);

void Pointer::Aim(Feature* newTarget) {
  if (target) {
    Pointer*& first = target->rare->firstPointer;
    // A lone pointer is its own neighbour, so the ring becomes empty; otherwise the next one
    // becomes the first.
    if (first == this) first = next == this ? nullptr : next;
    previous->next = next;
    next->previous = previous;
  }
  target = newTarget;
  if (!target) return;
  Pointer*& first = target->MakeRare().firstPointer;
  // Closed on itself, a new ring needs no case of its own below: first->previous is then this
  // pointer.
  if (!first) first = previous = this;
  next = first;
  previous = first->previous;
  previous->next = this;
  next->previous = this;
}

Slot::~Slot() {
  if (m_content == Content::None) return;
  // Texts are destroyed first, since they may lie in the block that is given back next.
  if (key->HoldsTexts()) {
    const auto texts = Plain<KIVUnicodeString>();
    std::destroy(texts.begin(), texts.end());
  }
  if (m_content == Content::Block) {
    // Must equal the size that Fill took: three doubles make 8 + 3 * 8 = 32 bytes.
    KIVSlabs::Give(m_block, sizeof(BlockHead) + std::size_t(Head().count) * Head().bytesEach);
  }
  if (const PointerList* pointers = Pointers()) {
    pointers->ForEach([](Pointer& pointer) { delete &pointer; });
    delete pointers;
  }
  delete Elements();
}

// Every kind of content, a text too, is one word that can be moved byte by byte.
void Slot::Swap(Slot& other) noexcept {
  std::swap(key, other.key);
  std::swap(stamp, other.stamp);
  std::swap(state, other.state);
  std::swap(m_content, other.m_content);
  unsigned char word[sizeof m_bytes];
  std::memcpy(word, m_bytes, sizeof word);
  std::memcpy(m_bytes, other.m_bytes, sizeof word);
  std::memcpy(other.m_bytes, word, sizeof word);
}

PointerList& Slot::MakePointers() {
  if (m_content == Content::None) {
    m_block = new PointerList;
    m_content = Content::Pointers;
  }
  return *Pointers();
}

// The slot must be empty or hold elements already, as Elements() is null for other content.
ElementList& Slot::MakeElements() {
  if (m_content == Content::None) {
    m_block = new ElementList;
    m_content = Content::Elements;
  }
  return *Elements();
}

int Slot::Size() const {
  switch (m_content) {
    case Content::None:
      return 0;
    case Content::Inline:
      return 1;
    case Content::Block:
      return int(Head().count);
    case Content::Pointers:
      return Pointers()->Size();
    case Content::Elements:
      return Elements()->Size();
  }
  return 0;
}

}  // namespace kiv_feature
