#include "platform/system/KIVBaseUnknown.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "platform/system/KIVDictionary.h"
#include "platform/system/KIVSubscriptions.h"

namespace kiv_detail {

/// Lies in memory before a data extension, and links it to its component. In a large model,
/// following a link is a slow read from memory. So the oldest extension comes first, as it is asked
/// for most, and `fromHere` tells when to stop: it says which classes may still follow.
struct ExtensionSlot {
  static std::uint32_t BitOf(std::uint16_t number) { return 1u << number % 32; }
  KIVBaseUnknown* Object() {
    return reinterpret_cast<KIVBaseUnknown*>(reinterpret_cast<char*>(this + 1) + distance);
  }

  ExtensionSlot* next;
  std::uint32_t fromHere;  // One bit for this class and for each that follows.
  std::uint16_t number;    // The extensionNumber of its class.
  std::uint16_t distance;  // Where the KIVBaseUnknown lies in the extension.
};

namespace {

/// Lies in memory before an adapter.
struct AdapterHead {
  KIVBaseUnknown* behind;  // The object adapted; owns a reference on it.
};

/// The reference count of an object that is being destroyed: so high that handles taken in
/// destructors cannot destroy it again.
constexpr std::uint32_t kEnding = 1u << 30;
constexpr std::ptrdiff_t kNotOfThatClass = std::numeric_limits<std::ptrdiff_t>::min();

/// How many code extensions of one class are kept for the next request, since making and destroying
/// one costs several times what the query does. None when slabs are off, so that a use after
/// release is noticed.
#ifdef KIV_NO_SLABS
constexpr int kMostSpares = 0;
#else
constexpr int kMostSpares = 16;
#endif

/// A block of memory for a new object. It is given back at the end of the scope, unless Keep was
/// called because the object was made.
class Block {
 public:
  explicit Block(std::size_t bytes) : m_bytes(bytes), m_memory(KIVSlabs::Take(bytes)) {}
  Block(const Block&) = delete;
  ~Block() {
    if (m_memory) KIVSlabs::Give(m_memory, m_bytes);
  }

  void* Memory() const { return m_memory; }
  /// Leaves the block to the object, and returns the size that is needed to give it back.
  std::uint16_t Keep() {
    m_memory = nullptr;
    return static_cast<std::uint16_t>(m_bytes);
  }

 private:
  std::size_t m_bytes;
  void* m_memory;
};

/// The object's virtual table: objects with the same one are of one class, and laid out alike.
const void* LayoutOf(const KIVBaseUnknown& object) {
  const void* virtualTable;
  std::memcpy(&virtualTable, reinterpret_cast<const char*>(&object), sizeof virtualTable);
  return virtualTable;
}

/// Finds the interface within the object; null when its class doesn't have it. From a virtual base
/// only dynamic_cast leads there, which costs ten times a query. So its result is kept in `answer`
/// and used again for the next object of the same class.
inline void* InterfaceIn(KIVBaseUnknown* object, Answer& answer) {
  char* const address = reinterpret_cast<char*>(object);
  if (LayoutOf(*object) != answer.layout) [[unlikely]] {
    const char* const interface = static_cast<char*>(answer.tie.cast(object));
    answer.distance = interface ? interface - address : kNotOfThatClass;
    answer.layout = LayoutOf(*object);
  }
  return answer.distance == kNotOfThatClass ? nullptr : address + answer.distance;
}

}  // namespace

/// Finds, makes and ends the objects of which a component consists.
class Components {
 public:
  using Role = KIVBaseUnknown::Role;
  using Way = Shortcut::Way;

  /// Calls `attempt` with each way to answer the interface, until it returns true. The ways of the
  /// late type come first, then those of the class; a way whose condition doesn't hold is skipped.
  template <class Attempt>
  static bool TryAnswers(KIVBaseUnknown& component, const KIVMetaClass& interface,
                         const Attempt& attempt) {
    const auto tryThoseOf = [&](Type& type) {
      for (Answer* a = Dictionary::FirstAnswer(type, Type::Of(interface)); a; a = a->next) {
        if ((!a->tie.condition || a->tie.condition(&component)) && attempt(*a)) return true;
      }
      return false;
    };
    return (component.m_lateType && tryThoseOf(Dictionary::LateType(component.m_lateType))) ||
           tryThoseOf(Type::Of(component.KIVDynamicClass()));
  }

  /// The shortcut for this query, or null. A component that is ending has none, since its
  /// extensions lose their interfaces one by one.
  static const Shortcut* FindShortcut(const KIVBaseUnknown& component,
                                      const KIVMetaClass& interface) {
    const void* const layout = LayoutOf(component);
    const Shortcut& shortcut = Dictionary::PlaceOfShortcut(interface, layout, component.m_lateType);
    const bool fits = shortcut.interface == &interface && shortcut.layout == layout &&
                      shortcut.lateType == component.m_lateType;
    // Destructors may give back references that were taken before the count was set to kEnding.
    const bool isEnding = component.m_references >= kEnding / 2;
    return fits && !isEnding ? &shortcut : nullptr;
  }

  /// Searches the dictionary for the interface, and notes how it was found, where it can, as a
  /// Shortcut for the next such query.
  [[gnu::noinline]] static Found Search(KIVBaseUnknown& component, const KIVMetaClass& interface) {
    Shortcut& shortcut =
        Dictionary::PlaceOfShortcut(interface, LayoutOf(component), component.m_lateType);
    shortcut = {&interface, LayoutOf(component), component.m_lateType, Way::Unknown};
    Found found;
    Answer* const first = FirstAnswer(component, interface);
    const Answer* given = nullptr;
    TryAnswers(component, interface, [&](Answer& answer) {
      found = Give(component, answer);
      if (found.pointer) given = &answer;
      return given != nullptr;
    });
    // Making an extension may have run another query that put its own shortcut into this place, or
    // registered something, which clears all shortcuts. Then nothing is noted.
    if (given == first && FindShortcut(component, interface) == &shortcut) Note(shortcut, given);
    return found;
  }

  [[gnu::noinline]] static Found GiveCodeExtension(KIVBaseUnknown& component,
                                                   const Shortcut& shortcut) {
    const std::ptrdiff_t distance = shortcut.distance;
    KIVBaseUnknown* const extension = GetCodeExtension(component, *shortcut.extension);
    return {reinterpret_cast<char*>(extension) + distance, extension};
  }

  [[gnu::noinline]] static Found GiveNewDataExtension(KIVBaseUnknown& component,
                                                      const Shortcut& shortcut) {
    const std::ptrdiff_t distance = shortcut.distance;
    return GivePart(component, *MakeDataExtension(component, *shortcut.extension), distance);
  }

  /// The interface that lies `distance` bytes behind the start of `part`, with a reference. `part`
  /// is the component or one of its data extensions.
  static Found GivePart(KIVBaseUnknown& component, KIVBaseUnknown& part, std::ptrdiff_t distance) {
    ++component.m_references;
    return {reinterpret_cast<char*>(&part) + distance, &component};
  }

  /// Gives the interface, with a reference, in the way that `answer` describes; nothing when the
  /// component doesn't have it that way.
  static Found Give(KIVBaseUnknown& component, Answer& answer) {
    KIVBaseUnknown* object = &component;
    KIVBaseUnknown* counted = &component;
    if (answer.extension && answer.extension->m_kind == KIVCodeExtension) {
      object = counted = GetCodeExtension(component, *answer.extension);
    } else {
      if (answer.extension) object = DataExtension(component, *answer.extension);
      if (!object) return {};
      ++component.m_references;
    }
    if (answer.tie.adapter.make) [[unlikely]]
      return GiveThroughAdapter(*object, answer);
    if (void* const interface = InterfaceIn(object, answer)) return {interface, counted};
    --component.m_references;  // The component is of another class; an extension never is.
    return {};
  }

  [[gnu::noinline]] static bool AnswersTheLongWay(KIVBaseUnknown& component,
                                                  const KIVMetaClass& interface) {
    return TryAnswers(component, interface,
                      [&](Answer& answer) { return Applies(component, answer); });
  }

  static bool Applies(KIVBaseUnknown& component, Answer& answer) {
    if (answer.extension) return true;
    if (!answer.tie.adapter.make) return InterfaceIn(&component, answer) != nullptr;
    const Found found = Give(component, answer);
    if (found.counted) found.counted->DropReference();
    return found.pointer != nullptr;
  }

  static bool HasMade(const KIVBaseUnknown& component, const KIVMetaClass& interface) {
    const Shortcut* const shortcut = FindShortcut(component, interface);
    if (!shortcut || shortcut->way != Way::DataExtension) {
      const Found found = component.QueryExisting(interface);
      if (found.counted) found.counted->DropReference();
      return found.pointer;
    }
    return FindDataExtension(component, shortcut->extensionNumber);
  }

  static KIVBaseUnknown* FindDataExtension(const KIVBaseUnknown& component, const Type& type) {
    return FindDataExtension(component, type.extensionNumber);
  }
  static KIVBaseUnknown* FindDataExtension(const KIVBaseUnknown& component, std::uint16_t number) {
    const std::uint32_t bit = ExtensionSlot::BitOf(number);
    for (auto* slot = component.m_extensions; slot && (slot->fromHere & bit); slot = slot->next) {
      if (slot->number == number) return slot->Object();
    }
    return nullptr;
  }

  /// Ends the data extensions that exist now, newest first. Each stays within reach during its own
  /// destructor; those that a destructor makes are left for the next call.
  static void EndDataExtensions(KIVBaseUnknown& component) {
    ExtensionSlot* const oldest = component.m_extensions;
    VisitNewestFirst(oldest, [](ExtensionSlot& slot) {
      if (slot.Object()->m_hasSubscribed) EndSubscriber(*slot.Object());
    });
    VisitNewestFirst(oldest, [&](ExtensionSlot& slot) {
      const std::size_t bytes = sizeof(ExtensionSlot) + slot.Object()->m_blockSize;
      slot.Object()->~KIVBaseUnknown();
      ExtensionSlot** link = &component.m_extensions;
      while (*link != &slot) link = &(*link)->next;
      *link = slot.next;
      KIVSlabs::Give(&slot, bytes);
    });
  }

  [[gnu::noinline]] static void EndComponent(KIVBaseUnknown& component) {
    if (component.SurvivesLastRelease()) return;
    component.m_references = kEnding;
    if (component.m_hasSubscribed) EndSubscriber(component);
    // The extensions go first, while the component can still answer their destructors.
    EndDataExtensions(component);
    delete &component;
  }

  /// Destroys a code extension or an adapter, which were made for one request. A code extension may
  /// be kept instead.
  static void EndRequest(KIVBaseUnknown& object) {
    if (object.m_role == Role::CodeExtension && Spare(object)) return;
    void* block = dynamic_cast<void*>(&object);
    KIVBaseUnknown* held = object.m_component;
    if (object.m_role == Role::Adapter) {
      block = &HeadOf(object);
      held = HeadOf(object).behind;
    }
    const std::size_t bytes = object.m_blockSize;
    object.m_references = kEnding;
    object.~KIVBaseUnknown();
    KIVSlabs::Give(block, bytes);
    held->Release();
  }

  static AdapterHead& HeadOf(KIVBaseUnknown& adapter) {
    return static_cast<AdapterHead*>(dynamic_cast<void*>(&adapter))[-1];
  }

  /// Visits the data extensions that exist now. `visit` may add others, and end the one that it is
  /// given.
  template <class Visit>
  static void VisitNewestFirst(ExtensionSlot* slot, const Visit& visit) {
    if (!slot) return;
    VisitNewestFirst(slot->next, visit);
    visit(*slot);
  }

  /// Calls ChangeComponentState of the data extensions that exist now, and returns the first
  /// failure.
  static HRESULT TellOldestFirst(ExtensionSlot* slot, int from, int to, const void* context) {
    const ExtensionSlot* newest = slot;
    while (newest->next) newest = newest->next;
    for (HRESULT result = S_OK;; slot = slot->next) {
      const HRESULT own = slot->Object()->ChangeComponentState(from, to, context);
      if (SUCCEEDED(result) && FAILED(own)) result = own;
      if (slot == newest) return result;
    }
  }

 private:
  static Answer* FirstAnswer(KIVBaseUnknown& component, const KIVMetaClass& interface) {
    const auto firstOf = [&](Type& type) {
      return Dictionary::FirstAnswer(type, Type::Of(interface));
    };
    Answer* const late =
        component.m_lateType ? firstOf(Dictionary::LateType(component.m_lateType)) : nullptr;
    return late ? late : firstOf(Type::Of(component.KIVDynamicClass()));
  }

  /// Fills the shortcut for a query that `answer` has just answered; null when the component does
  /// not have the interface.
  static void Note(Shortcut& shortcut, const Answer* answer) {
    if (!answer) {
      shortcut.way = Way::NoAnswer;
      return;
    }
    shortcut.distance = static_cast<std::int16_t>(answer->distance);
    const bool isTooFar = shortcut.distance != answer->distance;
    if (answer->tie.condition || answer->tie.adapter.make || isTooFar) return;
    if (!answer->extension) {
      shortcut.way = Way::Component;
    } else if (answer->extension->m_kind == KIVCodeExtension) {
      shortcut.way = Way::CodeExtension;
      shortcut.extension = answer->extension;
    } else {
      shortcut.way = Way::DataExtension;
      shortcut.extensionNumber = answer->extension->extensionNumber;
      shortcut.extension = answer->extension;
    }
  }

  static void Attach(KIVBaseUnknown& object, Role role, KIVBaseUnknown& component) {
    object.m_role = role;
    object.m_component = &component;
  }

  /// Returns a code extension for one request: one that Spare has kept, else a new one.
  static KIVBaseUnknown* GetCodeExtension(KIVBaseUnknown& component, const Type& type) {
    KIVBaseUnknown* extension = type.spares;
    if (extension) {
      type.spares = extension->m_component;
      --type.spareCount;
      extension->m_references = 1;
      extension->m_component = &component;
    } else {
      extension = MakeCodeExtension(component, type.maker);
    }
    ++component.m_references;
    return extension;
  }

  [[gnu::noinline]] static KIVBaseUnknown* MakeCodeExtension(KIVBaseUnknown& component,
                                                             const Maker& maker) {
    Block block(maker.size);
    KIVBaseUnknown* const extension = maker.make(block.Memory(), nullptr);
    extension->m_blockSize = block.Keep();
    Attach(*extension, Role::CodeExtension, component);
    return extension;
  }

  /// Keeps a code extension for the next request, which is sound since it holds no data. False when
  /// enough of them are kept, and for an extension that has subscriptions to end.
  static bool Spare(KIVBaseUnknown& extension) {
    const Type& type = Type::Of(extension.KIVDynamicClass());
    if (type.spareCount >= kMostSpares || extension.m_hasManager || extension.m_hasSubscribed) {
      return false;
    }
    KIVBaseUnknown& component = *extension.m_component;
    extension.m_component = std::exchange(type.spares, &extension);
    ++type.spareCount;
    component.DropReference();
    return true;
  }

  static KIVBaseUnknown* DataExtension(KIVBaseUnknown& component, const Type& type) {
    if (KIVBaseUnknown* const existing = FindDataExtension(component, type)) return existing;
    return component.m_takesNoExtensions ? nullptr : MakeDataExtension(component, type);
  }

  [[gnu::noinline]] static KIVBaseUnknown* MakeDataExtension(KIVBaseUnknown& component,
                                                             const Type& type) {
    const std::uint16_t number = Dictionary::NumberOfExtension(type);
    Block block(sizeof(ExtensionSlot) + type.maker.size);
    char* const memory = static_cast<char*>(block.Memory()) + sizeof(ExtensionSlot);
    KIVBaseUnknown* const extension = type.maker.make(memory, nullptr);
    extension->m_blockSize = static_cast<std::uint16_t>(type.maker.size);
    Attach(*extension, Role::DataExtension, component);

    const std::uint32_t bit = ExtensionSlot::BitOf(number);
    const auto distance = static_cast<std::uint16_t>(reinterpret_cast<char*>(extension) - memory);
    ExtensionSlot** end = &component.m_extensions;
    for (; *end; end = &(*end)->next) (*end)->fromHere |= bit;
    *end = ::new (block.Memory()) ExtensionSlot{nullptr, bit, number, distance};
    block.Keep();
    return extension;
  }

  /// Makes an adapter for the object `behind`, whose reference it takes over, and gives its
  /// interface.
  [[gnu::noinline]] static Found GiveThroughAdapter(KIVBaseUnknown& behind, Answer& answer) {
    auto held = KIVBaseUnknown_var::Adopt(&behind);
    Block block(sizeof(AdapterHead) + answer.tie.adapter.size);
    auto* const head = static_cast<AdapterHead*>(block.Memory());
    KIVBaseUnknown* const adapter = answer.tie.adapter.make(head + 1, &behind);
    if (!adapter) return {};
    ::new (head) AdapterHead{held.Detach()};
    adapter->m_blockSize = block.Keep();
    Attach(*adapter, Role::Adapter, *behind.GetImpl());
    return {InterfaceIn(adapter, answer), adapter};
  }
};

}  // namespace kiv_detail

using kiv_detail::Answer;
using kiv_detail::Components;
using kiv_detail::Dictionary;
using kiv_detail::Found;
using kiv_detail::Shortcut;
using kiv_detail::Type;

// Life time

KIVBaseUnknown::~KIVBaseUnknown() {
  if (m_hasSubscribed) kiv_detail::EndSubscriber(*this);
  if (m_role == Role::Component && m_extensions) {
    m_references = kiv_detail::kEnding;
    m_takesNoExtensions = true;
    Components::EndDataExtensions(*this);
  }
  if (m_hasManager) kiv_detail::EndPublisher(*this);
}

void KIVBaseUnknown::EndOfReferences() {
  m_role == Role::Component ? Components::EndComponent(*this) : Components::EndRequest(*this);
}

// Interfaces

Found KIVBaseUnknown::Query(const KIVMetaClass& interface) const {
  KIVBaseUnknown& component = *GetImpl();
  const Shortcut* const shortcut = Components::FindShortcut(component, interface);
  switch (shortcut ? shortcut->way : Shortcut::Way::Unknown) {
    case Shortcut::Way::NoAnswer:
      return {};
    case Shortcut::Way::Component:
      return Components::GivePart(component, component, shortcut->distance);
    case Shortcut::Way::DataExtension:
      if (auto* const part = Components::FindDataExtension(component, shortcut->extensionNumber)) {
        return Components::GivePart(component, *part, shortcut->distance);
      }
      return Components::GiveNewDataExtension(component, *shortcut);
    case Shortcut::Way::CodeExtension:
      return Components::GiveCodeExtension(component, *shortcut);
    default:
      return Components::Search(component, interface);
  }
}

Found KIVBaseUnknown::QueryExisting(const KIVMetaClass& interface) const {
  KIVBaseUnknown& component = *GetImpl();
  const Shortcut* const shortcut = Components::FindShortcut(component, interface);
  if (shortcut && shortcut->way == Shortcut::Way::DataExtension) {
    auto* const part = Components::FindDataExtension(component, shortcut->extensionNumber);
    return part ? Components::GivePart(component, *part, shortcut->distance) : Found();
  }
  if (shortcut && shortcut->way != Shortcut::Way::Unknown) return Query(interface);
  bool isMissing = false;
  Components::TryAnswers(component, interface, [&](Answer& answer) {
    isMissing = answer.extension && answer.extension->m_kind == KIVDataExtension &&
                !Components::FindDataExtension(component, *answer.extension);
    return Components::Applies(component, answer);
  });
  return isMissing ? Found() : Query(interface);
}

Found KIVBaseUnknown::QueryClass(kiv_detail::CastFunction cast) const {
  Found found;
  const auto accepts = [&](KIVBaseUnknown* part) {
    void* const pointer = part ? cast(part) : nullptr;
    if (!pointer) return false;
    part->AddRef();
    found = {pointer, part->Counted()};
    return true;
  };
  KIVBaseUnknown* const component = GetImpl();
  if (accepts(GetExtension()) || accepts(component)) return found;
  Components::VisitNewestFirst(component->m_extensions, [&](kiv_detail::ExtensionSlot& slot) {
    if (!found.pointer) accepts(slot.Object());
  });
  return found;
}

HRESULT KIVBaseUnknown::QueryInterface(const IID& iid, void** out) const {
  if (!out) return E_POINTER;
  const KIVMetaClass* const interface = KIVMetaClass::Find(iid);
  *out = interface ? Query(*interface).pointer : nullptr;
  return *out ? S_OK : E_NOINTERFACE;
}

void* KIVBaseUnknown::QueryInterface(const char* interfaceName) const {
  const KIVMetaClass* const interface = KIVMetaClass::Find(interfaceName);
  return interface ? Query(*interface).pointer : nullptr;
}

bool KIVAnyHasMade(const KIVListVal<KIVBaseUnknown_var>& objects, const KIVMetaClass& interface) {
  return std::any_of(objects.begin(), objects.end(), [&](const KIVBaseUnknown_var& object) {
    return Components::HasMade(*object.Get(), interface);
  });
}

KIVBaseUnknown* KIVQueryAnswerer(const KIVBaseUnknown* object, const IID& iid) {
  const KIVMetaClass* const interface = KIVMetaClass::Find(iid);
  if (!object || !interface) return nullptr;
  KIVBaseUnknown& component = *object->GetImpl();
  KIVBaseUnknown* answerer = nullptr;
  Components::TryAnswers(component, *interface, [&](Answer& answer) {
    answerer = Components::Give(component, answer).counted;
    if (answerer == &component && answer.extension) {
      answerer = Components::FindDataExtension(component, *answer.extension);
    }
    return answerer != nullptr;
  });
  return answerer;
}

bool KIVBaseUnknown::Answers(const KIVMetaClass* interface) const {
  if (!interface) return false;
  KIVBaseUnknown& component = *GetImpl();
  const Shortcut* const shortcut = Components::FindShortcut(component, *interface);
  if (shortcut && shortcut->way != Shortcut::Way::Unknown) {
    return shortcut->way != Shortcut::Way::NoAnswer;
  }
  return Components::AnswersTheLongWay(component, *interface);
}

bool KIVBaseUnknown::Answers(const char* interfaceName) const {
  return Answers(KIVMetaClass::Find(interfaceName));
}

bool KIVBaseUnknown::Answers(const IID& iid) const { return Answers(KIVMetaClass::Find(iid)); }

// Identity and type

KIVBaseUnknown* KIVBaseUnknown::GetExtension() const {
  KIVBaseUnknown* const self = const_cast<KIVBaseUnknown*>(this);
  if (m_role == Role::Adapter) return Components::HeadOf(*self).behind->GetExtension();
  return m_role == Role::Component ? nullptr : self;
}

int KIVBaseUnknown::IsNull() const { return m_role != Role::Component && m_component->IsNull(); }

KIVMetaClass& KIVBaseUnknown::KIVStaticClass() { return Dictionary::Get().Root(); }

KIVMetaClass& KIVBaseUnknown::KIVDynamicClass() const { return KIVStaticClass(); }

KIVMetaClass* KIVBaseUnknown::GetMetaObject() const {
  if (m_role == Role::Adapter) {
    return Components::HeadOf(*const_cast<KIVBaseUnknown*>(this)).behind->GetMetaObject();
  }
  if (m_role == Role::Component && m_lateType) return &Dictionary::LateType(m_lateType);
  return &KIVDynamicClass();
}

const char* KIVBaseUnknown::IsA() const { return GetMetaObject()->GetName(); }

int KIVBaseUnknown::IsAKindOf(const char* name) const {
  if (name && std::strcmp(name, IsA()) == 0) return 1;  // mostly, and without a look-up
  return IsAKindOf(KIVMetaClass::Find(name));
}

int KIVBaseUnknown::IsAKindOf(const KIVMetaClass* type) const {
  if (!type) return 0;
  if (GetMetaObject()->IsAKindOf(type)) return 1;
  return m_role == Role::Component ? KIVDynamicClass().IsAKindOf(type)
                                   : m_component->IsAKindOf(type);
}

void KIVBaseUnknown::SetLateType(const KIVMetaClass* lateType) {
  KIV_ASSERT(m_role == Role::Component);
  if (!lateType) {
    m_lateType = 0;
    return;
  }
  m_lateType = Dictionary::Get().NumberOf(Type::Of(*lateType));
}

void KIVBaseUnknown::SetLateType(const char* lateType) {
  SetLateType(KIVMetaClass::DeclareLateType(lateType, nullptr));
}

// State

HRESULT KIVBaseUnknown::ChangeComponentState(int from, int to, const void* context) {
  if (m_role != Role::Component || !m_extensions) return S_OK;
  const KIVBaseUnknown_var keepAlive(this);
  return Components::TellOldestFirst(m_extensions, from, to, context);
}
