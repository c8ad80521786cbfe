#include <set>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/naming/KIVIPrdFormerNames.h"
#include "product/naming/PrdFormerNames.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdSpelledNames.h"

namespace {

/// What has the name in the reference today.
KIVBaseUnknown_var HolderOf(const KIVIProduct_var& reference, const KIVUnicodeString& key) {
  const KIVUnicodeString name = PrdNameOfKey(key);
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
    if (!product || (!hasStored && KIVSessionState<PrdNamesToStore>().references.empty())) return;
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
      const auto [name, holder] = PrdReadName(m_place->Follow(spelled));
      spelled = PrdSpellName(name, holder);  // without the zeros of PastPlace
    }
    return m_reference ? m_reference->Follow(spelled) : spelled;
  }

  KIVUnicodeString Find(const KIVUnicodeString& spelled) const {
    return PrdWithoutNumber(Follow(spelled));
  }

  KIVUnicodeString Spell(const KIVUnicodeString& name) const {
    const KIVUnicodeString inReference =
        m_reference ? m_reference->Spell(HolderOf(KIVIProduct_var(m_reference), name), name)
                    : PrdSpellName(name, 1);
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
    const auto [name, holder] = PrdReadName(inReference);
    KIVUnicodeString spelled = PrdSpellName(name, holder);
    const KIVUnicodeString wanted = m_reference ? m_reference->Follow(spelled) : spelled;
    for (std::string number = std::to_string(holder); Follow(spelled) != wanted;) {
      number.insert(number.begin(), '0');
      spelled = name + KIVUnicodeString({&kPrdNumberSign, 1}) + number.c_str();
    }
    return spelled;
  }

  /// Set when the product has replaced another component: the renames that PrdKeepNamesAtPlace has
  /// stored there.
  KIVIPrdFormerNames_var m_place;
  KIVIPrdFormerNames_var m_reference;
};

/// How paths below the reference write what has one of the names, or else what had one. Empty when
/// nothing has or had.
KIVUnicodeString SpellAnyOf(const std::vector<KIVUnicodeString>& names,
                            const KIVIProduct_var& reference, const NamesBelow& below) {
  for (const KIVUnicodeString& name : names) {
    if (Has(reference, name)) return below.Spell(name);
  }
  for (const KIVUnicodeString& name : names) {
    const KIVUnicodeString first = PrdSpellName(name, 1);
    if (Has(reference, below.Find(first))) return first;
  }
  return "";
}

/// One component replaces another. Answers which names in paths below `from` have to be replaced by
/// which names below `to`. A renamed object is searched by its present name, then by its former
/// ones, and each time the present names below `to` count before the former ones. `isVersion`: `to`
/// is another version of the same product.
PrdRenames RenamesBetween(const KIVIProduct_var& from, const KIVIProduct_var& to, bool isVersion) {
  const NamesBelow former(from), present(to);
  const KIVIProduct_var left = from->GetReferenceProduct();
  std::map<KIVUnicodeString, std::set<KIVUnicodeString>> spellings;
  for (const KIVUnicodeString& spelled : former.ListFormer()) {
    spellings[former.Find(spelled)].insert(spelled);
    // Another object may have the former name today. Paths write that object with a number, so it
    // is listed too.
    const KIVUnicodeString name = PrdWithoutNumber(spelled);
    if (Has(left, name)) spellings[name];
  }
  // In another product, a path finds the first object that had the name. It means the one that has
  // the name today. In a version of the same product, the first one is what it led to.
  if (!isVersion) {
    for (const KIVUnicodeString& spelled : present.ListFormer()) {
      const KIVUnicodeString name = PrdWithoutNumber(spelled);
      if (Has(to, name)) spellings[name];
    }
  }

  PrdRenames renames;
  for (auto& [name, all] : spellings) {
    KIVUnicodeString found = SpellAnyOf({name}, to, present);
    if (found.IsEmpty()) {
      std::vector<KIVUnicodeString> formerNames;
      for (const KIVUnicodeString& spelled : all) {
        const KIVUnicodeString before = PrdWithoutNumber(spelled);
        if (!Has(left, before)) formerNames.push_back(before);
      }
      found = SpellAnyOf(formerNames, to, present);
    }
    if (found.IsEmpty()) found = present.Spell(name);  // an object of this name may be added later
    all.insert(former.Spell(name));
    for (const KIVUnicodeString& spelled : all) {
      if (present.Follow(spelled) != present.Follow(found)) renames[spelled] = found;
    }
  }
  return renames;
}

}  // namespace

void PrdKeepNamesAtPlace(const KIVIProduct_var& component, const KIVIProduct_var& reference,
                         const KIVISpecObject_var& successor) {
  if (component->GetReferenceProduct() == reference) return;
  const bool isVersion = successor == component;
  if (!NamesBelow(component) && (isVersion || !NamesBelow(reference))) return;
  const KIVUnicodeString text = PrdTextOfRenames(RenamesBetween(component, reference, isVersion));
  if (!text.IsEmpty()) {
    (void)KIVISpecAttrAccess_var(successor)->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
  } else if (KIVSpecIsLocalValue(successor, kPrdKeys.ASMPRODUCT_Renames) == S_OK) {
    (void)KIVSpecReset(successor, kPrdKeys.ASMPRODUCT_Renames);
  }
}

KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const NamesBelow names(product);
  return names ? PrdNameOfKey(names.Find(PrdKeyOfName(kind, name))) : PrdWithoutNumber(name);
}

KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const NamesBelow names(product);
  return names ? PrdNameOfKey(names.Spell(PrdKeyOfName(kind, name))) : PrdSpellName(name, 1);
}

KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& component) {
  const KIVUnicodeString name = PrdInstanceNameOf(component);
  return PrdNameInPaths(component ? component->GetFatherProduct() : nullptr, PrdNamed::Component,
                        name);
}

KIVUnicodeString PrdNameMeantToday(const KIVIProduct_var& product, PrdNamed kind,
                                   const KIVUnicodeString& name) {
  const KIVUnicodeString spelled = PrdNameInPaths(product, kind, name);
  return spelled == name || !Has(product->GetReferenceProduct(), PrdKeyOfName(kind, name))
             ? name
             : spelled;
}
