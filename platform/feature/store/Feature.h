#pragma once

// The data of a feature. README.md tells how the parts of the store work together.

#include <map>
#include <typeinfo>

#include "platform/document/KIVBindParameters.h"
#include "platform/feature/KIVFeatureLink.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/store/Catalog.h"
#include "platform/feature/store/CopyTable.h"

KIV_DECLARE(KIVDocument)

namespace kiv_feature {

struct Container;
struct Store;

/// Ordered from best to worst: nothing is better off than its father, no copy than its element.
enum class Life : std::uint8_t {
  Alive,
  Dormant,  ///< A copy whose element is not found, or a feature below one: stored, but not shown.
  Absent,   ///< As Dormant, but the element was removed in another document, and may come back.
  Removed,  ///< Neither shown nor stored, but complete: it may come back, as after an undo.
  Gone      ///< An empty shell for those who still hold a handle.
};

enum class Mark : std::uint8_t {
  None,  ///< Not out of date by itself. A copy is out of date when its element is.
  OutOfDate,
  UpToDate  ///< Only copies have this mark: up to date, although the element is not.
};

struct BySerial {
  static std::int64_t Of(const auto& feature) { return feature.serial; }
};
struct ByNumber {
  static std::int64_t Of(const auto& feature) { return feature.id.number; }
};
using InstanceList = Sequence<Feature, BySerial>;
using MemberList = Sequence<Feature, ByNumber>;

/// A cache for one feature: the attributes that have no value in it, nor in any feature of its
/// chain of references. An instance of the feature need not walk the chain for these, which answers
/// most questions of a walk over occurrences. `Cover` fills the cache when an attribute is first
/// asked for. NoteChange empties the caches of all features; each function that changes the slots,
/// the reference, the type or the life of a feature calls it.
class Blanks {
 public:
  static void NoteChange(const Feature& feature);
  /// Whether the feature has an attribute of its type and is known to show nothing there. Loads
  /// nothing.
  static bool Cover(const Feature& feature, const Key& key);

 private:
  static inline std::uint64_t s_age = 1;

  static bool FindOut(const Feature& feature, const Key& key);

  // Each attribute gets a bit when it is first asked for, until all are taken.
  std::uint64_t m_age = 0;  // The cache is empty unless this is equal to `s_age`.
  std::uint64_t m_blank = 0;
  std::uint64_t m_other = 0;  // Asked for, and not blank.
};

struct Instances : KIVSlabAllocated {
  Blanks blanks;
  InstanceList alive;
  InstanceList others;
};

/// Takes the place of an object that is known only by a link.
struct StandIn {
  /// The link to the object. A link that has no document leads to a deleted feature of the document
  /// that holds it.
  KIVFeatureLink link;
  Store* holder = nullptr;  ///< Whose link it is; null for the one of all deleted features.
  /// The object was deleted, or not found. IsDead asks whether that is still so.
  bool isDeleted = false;
  bool isReported = false;
  bool isBeingFound = false;
  /// When `link` names no feature: the object that it led to last time.
  KIVBaseUnknown_var object;
  /// When `link` names no feature: the object that ObjectBehind has found for it with `asFeature`.
  KIVBaseUnknown_var feature;
};

/// One feature, the observer, goes out of date with another one, its input, or when one attribute
/// of the input is written. The observer keeps a Dependency that leads to the input, and the input
/// one that leads to the observer. The DependencyName of both has the key of the attribute, or null
/// when the observer depends on the whole input.
struct Dependency {
  Feature* feature = nullptr;
  int seenStamp = 0;  ///< On the observer's side: the input's update stamp at the last update.
};
using DependencyName = std::pair<std::uint64_t, const Key*>;  // The serial of the other end.
using Dependencies = std::map<DependencyName, Dependency, std::less<>,
                              KIVSlabAllocator<std::pair<const DependencyName, Dependency>>>;

struct CountedPointer {
  const Key* key;
  int position;
  KIVDocument* locked;
};

/// Data that only few features have.
struct Rare : KIVSlabAllocated {
  Pointer* firstPointer = nullptr;      ///< The first in the ring of pointers at it.
  std::vector<Feature*> removedCopies;  ///< The copies below it that were removed themselves.
  Dependencies inputs;
  Dependencies observers;
  std::vector<CountedPointer> countedPointers;
  std::unique_ptr<StandIn> standIn;
  /// The serial of the element that a copy lost when its father got another reference; 0 for none.
  /// See Reattaching.h.
  std::uint64_t lostElement = 0;
  bool skipsUpdate = false;
  bool thawsWhenBound = false;
  bool isBeingWoken = false;
};

/// The component behind every feature; its interfaces are extensions of its late type.
///
/// A feature keeps itself in memory until it is Gone. So the pointers between features are plain
/// ones: a feature knows all that point at it, and corrects them when it goes. Only the undo
/// history and running code hold features by handles.
class Feature final : public KIVBaseUnknown {
 public:
  /// A start-up has no container; a stand-in has no type either.
  Feature(const StartUp* type, Container* container);
  /// A copy of the element, below the father. The father does not list it yet.
  Feature(Feature& father, Feature& element);
  ~Feature() override;

  int IsNull() const override { return life != Life::Alive; }

  bool IsAlive() const { return life == Life::Alive; }
  /// Its removal is under way: it still answers, but what depends on it is going already.
  bool IsLeaving() const { return fate != life; }
  bool IsStandIn() const { return !type; }
  bool IsStartUp() const { return type && type->feature == this; }
  bool IsBroken() const { return type && type->isMissing; }
  bool IsWritable() const { return IsAlive() && container; }
  /// Whether it is made from another feature, rather than from a start-up alone. Also true while
  /// that feature is not loaded.
  bool IsInstance() const { return isCopy || (reference && !reference->IsStartUp()); }

  /// The identity of the feature from which a copy shows its values, at the end of a chain of
  /// copies. For any other feature, its own identity.
  KIVFeatureId Origin() const { return isCopy ? std::bit_cast<KIVFeatureId>(place) : id; }
  void SetOrigin(KIVFeatureId origin) { place = std::bit_cast<std::int64_t>(origin); }
  const KIVUnicodeString& Name() const;
  void SetType(const StartUp& newType);

  /// A KIVFlavorParam.
  int Flavor() const { return flavorCode > DONT_BIND ? int(DONT_SOLVE) : int(flavorCode); }

  /// In the order of their making. Pointers to slots last until one is made or dropped.
  std::span<Slot> Slots() const { return {slots, slotCount}; }
  Slot* FindSlot(const Key& key) const {
    for (Slot& slot : Slots()) {
      if (slot.key == &key) return &slot;
    }
    return nullptr;
  }
  std::uint8_t StateOf(const Key& key) const {
    const Slot* const slot = FindSlot(key);
    return slot ? slot->state : 0;
  }
  ElementList* OwnElements(const Key& key) const {
    const Slot* const slot = FindSlot(key);
    return slot ? slot->Elements() : nullptr;
  }
  Slot& MakeSlot(const Key& key);
  /// Appends these slots to those of the feature. They are moved.
  void AddSlots(std::span<Slot> added);
  void DropSlotIfBlank(const Key& key);
  void DropSlots();

  Rare& MakeRare();
  Instances& MakeInstances() { return instances ? *instances : MakeFirstInstances(); }

  static constexpr std::size_t kMostSlots = UINT16_MAX;

  // The members that a walk over occurrences reads come first, so they mostly lie in two cache
  // lines.

  const StartUp* type;
  /// Of a copy: its element, or null while it has none (IsDetached in Reattaching.h). Of any other
  /// feature: what it was made from, which may be a stand-in. Null for a feature that inherits
  /// nothing, such as a reference product.
  Feature* reference = nullptr;
  std::unique_ptr<Instances> instances;
  Slot* slots = nullptr;
  /// The stored features of its document that lie directly below it, point at it or are made from
  /// it.
  std::uint32_t anchors = 0;
  std::uint16_t slotCount = 0;
  Life life : 3 = Life::Alive;
  Life fate : 3 = Life::Alive;  ///< What `life` is about to be.
  Mark mark : 2 = Mark::None;
  /// The undo of the step in which it was made removes it, by itself or with its father.
  bool goesWithItsStep : 1 = false;
  bool isReached : 1 = false;  ///< Visited, during a walk in KIVSpecBinding.cpp; false otherwise.
  /// The file of its document has it, or another feature with its identity.
  bool isInFile : 1 = false;
  bool isBuried : 1 = false;  ///< Removed for good, but still in the file: see Bury.
  bool isNoted : 1 = false;   ///< KIVSpecCopies::ListTelling lists it: see NoteTelling.
  /// The feature itself was once given a number, to be stored; or a copy below it was, or something
  /// that is made from one of these. Most copies in a view only show their element, and never were.
  bool wasNumbered : 1 = false;
  /// A copy that a walk must not pass over, or one from which such a copy is made: see SingleOut.
  bool isSingledOut : 1 = false;

  std::uint64_t serial : 52;  ///< Order of making in the process.
  std::uint64_t flavorCode : 3 = DEFAULT_PRIORITY;
  bool isCopy : 1 = false;
  /// It was removed itself, rather than with its father or its element.
  bool isRemoved : 1 = false;
  bool isStored : 1 = false;
  /// Its number is in `changed` of the store, so the next save writes it.
  bool isChanged : 1 = false;
  bool hasOwnName : 1 = false;
  /// An own element that was a copy until its father got another reference. Or a copy whose element
  /// was removed or replaced in another document: see Reattaching.h.
  bool isLeftOver : 1 = false;
  bool isInLifeCycle : 1 = false;
  bool knowsItIsGone : 1 = false;
  /// Set for a copy that got its element when a document was loaded, rather than by a recorded
  /// step: its document was closed while the element was exchanged. See Reattaching.h.
  bool wasAttachedByLoad : 1 = false;

  std::int64_t place = 0;  ///< Gives its order in the father's list. A copy has its origin here.
  KIVFeatureId id;         ///< A copy gets one when it is first to be stored, and keeps it.
  Container* container;
  Feature* father = nullptr;
  const Key* role = nullptr;  ///< The father's attribute that holds it.
  CopyTable copies;
  std::unique_ptr<Rare> rare;
  KIVUnicodeString name;  ///< Of a copy: its own name, or that of its element when last seen.
  std::int32_t timeStamp = 0;
  std::int32_t updateStamp = 0;  ///< A copy has 0 until it is updated itself.

 private:
  Instances& MakeFirstInstances();
  /// Moves the first `kept` slots, and behind them those of `added`, into a new block of that size.
  void Reallocate(std::size_t kept, std::span<Slot> added = {});
};

/// Only the instances of a feature use its cache. So the change of a feature without instances,
/// such as a new component, leaves all caches valid.
inline void Blanks::NoteChange(const Feature& feature) {
  if (feature.instances) ++s_age;
}

inline bool Blanks::Cover(const Feature& feature, const Key& key) {
  // A copy has no Blanks, since there may be a million copies, and mostly has nothing of its own.
  const Feature* level = &feature;
  for (; level->isCopy || !level->instances; level = level->reference) {
    if (!level->reference || !level->IsAlive()) return false;
    const Slot* const slot = level->slotCount > 0 ? level->FindSlot(key) : nullptr;
    if (slot && slot->Size() > 0) return false;
  }
  if (!level->IsAlive() || level->type != feature.type) return false;
  const Blanks& known = level->instances->blanks;
  if (known.m_age == s_age) {
    if (known.m_blank & key.blankBit) return true;
    if (known.m_other & key.blankBit) return false;
  }
  return FindOut(*level, key);
}

/// Keeps the memory of a feature across calls that may run foreign code.
using Held = KIV_var<Feature>;
// Lists take their memory from the slabs, as features do: the first touch of fresh pages would cost
// a walk more than the list itself.
using HeldList = KIVSlabVector<Held>;
using FeatureList = KIVSlabVector<Feature*>;

/// The feature behind any of its interfaces; null for anything else.
inline Feature* AsFeature(const KIVBaseUnknown* object) {
  KIVBaseUnknown* const component = object ? object->GetImpl() : nullptr;
  // Only this library has a type_info of Feature, so comparing addresses is enough.
  return component && &typeid(*component) == &typeid(Feature) ? static_cast<Feature*>(component)
                                                              : nullptr;
}

/// As AsFeature, but null also for a feature that is removed or unloaded.
inline Feature* AsLiveFeature(const KIVBaseUnknown* object) {
  Feature* const feature = AsFeature(object);
  return feature && feature->IsAlive() ? feature : nullptr;
}

/// The feature that an extension of a feature's late type belongs to.
inline Feature& FeatureOf(const KIVBaseUnknown* extension) {
  return *static_cast<Feature*>(extension->GetImpl());
}

/// The serial of the feature that was made last.
std::uint64_t LastSerial();

bool IsOrLiesBelow(const Feature& feature, const Feature* ancestor);
/// Whether `other` is this feature, or stands in its chain of references.
bool IsOrDerivesFrom(const Feature& feature, const Feature* other);
/// Itself when it is no copy, else the nearest feature above it that is none.
Feature& TopOfCopies(Feature& feature);
bool HasInstances(const Feature& feature);
/// Whether its chain of references ends in something that is not loaded, or that was deleted in
/// another document.
bool ChainBreaksOff(const Feature& feature);

/// Its own elements and the copies below it, in no order. `visit` must not change the structure.
template <class Visit>
void ForEachChild(const Feature& father, const Visit& visit) {
  for (const Slot& slot : father.Slots()) {
    if (const ElementList* const own = slot.Elements()) own->ForEach(visit);
  }
  father.copies.ForEach(visit);
}

/// The features that are made from it, live or not, in no order. `visit` must not change the
/// structure.
template <class Visit>
void ForEachInstance(const Feature& reference, const Visit& visit) {
  if (!reference.instances) return;
  reference.instances->alive.ForEach(visit);
  reference.instances->others.ForEach(visit);
}

// These functions return new lists, so a walk over one may change the features. Copies and
// instances come in the order of their making, own elements in that of their list.
HeldList CopiesBelow(const Feature& father);
HeldList InstancesOf(const Feature& reference);
HeldList OwnElementsOf(const Feature& father, const Key& key);
/// Own elements of all attributes, then the copies below it.
HeldList ChildrenOf(const Feature& father);
std::vector<Pointer*> PointersAt(const Feature& target);

/// Visits the copies that stand for the element below instances of its father. `visit` may change
/// anything.
template <class Visit>
void ForEachCopyOf(const Feature& element, const Visit& visit) {
  for (const KIV_var<Feature>& instance : InstancesOf(element)) {
    if (instance->isCopy) visit(*instance);
  }
}

inline std::int32_t Later(std::int32_t a, std::int32_t b) { return KIVSpecIsLater(b, a) ? b : a; }
/// A new stamp: the present second or, when `old` or a stamp that was taken back is not earlier,
/// one more than the later of these.
std::int32_t NextStamp(std::int32_t old);
/// Call this whenever a stamp was replaced. If `by` is the earlier one, as after an undo, NextStamp
/// does not give `stamp` out again: a program that has noted it would take a new value for the
/// undone one.
void NoteStampReplaced(std::int32_t stamp, std::int32_t by);
/// The time stamp of the feature or, when that is later, of the element that it is a copy of.
std::int32_t TimeStampOf(const Feature& feature);

/// Accepts the objects that answer the interface of that name; without a name, all objects.
class InterfaceFilter {
 public:
  explicit InterfaceFilter(const char* name);

  bool Accepts(const KIVBaseUnknown& object) const {
    return m_acceptsAll || object.Answers(m_interface);
  }
  bool AcceptsSomeOf(const KIVMetaClass& lateType) const;
  /// Whether it accepts every feature of the type.
  bool AcceptsAllOf(const StartUp* type) const;

 private:
  const KIVMetaClass* m_interface;
  bool m_acceptsAll;
};

/// A new list of the features that the filter accepts, or null when it accepts none.
KIVListValKIVBaseUnknown_var* NewListOf(std::span<Feature* const> features,
                                        const InterfaceFilter& filter);

}  // namespace kiv_feature
