#pragma once

// Stored features as plain data, for the file and the text dump. A record is meant to be used again
// for the next feature, so that its vectors keep their memory.

#include <memory>
#include <string_view>
#include <vector>

#include "platform/feature/KIVFeatureLink.h"
#include "platform/system/KIVUnicodeString.h"

class KIVFeatureStore;
class KIVIContainer;

/// What a stored pointer leads to: the feature of the same document with this number, or the target
/// of a link. With neither, the pointer is null.
struct KIVRecordPointer {
  std::uint32_t number = 0;
  const KIVFeatureLink* link = nullptr;
};

/// Properties are kept as attributes whose name begins with "$", and may be of kind 0, which has no
/// value. Names with "#" are the store's own: display name, extensions and the like.
struct KIVRecordAttribute {
  std::string_view name;
  int kind = 0;  ///< The TCKind of the value or, in a list, of the elements.
  bool isList = false;
};

/// What a feature has of its own for one attribute.
struct KIVRecordValue {
  KIVRecordAttribute attribute;
  std::uint8_t state = 0;  ///< Bits of kiv_feature::Slot::State.
  std::int32_t stamp = 0;
  /// The entries of the value, one at most unless the attribute is a list. They are a range of the
  /// record's `reals`, `integers`, `texts` or `pointers`, as the kind says. Owned attributes list
  /// the own elements, not the copies.
  std::uint32_t first = 0;
  std::uint32_t count = 0;
};

struct KIVFeatureRecord {
  enum Flag : std::uint8_t {
    kCopy =
        1,  ///< A copy: has `role` and `origin`, no `reference`, and is in no value of its father.
    kFromStartUp = 2,    ///< Made from the start-up itself: no `reference`.
    kReferenceLost = 4,  ///< Its reference was a feature of this document that is deleted.
    kOwnName = 8,        ///< A copy that was renamed.
    kOutOfDate = 16,
    kUpToDate = 32,  ///< A copy that is up to date, although its element is not.
    kRemoved = 64,   ///< A copy that its father does not show.
    /// Of a copy: its element was removed, and may come back. Of any other feature: it was a copy
    /// until its father got another reference.
    kLeftOver = 128
  };

  KIVFeatureId id;
  KIVIContainer* container = nullptr;
  std::string_view type;
  std::string_view catalog;
  std::uint8_t flags = 0;
  /// Null, without any of the first three flags: a feature that inherits nothing.
  KIVRecordPointer reference;
  std::uint32_t father = 0;
  KIVRecordAttribute role;  ///< Of a copy: the owned attribute in which its father shows it.
  /// Of a copy: the identity of the feature that it is a copy of, in whichever document. For a copy
  /// of a copy, that is the feature at the end of the chain.
  KIVFeatureId origin;
  KIVUnicodeString name;
  std::int32_t timeStamp = 0;
  std::int32_t updateStamp = 0;

  /// In the order in which the feature got them.
  std::vector<KIVRecordValue> values;
  std::vector<double> reals;               ///< tk_double
  std::vector<std::int32_t> integers;      ///< tk_integer, tk_boolean
  std::vector<KIVUnicodeString> texts;     ///< tk_string, tk_techno
  std::vector<KIVRecordPointer> pointers;  ///< tk_component, tk_external, tk_specobject

  /// Back to the initial values; the vectors keep their memory.
  void Clear();
};

/// Gives the records of a store, which must not change meanwhile. Loads nothing and makes no copy.
/// The links in its records stay valid as long as the writer; pointers at the same object share
/// one. Names of types, catalogs and attributes stay valid until the process ends.
class KIVRecordWriter {
 public:
  explicit KIVRecordWriter(KIVFeatureStore& store);
  ~KIVRecordWriter();

  /// The number that the next feature will get.
  std::uint32_t GetNextNumber() const;
  /// Fills in the stored feature with the lowest number from `number` on; false when there is none.
  /// Ascending calls take constant time.
  bool WriteFrom(std::uint32_t number, KIVFeatureRecord& record);
  /// Why KIVRecordReader would refuse a file with the records given so far; null when it would not.
  const char* GetFault() const;

  /// The numbers of the features whose record has changed, appeared or gone since the load or the
  /// last MarkSaved, ascending. Empty in a new document until the first MarkSaved.
  std::vector<std::uint32_t> ListChanged() const;
  void MarkSaved();

 private:
  struct State;
  const std::unique_ptr<State> m_state;
};

/// Fills an empty store, whose containers are there, from records in ascending order. Any content
/// is safe: what does not make sense gives false, and the store is then only good for closing.
/// Unknown start-ups and attributes make sense; they are kept and written back.
class KIVRecordReader {
 public:
  explicit KIVRecordReader(KIVFeatureStore& store);
  ~KIVRecordReader();

  /// Makes the feature of this record; false when the record makes no sense. The record's links
  /// must stay in memory, unmoved, until Finish.
  [[nodiscard]] bool Add(const KIVFeatureRecord& record);
  /// Sets fathers, references and pointers of the features that Add has made. Refuses numbers of
  /// features that are missing, rings, and fathers that do not list their elements. Leaves links
  /// into other documents to KIVFeatureStore::BindLinks.
  [[nodiscard]] bool Finish(std::uint32_t nextNumber);

 private:
  struct State;
  const std::unique_ptr<State> m_state;
};
