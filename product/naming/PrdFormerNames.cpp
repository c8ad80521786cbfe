#include "product/naming/PrdFormerNames.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUnrecordedScope.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdNameServers.h"

namespace {

/// The references in which something got a name since they were saved.
struct NamesToStore {
  std::unordered_set<KIVBaseUnknown_var> references;
};

struct LatestRename {
  KIVBaseUnknown_var object;
  KIVUnicodeString before;
};

/// The key of a name. A component and a publication can have the same name, so the key of a
/// publication starts with a colon, which no name contains.
KIVUnicodeString KeyOf(PrdNamed kind, const KIVUnicodeString& name) {
  return kind == PrdNamed::Component || name.IsEmpty() ? name : ":" + name;
}

KIVUnicodeString NameIn(const KIVUnicodeString& key) {
  return key.View().starts_with(u':') ? KIVUnicodeString(key.View().substr(1)) : key;
}

// The attribute "_Renames" stores a key like the step of a path: "Components:Bolt.1" or
// "Publication:Head".

constexpr std::u16string_view kComponentStep = u"Components:";

KIVUnicodeString StepOf(const KIVUnicodeString& key) {
  return (key.View().starts_with(u':') ? "Publication" : KIVUnicodeString(kComponentStep)) + key;
}

KIVUnicodeString KeyIn(std::u16string_view step) {
  const bool isComponent = step.starts_with(kComponentStep);
  const std::size_t start = isComponent ? kComponentStep.size() : step.find(u':');
  return KIVUnicodeString(step.substr(std::min(start, step.size())));
}

constexpr char16_t kNumberSign = u'\u241F';  // a unit separator that can be seen

KIVUnicodeString WithoutNumber(const KIVUnicodeString& spelled) {
  const std::u16string_view text = spelled.View();
  const std::size_t sign = text.rfind(kNumberSign);
  const bool hasNumber = sign < text.size() - 1 &&  // false also without a sign
                         text.find_first_not_of(u"0123456789", sign + 1) == text.npos;
  return hasNumber ? KIVUnicodeString(text.substr(0, sign)) : spelled;
}

/// How paths write a name that several objects have had: "Bolt.1␟2" stands for the second of them.
/// The first one is written without a number, unless its name itself ends with such a number.
KIVUnicodeString Spelled(const KIVUnicodeString& name, int holder) {
  if (holder == 1 && WithoutNumber(name) == name) return name;
  return name + KIVUnicodeString({&kNumberSign, 1}) + std::to_string(holder).c_str();
}

}  // namespace

KIV_INTERFACE(KIVIPrdFormerNames, "")
class KIVIPrdFormerNames : public virtual KIVBaseUnknown {
 public:
  /// Notes that an object had the name `before`, and has `name` now. Names are written as KeyOf
  /// makes them, here and below. Answers whether the object was made after the last save.
  virtual bool Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
                    const KIVUnicodeString& name, bool hasFile) = 0;
  /// A path uses `spelled` for an object. Answers how paths write the same object today.
  virtual KIVUnicodeString Follow(const KIVUnicodeString& spelled) = 0;
  /// All names that paths can have for objects that are called otherwise today.
  virtual std::vector<KIVUnicodeString> ListFormer() = 0;
  /// Writes the attribute "_Renames". `isSaved`: the document is saved with it.
  virtual void Store(bool isSaved) = 0;
};

namespace {

/// How a path has to write the object that has this name today, so that `follow` finds it.
template <class Follower>
KIVUnicodeString SpelledFor(const KIVUnicodeString& name, Follower&& follow) {
  for (int holder = 1;; ++holder) {
    const KIVUnicodeString spelled = Spelled(name, holder);
    if (WithoutNumber(follow(spelled)) == name) return spelled;
  }
}

/// Names in paths, each with the name that has to replace it. Both are written as KeyOf makes them.
using Renames = std::map<KIVUnicodeString, KIVUnicodeString>;

KIVUnicodeString TextOf(const Renames& renames) {
  std::map<KIVUnicodeString, KIVUnicodeString> steps;
  for (const auto& [former, present] : renames) steps[StepOf(former)] = StepOf(present);
  KIVUnicodeString text;
  for (const auto& [former, present] : steps) {
    // A name from an older file may contain the separator "!". Paths cannot contain such a name.
    const bool canBeInPaths = (former + present).View().find(u'!') == std::u16string_view::npos;
    if (canBeInPaths && former != present) text += former + "!" + present + "!";
  }
  return text;
}

}  // namespace

/// Knows how paths wrote each object at the last save, and at earlier saves from the file. No other
/// file has seen the names between two saves, such as one that was undone, or the provisional name
/// of a new component. They are forgotten, unless another object gets such a name: an undo may
/// still write it into paths, so there it goes on meaning the first one.
class KIVPrdFormerNames final : public KIVIPrdFormerNames {
  KIV_CLASS(KIVPrdFormerNames)

 public:
  bool Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
            const KIVUnicodeString& name, bool hasFile) override {
    KIVSessionState<NamesToStore>().references.insert(GetImpl());
    ForgetWhatNoUndoNeeds();
    const auto [entry, isFirst] = m_latest.try_emplace(object);
    Latest& latest = entry->second;
    const std::uint64_t step = KIVSpecCountSteps();
    const bool isOfEarlierStep = isFirst || latest.step != step;
    latest.step = step;
    if (before.IsEmpty() && latest.spelled.IsEmpty()) return latest.saved.IsEmpty();
    if (latest.spelled.IsEmpty()) latest.spelled = Spell(before);
    if (isFirst && hasFile) latest.saved = latest.spelled;
    if (!latest.saved.IsEmpty()) m_renamed[latest.saved] = object;
    if (isOfEarlierStep && KIVSpecGetCurrentTransaction(KIVISpecObject_var(this))) {
      m_undoable[latest.spelled] = object;
      latest.isUndoable = true;
    }
    latest.order = ++m_renames;
    // Follow reads `latest.spelled`, to find out whether the object itself had the name before.
    latest.spelled = Spelled(name, 1);
    latest.spelled = SpelledFor(name, [&](const KIVUnicodeString& spelled) {
      const auto had = m_undoable.find(spelled);
      if (had != m_undoable.end() && had->second != object && !Stored().contains(spelled)) {
        m_renamed.insert(*had);
      }
      return Follow(spelled);
    });
    return latest.saved.IsEmpty();
  }

  KIVUnicodeString Follow(const KIVUnicodeString& spelled) override {
    const Keys& stored = Stored();
    const auto former = stored.find(spelled);
    return FollowSinceSave(former == stored.end() ? spelled : former->second);
  }

  std::vector<KIVUnicodeString> ListFormer() override {
    std::vector<KIVUnicodeString> names;
    for (const auto& [former, saved] : Stored()) names.push_back(former);
    for (const auto& [saved, renamed] : m_renamed) names.push_back(saved);
    return names;
  }

  void Store(bool isSaved) override {
    if (!m_renamed.empty()) Write();  // new objects alone change no entry
    m_renamed.clear();
    if (isSaved) std::erase_if(m_latest, [](const auto& each) { return !each.second.isUndoable; });
    for (auto& [object, latest] : m_latest) {
      if (isSaved || !latest.saved.IsEmpty()) latest.saved = latest.spelled;
    }
    m_isStored |= isSaved;
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) {
      KIVSessionState<NamesToStore>().references.erase(GetImpl());
      m_latest.clear();
      m_renamed.clear();
      m_undoable.clear();
    }
    return KIVIPrdFormerNames::ChangeComponentState(from, to, context);
  }

 private:
  using Keys = std::unordered_map<KIVUnicodeString, KIVUnicodeString>;

  /// At the first new name after a save. A program that keeps its assembly open for weeks empties
  /// the undo now and then; no undo can bring back the names that objects had before.
  void ForgetWhatNoUndoNeeds() {
    if (!std::exchange(m_isStored, false)) return;
    const auto* const store = KIVFeatureStore::Of(PrdDocumentOf(KIVISpecObject_var(this)));
    if (!store || store->HasHistory()) return;
    m_latest.clear();
    m_undoable.clear();
  }

  void Write() {
    Renames renames;
    for (const auto& [former, saved] : Stored()) renames[former] = FollowSinceSave(saved);
    for (const auto& [saved, renamed] : m_renamed) renames[saved] = FollowSinceSave(saved);
    const KIVUnicodeString text = TextOf(renames);
    const KIVISpecAttrAccess_var product(this);
    if (text == product->GetString(kPrdKeys.ASMPRODUCT_Renames)) return;
    const KIVSpecUnrecordedScope forGood;  // a save inside a command is not undone
    (void)product->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
  }

  KIVUnicodeString Spell(const KIVUnicodeString& name) {
    return SpelledFor(name, [this](const KIVUnicodeString& spelled) { return Follow(spelled); });
  }

  struct Latest {
    KIVUnicodeString saved;  ///< Empty when the object was made after the last save.
    KIVUnicodeString spelled;
    int order = 0;            ///< The number of its last rename.
    bool isUndoable = false;  ///< Whether it is in m_undoable.
    std::uint64_t step = 0;   ///< The transaction that gave it the name.
  };

  /// Paths wrote an object as `spelled` at the last save. Answers how they write it today. The
  /// object may have been cut and pasted since, and the pasted one renamed again.
  KIVUnicodeString FollowSinceSave(KIVUnicodeString spelled) const {
    int order = 0;
    for (auto had = m_renamed.find(spelled); had != m_renamed.end();
         had = m_renamed.find(spelled)) {
      const Latest& latest = m_latest.at(had->second);
      if (latest.order <= order) break;
      order = latest.order;
      spelled = latest.spelled;
      if (!had->second->IsNull()) break;
    }
    return spelled;
  }

  const Keys& Stored() {
    const std::uint64_t changes = KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_Renames);
    if (std::exchange(m_changesRead, changes) == changes) return m_stored;
    m_stored.clear();
    const KIVUnicodeString text =
        KIVISpecAttrAccess_var(this)->GetString(kPrdKeys.ASMPRODUCT_Renames);
    std::u16string_view rest = text.View();
    const auto take = [&rest] {
      const std::size_t end = rest.find(u'!');
      const KIVUnicodeString key = KeyIn(rest.substr(0, end));
      rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
      return key;
    };
    while (!rest.empty()) {
      const KIVUnicodeString former = take();
      m_stored[former] = take();
    }
    return m_stored;
  }

  /// The objects that got a name since the last save, and those of m_undoable.
  std::unordered_map<KIVBaseUnknown_var, Latest> m_latest;
  /// By the way in which paths wrote them at the last save: those of m_latest that were renamed
  /// since. Also those that have left a name of m_undoable to another object since.
  std::unordered_map<KIVUnicodeString, KIVBaseUnknown_var> m_renamed;
  /// The renamed objects by each way in which an undo can make paths write them again.
  std::unordered_map<KIVUnicodeString, KIVBaseUnknown_var> m_undoable;
  int m_renames = 0;
  bool m_isStored = false;  ///< Whether nothing has got a name since the last save.
  Keys m_stored;  ///< Names from earlier saves, and how paths wrote these objects at the last save.
  std::uint64_t m_changesRead = ~std::uint64_t();
};

KIV_DEFINE_CLASS(KIVPrdFormerNames, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdFormerNames, KIVPrdFormerNames)

namespace {

/// The names that paths can find below a product, with former ones.
class NamesBelow {
 public:
  explicit NamesBelow(const KIVIProduct_var& product) {
    const bool hasStored = KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_Renames) > 0;
    if (!product || (!hasStored && KIVSessionState<NamesToStore>().references.empty())) return;
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (!hasStored) {
      m_reference = KIVIPrdFormerNames_var::Existing(reference);
      return;
    }
    m_reference = reference;
    for (KIVIProduct_var each = product; each && each != reference;
         each = KIVSpecStructure::ReferenceOf(each)) {
      if (KIVSpecIsLocalValue(each, kPrdKeys.ASMPRODUCT_Renames) != S_OK) continue;
      m_place = each;
      break;
    }
  }

  /// Whether a component or publication below the product ever had another name.
  explicit operator bool() const { return m_place || m_reference; }

  KIVUnicodeString Follow(KIVUnicodeString spelled) const {
    if (m_place) spelled = m_place->Follow(spelled);
    return m_reference ? m_reference->Follow(spelled) : spelled;
  }

  KIVUnicodeString Find(const KIVUnicodeString& spelled) const {
    return WithoutNumber(Follow(spelled));
  }

  KIVUnicodeString Spell(const KIVUnicodeString& name) const {
    return SpelledFor(name, [this](const KIVUnicodeString& spelled) { return Follow(spelled); });
  }

  std::vector<KIVUnicodeString> ListFormer() const {
    std::vector<KIVUnicodeString> names;
    for (const KIVIPrdFormerNames_var& table : {m_place, m_reference}) {
      if (table) std::ranges::copy(table->ListFormer(), std::back_inserter(names));
    }
    return names;
  }

 private:
  /// Set when the product has replaced another component: the renames that PrdKeepNamesAtPlace has
  /// stored there.
  KIVIPrdFormerNames_var m_place;
  KIVIPrdFormerNames_var m_reference;
};

/// Whether something in the reference has the name today.
bool Has(const KIVIProduct_var& reference, const KIVUnicodeString& key) {
  const KIVUnicodeString name = NameIn(key);
  return name == key ? PrdHolderOf(PrdNameServerOf(reference), name) != nullptr
                     : PrdFindPublication(reference, name) != nullptr;
}

/// One component replaces another. Answers which names in paths below `from` have to be replaced by
/// which names below `to`. A renamed object is searched by its present name, then by its former
/// ones. `isVersion`: `to` is another version of the same product.
Renames RenamesBetween(const KIVIProduct_var& from, const KIVIProduct_var& to, bool isVersion) {
  const NamesBelow former(from), present(to);
  const KIVIProduct_var left = from->GetReferenceProduct();
  std::map<KIVUnicodeString, std::set<KIVUnicodeString>> spellings;
  for (const KIVUnicodeString& spelled : former.ListFormer()) {
    spellings[former.Find(spelled)].insert(spelled);
    // Another object may have the former name today. Paths write that object with a number, so it
    // is listed too.
    const KIVUnicodeString name = WithoutNumber(spelled);
    if (Has(left, name)) spellings[name];
  }
  // In another product, a path finds the first object that had the name. It means the one that has
  // the name today. In a version of the same product, the first one is what it led to.
  if (!isVersion) {
    for (const KIVUnicodeString& spelled : present.ListFormer()) {
      const KIVUnicodeString name = WithoutNumber(spelled);
      if (Has(to, name)) spellings[name];
    }
  }

  Renames renames;
  for (auto& [name, all] : spellings) {
    KIVUnicodeString found;
    const auto look = [&](const KIVUnicodeString& wanted) {
      if (!found.IsEmpty()) return;
      const KIVUnicodeString first = Spelled(wanted, 1);
      if (Has(to, wanted)) {
        found = present.Spell(wanted);
      } else if (Has(to, present.Find(first))) {
        found = first;
      }
    };
    look(name);
    for (const KIVUnicodeString& spelled : all) {
      const KIVUnicodeString before = WithoutNumber(spelled);
      if (!Has(left, before)) look(before);
    }
    if (found.IsEmpty()) found = present.Spell(name);  // an object of this name may be added later
    all.insert(former.Spell(name));
    for (const KIVUnicodeString& spelled : all) {
      if (present.Follow(spelled) != present.Follow(found)) renames[spelled] = found;
    }
  }
  return renames;
}

/// Notes a new name. As long as the document has no file, no other document knows its names, but an
/// undo after the first save does.
bool Note(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
          const KIVUnicodeString& before, const KIVUnicodeString& name) {
  const KIVDocument* const document = PrdDocumentOf(reference);
  if (!document) return false;
  const bool hasFile = document->IsSaved();
  if (!hasFile && (before.IsEmpty() || KIVSpecIsNewInStep(object))) return false;
  const KIVIPrdFormerNames_var names = reference;
  return names && names->Note(object, KeyOf(kind, before), KeyOf(kind, name), hasFile);
}

/// Undo record of a rename. The document can be saved before the undo, which then gives the object
/// another name than the file tells.
class NameGivenAgain final : public KIVSpecModification {
 public:
  NameGivenAgain(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                 const KIVUnicodeString& before, const KIVUnicodeString& name)
      : m_reference(reference), m_kind(kind), m_object(object), m_before(before), m_name(name) {}

  void mRedo(int, KIVSetSpec&) override {
    (void)Note(m_reference, m_kind, m_object, m_before, m_name);
  }
  void mRefuse(KIVSetSpec&) override {
    (void)Note(m_reference, m_kind, m_object, m_name, m_before);
  }

 private:
  const KIVIProduct_var m_reference;
  const PrdNamed m_kind;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_before, m_name;
};

}  // namespace

void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name) {
  const bool isNew = Note(reference, kind, object, before, name);
  if (before.IsEmpty()) return;
  KIVSessionState<LatestRename>() = {object, before};
  // The object was made in this transaction. An undo removes it, and a redo only knows its last
  // name.
  if (isNew && KIVSpecIsNewInStep(object)) return;
  PrdRecordForUndo<NameGivenAgain>(reference, reference, kind, object, before, name);
}

KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component) {
  const auto& [object, before] = KIVSessionState<LatestRename>();
  return object == component
             ? PrdNameInPaths(component->GetFatherProduct(), PrdNamed::Component, before)
             : "";
}

void PrdStoreFormerNames(const KIVDocument* document, bool isSaved) {
  std::erase_if(KIVSessionState<NamesToStore>().references,
                [&](const KIVBaseUnknown_var& reference) {
                  if (reference->IsNull()) return true;
                  if (PrdDocumentOf(reference) != document) return false;
                  KIVIPrdFormerNames_var(reference)->Store(isSaved);
                  return isSaved;
                });
}

void PrdKeepNamesAtPlace(const KIVIProduct_var& component, const KIVIProduct_var& reference,
                         const KIVISpecObject_var& successor) {
  if (component->GetReferenceProduct() == reference) return;
  const bool isVersion = successor == component;
  if (!NamesBelow(component) && (isVersion || !NamesBelow(reference))) return;
  const KIVUnicodeString text = TextOf(RenamesBetween(component, reference, isVersion));
  if (!text.IsEmpty()) {
    (void)KIVISpecAttrAccess_var(successor)->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
  } else if (KIVSpecIsLocalValue(successor, kPrdKeys.ASMPRODUCT_Renames) == S_OK) {
    (void)KIVSpecReset(successor, kPrdKeys.ASMPRODUCT_Renames);
  }
}

KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const NamesBelow names(product);
  return names ? NameIn(names.Find(KeyOf(kind, name))) : WithoutNumber(name);
}

KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const NamesBelow names(product);
  return names ? NameIn(names.Spell(KeyOf(kind, name))) : Spelled(name, 1);
}

KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& component) {
  const KIVUnicodeString name = PrdInstanceNameOf(component);
  return PrdNameInPaths(component ? component->GetFatherProduct() : nullptr, PrdNamed::Component,
                        name);
}

KIVUnicodeString PrdNameMeantToday(const KIVIProduct_var& product, PrdNamed kind,
                                   const KIVUnicodeString& name) {
  const KIVUnicodeString spelled = PrdNameInPaths(product, kind, name);
  return spelled == name || !Has(product->GetReferenceProduct(), KeyOf(kind, name)) ? name
                                                                                    : spelled;
}
