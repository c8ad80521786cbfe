#include <algorithm>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecUnrecordedScope.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVIPrdFormerNames.h"
#include "product/naming/PrdSpelledNames.h"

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
    if (present != m_present.end() && PrdWithoutNumber(present->second) == name) {
      return present->second;
    }
    // It has had the name before, or takes the place of one that is gone.
    for (const auto& [number, had] : HoldersOf(name)) {
      if (had.isPresent || (had.object && had.object == object)) return PrdSpellName(name, number);
    }
    // Else it gets the first number by which no path means another object.
    const PrdNameHolder left = Noted(former);
    const bool formerIsSaved = !left.object || left.isSaved;
    for (std::size_t number = 1;; ++number) {
      const KIVUnicodeString spelled = PrdSpellName(name, number);
      // Closed documents can mean one that has left the name, and an undo can give it back to that
      // one. A new object is gone by then.
      const PrdNameHolder had = Noted(spelled);
      if (had.object && (had.isSaved || (object && !isNew))) continue;
      // Where nobody is noted, the stored names tell whom closed documents mean.
      const KIVUnicodeString found = Follow(spelled);
      if (found == former && formerIsSaved) return spelled;  // it had the name before that save
      if (PrdWithoutNumber(found) == name) return found;
    }
  }

  PrdNameHolder Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
                     const KIVUnicodeString& now, std::uint64_t step) override {
    const KIVDocument* const document = PrdDocumentOf(KIVISpecObject_var(this));
    if (!document) return {};
    // A program that keeps its assembly open for weeks saves it and empties the undo now and then.
    const bool isFirstSinceSave =
        KIVSessionState<PrdNamesToStore>().references.insert(GetImpl()).second;
    if (isFirstSinceSave) ForgetWithoutUndo();

    const auto [present, isFirst] = m_present.try_emplace(object, before);
    if (isFirst) TakeStoredNames(object, before);
    PrdNameHolder& left = HolderOf(present->second);  // nobody when the object is new
    if (left.object != object && !before.IsEmpty()) {
      // A copy that is not saved yet has taken over stored names.
      left = {.object = object, .isSaved = m_known || document->IsSaved() || !Stored().empty()};
    }
    if (left.object == object) {
      left.isPresent = false;
      if (left.step == step && !left.isSaved) left = {};  // nobody has seen this name
    }
    present->second = now;
    PrdNameHolder& holder = HolderOf(now);
    PrdNameHolder other;
    if (holder.object != object) {
      // Former names of a removed object lead on to its successor by this one.
      other = std::exchange(holder, {.object = object, .step = step, .isSaved = holder.isPresent});
    }
    holder.isPresent = true;
    return other;
  }

  PrdNameHolder GiveBack(const KIVBaseUnknown_var& object,
                         const KIVUnicodeString& spelled) override {
    PrdNameHolder& holder = HolderOf(spelled);
    if (holder.isPresent || !holder.object || holder.object == object) return {};
    KIVSessionState<PrdNamesToStore>().references.insert(GetImpl());
    m_present[object] = spelled;
    return std::exchange(holder, {.object = object, .isSaved = true, .isPresent = true});
  }

  void TakeAgain(const PrdNameHolder& other, const KIVUnicodeString& spelled) override {
    if (!m_present.contains(other.object)) return;  // forgotten since
    KIVSessionState<PrdNamesToStore>().references.insert(GetImpl());
    HolderOf(spelled) = other;
  }

  KIVUnicodeString Follow(const KIVUnicodeString& spelled) override {
    KIVUnicodeString present = spelled;
    // An undo can have given the stored name back to another object.
    const PrdNameHolder noted = Noted(spelled);
    if (!noted.object || !noted.isSaved) {
      const auto former = Stored().find(spelled);
      if (former != Stored().end()) present = former->second;
    }
    KIVBaseUnknown_var object;
    // An object may have been cut and pasted, and the pasted one renamed again.
    for (std::size_t hops = 0; hops < m_present.size(); ++hops) {
      const PrdNameHolder had = Noted(present);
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
        const bool hasLeft = had.object && !had.isPresent;
        if (hasLeft && had.isSaved) names.push_back(PrdSpellName(name, number));
      }
    }
    return names;
  }

  KIVUnicodeString Describe() override {
    PrdRenames renames;
    for (const KIVUnicodeString& former : ListFormer()) renames[former] = Follow(former);
    return PrdTextOfRenames(renames);
  }

  void Store() override {
    const KIVUnicodeString text = Describe();
    const KIVISpecAttrAccess_var product(this);
    if (text != product->GetString(kPrdKeys.ASMPRODUCT_Renames)) {
      const KIVSpecUnrecordedScope forGood;  // a save inside a command is not undone
      (void)product->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
    }
    SetKnown();
    ForgetWithoutUndo();
  }

  void SetKnown() override {
    for (const auto& [object, present] : m_present) HolderOf(present).isSaved = true;
    ++m_known;
  }

  std::size_t CountKnown() override { return m_known; }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) {
      KIVSessionState<PrdNamesToStore>().references.erase(GetImpl());
      Forget();
    }
    return KIVIPrdFormerNames::ChangeComponentState(from, to, context);
  }

 private:
  using Keys = std::unordered_map<KIVUnicodeString, KIVUnicodeString>;

  /// Those that had the same name, by their numbers. A damaged file can have high numbers alone.
  using Holders = std::map<std::size_t, PrdNameHolder>;

  const Holders& HoldersOf(const KIVUnicodeString& name) const {
    static const Holders none;
    const auto known = m_holders.find(name);
    return known == m_holders.end() ? none : known->second;
  }

  /// Who is written so. It has no object when nobody is noted.
  PrdNameHolder Noted(const KIVUnicodeString& spelled) const {
    const PrdNumberedName read = PrdReadName(spelled);
    const Holders& holders = HoldersOf(read.name);
    const auto holder = holders.find(read.holder);
    return holder == holders.end() ? PrdNameHolder() : holder->second;
  }

  /// Whether an object is written so today, or with a higher number.
  bool IsUsedFrom(const KIVUnicodeString& spelled) const {
    const PrdNumberedName read = PrdReadName(spelled);
    const Holders& holders = HoldersOf(read.name);
    return std::any_of(holders.lower_bound(read.holder), holders.end(),
                       [](const auto& each) { return each.second.isPresent; });
  }

  PrdNameHolder& HolderOf(const KIVUnicodeString& spelled) {
    const PrdNumberedName read = PrdReadName(spelled);
    return m_holders[read.name][read.holder];
  }

  /// Notes that paths have written the object by these names, too. The next save stores what they
  /// lead to, and an undo after it can give that name to another object.
  void TakeStoredNames(const KIVBaseUnknown_var& object, const KIVUnicodeString& present) {
    if (Stored().empty()) return;
    const auto [first, last] = m_storedFor.equal_range(present);
    for (auto former = first; former != last; ++former) {
      PrdNameHolder& holder = HolderOf(former->second);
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
    for (const auto& [former, saved] : PrdReadRenames(text)) {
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
  std::size_t m_known = 0;
};

KIV_DEFINE_CLASS(KIVPrdFormerNames, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdFormerNames, KIVPrdFormerNames)
