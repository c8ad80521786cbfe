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
  KIVUnicodeString before;  ///< As paths wrote it.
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

constexpr std::size_t kMostHolders = 1'000'000;  // a damaged file may have any number

/// A name as paths write it: the name, and who of those that have had it is meant.
struct NumberedName {
  KIVUnicodeString name;
  std::size_t holder = 1;
};

NumberedName Read(const KIVUnicodeString& spelled) {
  const std::u16string_view text = spelled.View();
  const std::size_t sign = text.rfind(kNumberSign);
  const bool hasNumber = sign < text.size() - 1 &&  // false also without a sign
                         text.find_first_not_of(u"0123456789", sign + 1) == text.npos;
  if (!hasNumber) return {spelled};
  std::size_t holder = 0;
  for (const char16_t digit : text.substr(sign + 1)) {
    holder = std::min(holder * 10 + (digit - u'0'), kMostHolders);
  }
  return {KIVUnicodeString(text.substr(0, sign)), std::max<std::size_t>(holder, 1)};
}

KIVUnicodeString WithoutNumber(const KIVUnicodeString& spelled) { return Read(spelled).name; }

/// How paths write a name that several objects have had: "Bolt.1␟2" stands for the second of them.
/// The first one is written without a number, unless its name itself ends with such a number.
KIVUnicodeString Spelled(const KIVUnicodeString& name, std::size_t holder) {
  if (holder == 1 && WithoutNumber(name) == name) return name;
  return name + KIVUnicodeString({&kNumberSign, 1}) + std::to_string(holder).c_str();
}

/// An object that has, or had, a name.
struct Holder {
  KIVBaseUnknown_var object;  ///< Empty when only the stored names tell who it was, if anybody.
  std::uint64_t step = 0;     ///< The step that gave it the name; 0: an earlier one.
  bool isSaved = false;       ///< Whether closed documents may know it by this name.
  bool isPresent = false;     ///< Whether it has the name today.
};

}  // namespace

KIV_INTERFACE(KIVIPrdFormerNames, "")
class KIVIPrdFormerNames : public virtual KIVBaseUnknown {
 public:
  /// How paths write an object that has this name today. Names are written as KeyOf makes them,
  /// here and below. For an object that gets the name now, `former` tells how they wrote it until
  /// now, and `isNew` whether it is made in the present step.
  virtual KIVUnicodeString Spell(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                                 const KIVUnicodeString& former = "", bool isNew = false) = 0;
  /// From this step on, paths write the object `now`, and no longer `before`.
  virtual void Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
                    const KIVUnicodeString& now, std::uint64_t step) = 0;
  /// An undo brings back a removed object, which paths wrote so. Another one can have had the name
  /// meanwhile. Answers what was noted of that one, which a redo passes to TakeAgain.
  virtual Holder GiveBack(const KIVBaseUnknown_var& object, const KIVUnicodeString& spelled) = 0;
  virtual void TakeAgain(const Holder& other, const KIVUnicodeString& spelled) = 0;
  /// A path uses `spelled` for an object. Answers how paths write the same object today.
  virtual KIVUnicodeString Follow(const KIVUnicodeString& spelled) = 0;
  /// All names that paths can have for objects that are called otherwise today. The caller puts
  /// them into a file: that of this reference, of a copy, or of a component that is replaced. So
  /// from now on, closed documents may know them.
  virtual std::vector<KIVUnicodeString> ListFormer() = 0;
  /// The attribute "_Renames" as it has to be today.
  virtual KIVUnicodeString Describe() = 0;
  /// Writes the attribute "_Renames" when the document is saved.
  virtual void Store() = 0;
  /// From now on, closed documents know the names, though the document may have no file yet.
  virtual void SetKnown() = 0;
};

namespace {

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

/// Knows who has had a name since the document was opened, or since its undo was emptied. The first
/// one is written with the name alone, the second with the number 2.
///
/// Closed documents know the names of the last save, and those of earlier saves, which are stored.
/// They have not seen the names between two saves, such as one that was undone, or the provisional
/// name of a new component. But an undo may still write such a name into paths, and there it has to
/// go on meaning the same object.
class KIVPrdFormerNames final : public KIVIPrdFormerNames {
  KIV_CLASS(KIVPrdFormerNames)

 public:
  KIVUnicodeString Spell(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                         const KIVUnicodeString& former, bool isNew) override {
    const auto present = m_present.find(object);
    if (present != m_present.end() && WithoutNumber(present->second) == name) {
      return present->second;
    }
    const Holder left = Noted(former);
    const bool formerIsSaved = !left.object || left.isSaved;
    // It has had the name before, or takes the place of one that is gone.
    for (const auto& [number, had] : HoldersOf(name)) {
      if (had.isPresent || (had.object && had.object == object)) return Spelled(name, number);
    }
    for (std::size_t number = 1;; ++number) {
      const KIVUnicodeString spelled = Spelled(name, number);
      const Holder had = Noted(spelled);
      // No undo gives another object its name back and leaves a new one there.
      if (had.object && (had.isSaved || (object && !isNew))) continue;
      const KIVUnicodeString found = Follow(spelled);
      if (found == former && formerIsSaved) return spelled;  // it had the name before that save
      if (WithoutNumber(found) == name) return found;
    }
  }

  void Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
            const KIVUnicodeString& now, std::uint64_t step) override {
    const KIVDocument* const document = PrdDocumentOf(KIVISpecObject_var(this));
    if (!document) return;
    // A program that keeps its assembly open for weeks saves it and empties the undo now and then.
    const bool isFirstSinceSave =
        KIVSessionState<NamesToStore>().references.insert(GetImpl()).second;
    if (isFirstSinceSave) ForgetWithoutUndo();

    const auto [present, isFirst] = m_present.try_emplace(object, before);
    if (isFirst) TakeStoredNames(object, before);
    Holder& left = HolderOf(present->second);  // nobody when the object is new
    if (left.object != object && !before.IsEmpty()) {
      // A copy that is not saved yet has taken over stored names.
      left = {.object = object, .isSaved = m_isKnown || document->IsSaved() || !Stored().empty()};
    }
    if (left.object == object) {
      left.isPresent = false;
      if (left.step == step && !left.isSaved) left = {};  // nobody has seen this name
    }
    present->second = now;
    Holder& holder = HolderOf(now);
    if (holder.object != object) {
      // Former names of a removed object lead on to its successor by this one.
      holder = {.object = object, .step = step, .isSaved = holder.isPresent};
    }
    holder.isPresent = true;
  }

  Holder GiveBack(const KIVBaseUnknown_var& object, const KIVUnicodeString& spelled) override {
    Holder& holder = HolderOf(spelled);
    if (holder.isPresent || !holder.object || holder.object == object) return {};
    KIVSessionState<NamesToStore>().references.insert(GetImpl());
    m_present[object] = spelled;
    return std::exchange(holder, {.object = object, .isSaved = true, .isPresent = true});
  }

  void TakeAgain(const Holder& other, const KIVUnicodeString& spelled) override {
    if (!m_present.contains(other.object)) return;  // forgotten since
    KIVSessionState<NamesToStore>().references.insert(GetImpl());
    HolderOf(spelled) = other;
  }

  KIVUnicodeString Follow(const KIVUnicodeString& spelled) override {
    KIVUnicodeString present = spelled;
    // An undo can have given the stored name back to another object.
    const Holder noted = Noted(spelled);
    if (!noted.object || !noted.isSaved) {
      const auto former = Stored().find(spelled);
      if (former != Stored().end()) present = former->second;
    }
    KIVBaseUnknown_var object;
    // An object may have been cut and pasted, and the pasted one renamed again.
    for (std::size_t hops = 0; hops < m_present.size(); ++hops) {
      const Holder had = Noted(present);
      if (!had.object || had.object == object) break;
      // An undo can have written a name that no file has seen. Another object that has it is
      // written with a number.
      if (!had.isSaved && !IsUsedFrom(present)) break;
      object = had.object;
      present = m_present.at(object);
      if (!object->IsNull()) break;
    }
    return present;
  }

  std::vector<KIVUnicodeString> ListFormer() override {
    std::vector<KIVUnicodeString> names;
    for (const auto& [former, saved] : Stored()) names.push_back(former);
    for (auto& [name, holders] : m_holders) {
      // What is written with a number keeps it as long as the file tells who had the name before.
      bool isNumbered = false;
      for (auto each = holders.rbegin(); each != holders.rend(); ++each) {
        auto& [number, had] = *each;
        had.isSaved |= isNumbered;
        isNumbered |= had.isPresent;
        if (had.object && !had.isPresent && had.isSaved) names.push_back(Spelled(name, number));
      }
    }
    return names;
  }

  KIVUnicodeString Describe() override {
    Renames renames;
    for (const KIVUnicodeString& former : ListFormer()) renames[former] = Follow(former);
    return TextOf(renames);
  }

  void Store() override {
    const KIVUnicodeString text = Describe();
    const KIVISpecAttrAccess_var product(this);
    if (text != product->GetString(kPrdKeys.ASMPRODUCT_Renames)) {
      const KIVSpecUnrecordedScope forGood;  // a save inside a command is not undone
      (void)product->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
    }
    for (const auto& [object, present] : m_present) HolderOf(present).isSaved = true;
    ForgetWithoutUndo();
  }

  void SetKnown() override { m_isKnown = true; }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) {
      KIVSessionState<NamesToStore>().references.erase(GetImpl());
      Forget();
    }
    return KIVIPrdFormerNames::ChangeComponentState(from, to, context);
  }

 private:
  using Keys = std::unordered_map<KIVUnicodeString, KIVUnicodeString>;

  /// Those that had the same name, by their numbers. A damaged file can have high numbers alone.
  using Holders = std::map<std::size_t, Holder>;

  const Holders& HoldersOf(const KIVUnicodeString& name) const {
    static const Holders none;
    const auto known = m_holders.find(name);
    return known == m_holders.end() ? none : known->second;
  }

  /// Who is written so. It has no object when nobody is noted.
  Holder Noted(const KIVUnicodeString& spelled) const {
    const NumberedName read = Read(spelled);
    const Holders& holders = HoldersOf(read.name);
    const auto holder = holders.find(read.holder);
    return holder == holders.end() ? Holder() : holder->second;
  }

  /// Whether an object is written so today, or with a higher number.
  bool IsUsedFrom(const KIVUnicodeString& spelled) const {
    const NumberedName read = Read(spelled);
    const Holders& holders = HoldersOf(read.name);
    return std::any_of(holders.lower_bound(read.holder), holders.end(),
                       [](const auto& each) { return each.second.isPresent; });
  }

  Holder& HolderOf(const KIVUnicodeString& spelled) {
    const NumberedName read = Read(spelled);
    return m_holders[read.name][read.holder];
  }

  /// Notes that paths have written the object by these names, too. The next save stores what they
  /// lead to, and an undo after it can give that name to another object.
  void TakeStoredNames(const KIVBaseUnknown_var& object, const KIVUnicodeString& present) {
    if (Stored().empty()) return;
    const auto [first, last] = m_storedFor.equal_range(present);
    for (auto former = first; former != last; ++former) {
      Holder& holder = HolderOf(former->second);
      if (!holder.object) holder = {.object = object, .isSaved = true};
    }
  }

  void Forget() {
    m_holders.clear();
    m_present.clear();
  }

  /// Once all names are saved, only an undo can need what is noted here.
  void ForgetWithoutUndo() {
    const auto* const store = KIVFeatureStore::Of(PrdDocumentOf(KIVISpecObject_var(this)));
    if (store && !store->HasHistory()) Forget();
  }

  const Keys& Stored() {
    const std::uint64_t changes = KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_Renames);
    if (std::exchange(m_changesRead, changes) == changes) return m_stored;
    m_stored.clear();
    m_storedFor.clear();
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
      const KIVUnicodeString saved = take();
      m_stored[former] = saved;
      m_storedFor.emplace(saved, former);
    }
    return m_stored;
  }

  std::unordered_map<KIVUnicodeString, Holders> m_holders;  ///< All that had a name.
  /// How paths write each of them today.
  std::unordered_map<KIVBaseUnknown_var, KIVUnicodeString> m_present;
  Keys m_stored;  ///< Names from earlier saves, and how paths wrote these objects at the last save.
  std::unordered_multimap<KIVUnicodeString, KIVUnicodeString> m_storedFor;  ///< The other way.
  std::uint64_t m_changesRead = ~std::uint64_t();
  bool m_isKnown = false;
};

KIV_DEFINE_CLASS(KIVPrdFormerNames, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdFormerNames, KIVPrdFormerNames)

namespace {

/// What has the name in the reference today.
KIVBaseUnknown_var HolderOf(const KIVIProduct_var& reference, const KIVUnicodeString& key) {
  const KIVUnicodeString name = NameIn(key);
  if (name == key) return PrdHolderOf(PrdNameServerOf(reference), name);
  return PrdFindPublication(reference, name);
}

bool Has(const KIVIProduct_var& reference, const KIVUnicodeString& key) {
  return HolderOf(reference, key) != nullptr;
}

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
    if (m_place) {
      const auto [name, holder] = Read(m_place->Follow(spelled));
      spelled = Spelled(name, holder);  // without the zeros of PastPlace
    }
    return m_reference ? m_reference->Follow(spelled) : spelled;
  }

  KIVUnicodeString Find(const KIVUnicodeString& spelled) const {
    return WithoutNumber(Follow(spelled));
  }

  KIVUnicodeString Spell(const KIVUnicodeString& name) const {
    const KIVUnicodeString inReference =
        m_reference ? m_reference->Spell(HolderOf(KIVIProduct_var(m_reference), name), name)
                    : Spelled(name, 1);
    return PastPlace(inReference);
  }

  std::vector<KIVUnicodeString> ListFormer() const {
    std::vector<KIVUnicodeString> names;
    if (m_place) names = m_place->ListFormer();
    if (!m_reference) return names;
    for (const KIVUnicodeString& former : m_reference->ListFormer()) {
      names.push_back(PastPlace(former));
    }
    return names;
  }

 private:
  /// How paths through the place write what those from the reference write so. The place may have
  /// another use for that spelling. It has none for one with a zero, "Bolt.1␟01".
  KIVUnicodeString PastPlace(const KIVUnicodeString& inReference) const {
    if (!m_place) return inReference;
    const auto [name, holder] = Read(inReference);
    KIVUnicodeString spelled = Spelled(name, holder);
    const KIVUnicodeString wanted = m_reference ? m_reference->Follow(spelled) : spelled;
    for (std::string number = std::to_string(holder); Follow(spelled) != wanted;) {
      number.insert(number.begin(), '0');
      spelled = name + KIVUnicodeString({&kNumberSign, 1}) + number.c_str();
    }
    return spelled;
  }

  /// Set when the product has replaced another component: the renames that PrdKeepNamesAtPlace has
  /// stored there.
  KIVIPrdFormerNames_var m_place;
  KIVIPrdFormerNames_var m_reference;
};

/// One component replaces another. Answers which names in paths below `from` have to be replaced by
/// which names below `to`. A renamed object is searched by its present name, then by its former
/// ones, and each time the present names below `to` count before the former ones. `isVersion`: `to`
/// is another version of the same product.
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
  for (auto& entry : spellings) {
    const auto& name = entry.first;
    auto& all = entry.second;
    KIVUnicodeString found;
    const auto lookForFormer = [&](const KIVUnicodeString& wanted) {
      const KIVUnicodeString first = Spelled(wanted, 1);
      if (found.IsEmpty() && Has(to, present.Find(first))) found = first;
    };
    const auto look = [&](const KIVUnicodeString& wanted) {
      if (found.IsEmpty() && Has(to, wanted)) found = present.Spell(wanted);
    };
    const auto forEachFormer = [&](const auto& search) {
      for (const KIVUnicodeString& spelled : all) {
        const KIVUnicodeString before = WithoutNumber(spelled);
        if (!Has(left, before)) search(before);
      }
    };
    look(name);
    lookForFormer(name);
    forEachFormer(look);
    forEachFormer(lookForFormer);
    if (found.IsEmpty()) found = present.Spell(name);  // an object of this name may be added later
    all.insert(former.Spell(name));
    for (const KIVUnicodeString& spelled : all) {
      if (present.Follow(spelled) != present.Follow(found)) renames[spelled] = found;
    }
  }
  return renames;
}

/// Undo record of a rename. The document can be saved before the undo, which then gives the object
/// another name than the file tells.
class NameGivenAgain final : public KIVSpecModification {
 public:
  NameGivenAgain(const KIVIPrdFormerNames_var& names, const KIVBaseUnknown* object,
                 const KIVUnicodeString& before, const KIVUnicodeString& now)
      : m_names(names), m_object(object), m_before(before), m_now(now) {}

  void mRedo(int, KIVSetSpec&) override { m_names->Note(m_object, m_before, m_now, m_step); }
  void mRefuse(KIVSetSpec&) override { m_names->Note(m_object, m_now, m_before, m_step); }

 private:
  const KIVIPrdFormerNames_var m_names;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_before, m_now;
  const std::uint64_t m_step = KIVSpecCountSteps();
};

/// Undo record of a removal.
class NameOfRemoved final : public KIVSpecModification {
 public:
  NameOfRemoved(const KIVIProduct_var& reference, const KIVBaseUnknown* object,
                const KIVUnicodeString& spelled)
      : m_reference(reference), m_object(object), m_spelled(spelled) {}

  void mRedo(int, KIVSetSpec&) override {
    const auto names = KIVIPrdFormerNames_var::Existing(m_reference);
    if (names && m_other.object) names->TakeAgain(m_other, m_spelled);
  }
  void mRefuse(KIVSetSpec&) override {
    const auto names = KIVIPrdFormerNames_var::Existing(m_reference);
    if (names) m_other = names->GiveBack(m_object, m_spelled);
  }

 private:
  const KIVIProduct_var m_reference;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_spelled;
  Holder m_other;  ///< Who had the name until the latest undo.
};

}  // namespace

void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name) {
  if (!before.IsEmpty()) KIVSessionState<LatestRename>() = {object, before};
  const KIVDocument* const document = PrdDocumentOf(reference);
  const bool isNew = KIVSpecIsNewInStep(object);
  // As long as the document has no file, a new object matters only when it can get a name that
  // another one has had: an undo after the first save gives that back.
  const bool matters = document && (document->IsSaved() || (!before.IsEmpty() && !isNew) ||
                                    KIVIPrdFormerNames_var::Existing(reference));
  const KIVIPrdFormerNames_var names = matters ? reference : nullptr;
  if (!names) return;
  const KIVUnicodeString former = before.IsEmpty() ? "" : names->Spell(object, KeyOf(kind, before)),
                         now = names->Spell(object, KeyOf(kind, name), former, isNew);
  if (!before.IsEmpty()) KIVSessionState<LatestRename>().before = NameIn(former);
  names->Note(object, former, now, KIVSpecCountSteps());
  // An undo removes an object that was made in this transaction, and a redo only knows its last
  // name.
  if (!before.IsEmpty() && !isNew) {
    PrdRecordForUndo<NameGivenAgain>(reference, names, object, former, now);
  }
}

void PrdNoteRemoval(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& name) {
  PrdRecordForUndo<NameOfRemoved>(reference, reference, object,
                                  NamesBelow(reference).Spell(KeyOf(kind, name)));
}

KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component) {
  const auto& [object, before] = KIVSessionState<LatestRename>();
  return object == component ? before : "";
}

void PrdStoreFormerNames(const KIVDocument* document) {
  std::erase_if(KIVSessionState<NamesToStore>().references,
                [&](const KIVBaseUnknown_var& reference) {
                  // An undo may bring back a removed reference, and the next save stores its names.
                  if (reference->IsNull() || PrdDocumentOf(reference) != document) return false;
                  KIVIPrdFormerNames_var(reference)->Store();
                  return true;
                });
}

void PrdCopyFormerNames(const KIVBaseUnknown_var& reference, const KIVBaseUnknown_var& copy) {
  const KIVIPrdFormerNames_var names = KIVIPrdFormerNames_var::Existing(reference);
  if (!names || !KIVSessionState<NamesToStore>().references.contains(names->GetImpl())) return;
  (void)KIVISpecAttrAccess_var(copy)->SetString(kPrdKeys.ASMPRODUCT_Renames, names->Describe());
}

void PrdKeepNamesOfMoved(const KIVIProduct_var& reference) {
  KIVIPrdFormerNames_var(reference)->SetKnown();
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
