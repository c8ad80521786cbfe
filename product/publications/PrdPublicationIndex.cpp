// Finds a publication by its name.

#include <unordered_map>

#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/naming/PrdFormerNames.h"
#include "product/publications/PrdPublicationFeature.h"

namespace {

/// Up to this length a list is simply read through.
constexpr int kShortList = 16;

/// How many changes to names and lists of publications the indices have been told of by `Follow`,
/// in all products. After one of these no index reads its whole list again, as it does after
/// others.
struct FollowedChanges {
  std::uint64_t count = 0;
};

/// The number of all other changes to names and lists of publications.
std::uint64_t CountEdits() {
  return KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_PubConnectors) +
         KIVSpecCountChanges(kPrdKeys.PUBLISHING_PubName) -
         KIVSessionState<FollowedChanges>().count;
}

int CountIn(const KIVBaseUnknown* product) {
  return KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_PubConnectors);
}

KIVBaseUnknown* PublicationAt(const KIVBaseUnknown* product, int position) {
  if (position == 0) return nullptr;
  return KIVSpecStructure::ElementAt(product, kPrdKeys.ASMPRODUCT_PubConnectors, position);
}

KIVUnicodeString NameAt(const KIVBaseUnknown* product, int position) {
  return PrdPublicNameOf(PublicationAt(product, position));
}

int Scan(const KIVBaseUnknown* product, int count, const KIVUnicodeString& name) {
  for (int i = 1; i <= count; ++i) {
    if (NameAt(product, i) == name) return i;
  }
  return 0;
}

}  // namespace

KIV_INTERFACE(KIVIPrdPublicationIndex, "")
class KIVIPrdPublicationIndex : public virtual KIVBaseUnknown {
 public:
  virtual int Locate(const KIVUnicodeString& name) = 0;

  /// Call it when a publication was renamed from `formerName` to `name`, or was removed; `name` is
  /// empty then. False when the index cannot take the change over, and has to read the list again.
  virtual bool Follow(const KIVUnicodeString& formerName, const KIVUnicodeString& name) = 0;
};

/// Finds publications by name in a long list. Undo, loads and other edits do not tell the index
/// about their changes. So each answer is compared with the list. A name that is not in the index
/// is free, as long as Follow is called for each publication that is added, renamed or removed.
class KIVPrdPublicationIndex final : public KIVIPrdPublicationIndex {
  KIV_CLASS(KIVPrdPublicationIndex)

 public:
  int Locate(const KIVUnicodeString& name) override {
    const KIVISpecAttrAccess_var product(this);
    if (const int position = LookUp(product, name)) return position;
    if (m_edits == CountEdits()) return 0;

    Forget();
    return LookUp(product, name);
  }

  bool Follow(const KIVUnicodeString& formerName, const KIVUnicodeString& name) override {
    if (m_hasNamesakes) return false;
    auto entry = m_publications.extract(formerName);
    if (!entry) return !name.IsEmpty();  // the index has not read this publication yet
    if (name.IsEmpty()) {
      --m_entriesRead;
      return true;
    }
    entry.key() = name;
    return m_publications.insert(std::move(entry)).inserted;
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) Forget();
    return KIVIPrdPublicationIndex::ChangeComponentState(from, to, context);
  }

 private:
  void Forget() {
    m_publications.clear();
    m_entriesRead = 0;
    m_hasNamesakes = false;
    m_edits = CountEdits();
  }

  /// The position of the publication `name` in the product's list, or 0. First takes the
  /// publications into the index that were added to the list since the last search.
  int LookUp(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
    KIVISpecAttrKey* const list = kPrdKeys.ASMPRODUCT_PubConnectors;
    const int count = CountIn(this);
    for (int i = m_entriesRead + 1; i <= count; ++i) {
      const KIVBaseUnknown_var publication = product->GetObject(list, i);
      m_hasNamesakes |=
          !m_publications.try_emplace(PrdPublicNameOf(publication), publication).second;
    }
    m_entriesRead = count;
    const auto seen = m_publications.find(name);
    if (seen == m_publications.end() || !seen->second || seen->second->IsNull()) return 0;
    return PrdPublicNameOf(seen->second) == name ? product->GetPosition(list, seen->second) : 0;
  }

  std::unordered_map<KIVUnicodeString, KIVBaseUnknown_var> m_publications;
  int m_entriesRead = 0;
  bool m_hasNamesakes = false;
  std::uint64_t m_edits = CountEdits();
};

KIV_DEFINE_CLASS(KIVPrdPublicationIndex, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdPublicationIndex, KIVPrdPublicationIndex)

void PrdNameNewPublication(const KIVISpecAttrAccess_var& publication,
                           const KIVUnicodeString& name) {
  if (SUCCEEDED(publication->SetString(kPrdKeys.PUBLISHING_PubName, name))) {
    ++KIVSessionState<FollowedChanges>().count;
  }
}

HRESULT PrdAppendPublication(const KIVISpecAttrAccess_var& product, KIVISpecObject* publication) {
  const HRESULT result = product->AppendSpecObject(kPrdKeys.ASMPRODUCT_PubConnectors, publication);
  if (SUCCEEDED(result)) ++KIVSessionState<FollowedChanges>().count;
  return result;
}

void PrdRenameListed(const KIVISpecAttrAccess_var& publication, const KIVUnicodeString& name) {
  const KIVUnicodeString former = PrdPublicNameOf(publication);
  if (FAILED(publication->SetString(kPrdKeys.PUBLISHING_PubName, name))) return;
  const KIVISpecObject_var product = KIVISpecObject_var(publication)->GetFather();
  const auto index = KIVIPrdPublicationIndex_var::Existing(product);
  if (!index || index->Follow(former, name)) ++KIVSessionState<FollowedChanges>().count;
  PrdNoteNewName(product, PrdNamed::Publication, publication, former, name);
}

HRESULT PrdRemoveListed(const KIVISpecAttrAccess_var& product, int position) {
  const KIVUnicodeString former = NameAt(product, position);
  PrdNoteRemoval(product, PrdNamed::Publication, PublicationAt(product, position), former);
  const HRESULT result = product->RemoveElement(kPrdKeys.ASMPRODUCT_PubConnectors, position);
  const auto index = KIVIPrdPublicationIndex_var::Existing(product);
  if (SUCCEEDED(result) && (!index || index->Follow(former, ""))) {
    ++KIVSessionState<FollowedChanges>().count;
  }
  return result;
}

KIVBaseUnknown* PrdLocatePublication(const KIVIProduct_var& product, const KIVUnicodeString& name,
                                     int& position) {
  const KIVIProduct_var stored = product->GetReferenceProduct();
  if (!stored) return nullptr;
  const int count = CountIn(stored);
  position = count <= kShortList ? Scan(stored, count, name)
                                 : KIVIPrdPublicationIndex_var(stored)->Locate(name);

  // An instance shows the list of its reference, except in older data and during a replacement.
  KIVBaseUnknown* const shown = PublicationAt(product, position);
  if (position != 0 ? PrdPublicNameOf(shown) == name : CountIn(product) == count) return shown;
  position = Scan(product, CountIn(product), name);
  return PublicationAt(product, position);
}
