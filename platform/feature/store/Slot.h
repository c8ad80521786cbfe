#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/feature/store/Sequence.h"
#include "platform/system/KIVSlabs.h"
#include "platform/system/KIVUnicodeString.h"

namespace kiv_feature {

class Feature;
struct Key;

/// One entry of an attribute that points. All pointers at one feature form a ring, also those that
/// only the undo history holds. So when the document of the target is unloaded, Unbind finds them
/// all and aims them at a stand-in, and back when it is opened again.
struct Pointer {
  Pointer(Feature* holder, const Key* key, Feature* target) : holder(holder), key(key) {
    Aim(target);
  }
  ~Pointer() { Aim(nullptr); }
  Pointer(const Pointer&) = delete;
  Pointer& operator=(const Pointer&) = delete;

  /// Changes the target, and puts the pointer last in the ring of all pointers at the new one. Does
  /// not call CountUse: that is left to the caller.
  void Aim(Feature* newTarget);

  Feature* const holder;
  const Key* key;
  Feature* target = nullptr;
  Pointer* previous = nullptr;
  Pointer* next = nullptr;
  std::int64_t place = 0;
  bool isInUse = false;  ///< It stands in a slot of its holder, rather than in the undo history.
  /// It got its target through a stored link, rather than from a program. See Reattaching.h.
  bool wasBound = false;
};

using PointerList = Sequence<Pointer, ByPlace>;
using ElementList = Sequence<Feature, ByPlace>;

/// What one feature has of its own for one attribute. The key tells which kind of content it holds.
class Slot {
 public:
  /// What a slot says of its attribute. These bits are stored in files.
  enum State : std::uint8_t {
    kHasValue = 1,  ///< Not used for owned attributes: these have a value when they have elements.
    kUnset = 2,     ///< Hides what would be inherited.
    kAdded = 4,
    kHasQuality = 8,
    kIsWatched = 16,  ///< The quality is KIVAttrOut.
    kFrozen = 32,     ///< An owned attribute inherits nothing until it is synchronized: see Plug.
    kDeclaration = kAdded | kHasQuality | kIsWatched
  };

  explicit Slot(const Key& key) : key(&key) {}
  Slot(Slot&& other) noexcept : key(other.key) { Swap(other); }
  ~Slot();
  void Swap(Slot& other) noexcept;

  /// The values of a slot that neither points nor owns. T is double, std::int32_t or
  /// KIVUnicodeString, as the key says.
  template <class T>
  std::span<const T> Plain() const {
    if (m_content == Content::Inline) return {std::launder(reinterpret_cast<const T*>(m_bytes)), 1};
    if (m_content == Content::None) return {};
    return {reinterpret_cast<const T*>(&Head() + 1), Head().count};
  }
  /// Gives a new slot its values; call it once.
  template <class T>
  void Fill(std::span<const T> values) {
    if (values.empty()) return;
    if (values.size() == 1) {
      ::new (m_bytes) T(values.front());
      m_content = Content::Inline;
      return;
    }
    const std::size_t bytes = sizeof(BlockHead) + values.size_bytes();
    m_block = KIVSlabs::Take(bytes);
    auto* const head = ::new (m_block) BlockHead{std::uint32_t(values.size()), sizeof(T)};
    std::uninitialized_copy(values.begin(), values.end(), reinterpret_cast<T*>(head + 1));
    m_content = Content::Block;
  }

  /// The slot owns its pointers. Null while it never had any.
  PointerList* Pointers() const {
    return m_content == Content::Pointers ? static_cast<PointerList*>(m_block) : nullptr;
  }
  PointerList& MakePointers();
  /// The feature's own elements, borrowed. Null while it never had any.
  ElementList* Elements() const {
    return m_content == Content::Elements ? static_cast<ElementList*>(m_block) : nullptr;
  }
  ElementList& MakeElements();

  /// The number of entries, whatever their kind.
  int Size() const;
  /// Holds nothing, so that the feature needs no slot for the attribute.
  bool IsBlank() const { return state == 0 && stamp == 0 && Size() == 0; }

  const Key* key;
  std::int32_t stamp = 0;
  std::uint8_t state = 0;

 private:
  enum class Content : std::uint8_t { None, Inline, Block, Pointers, Elements };

  /// Stands before the values of a block.
  struct BlockHead {
    std::uint32_t count;
    std::uint32_t bytesEach;
  };

  const BlockHead& Head() const { return *static_cast<const BlockHead*>(m_block); }

  Content m_content = Content::None;
  union {
    void* m_block = nullptr;
    alignas(8) unsigned char m_bytes[8];
  };
};

}  // namespace kiv_feature
