// Finds a publication by its name.

#include <unordered_map>

#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/publications/PrdPublicationFeature.h"

namespace {

/// Up to this length a list is simply read through.
constexpr int kShortList = 16;

/// The changes of names and lists that only made a new last entry.
struct Additions {
  std::uint64_t changes = 0;
};

/// All their other changes, in any product.
std::uint64_t CountEdits() {
  return KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_PubConnectors) +
         KIVSpecCountChanges(kPrdKeys.PUBLISHING_PubName) - KIVSessionState<Additions>().changes;
}

KIVUnicodeString NameAt(const KIVISpecAttrAccess_var& product, int position) {
  return PrdPublicNameOf(product->GetObject(kPrdKeys.ASMPRODUCT_PubConnectors, position));
}

int Scan(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  for (int i = 1, count = product->GetListSize(kPrdKeys.ASMPRODUCT_PubConnectors); i <= count;
       ++i) {
    if (NameAt(product, i) == name) return i;
  }
  return 0;
}

}  // namespace

KIV_INTERFACE(KIVIPrdPublicationIndex, "")
class KIVIPrdPublicationIndex : public virtual KIVBaseUnknown {
 public:
  virtual int Locate(const KIVUnicodeString& name) = 0;
};

/// Where the names of a long list were last seen. No edit, undo or load has to tell the index
/// anything: a position is checked against the list, and that a name is missing holds as long as
/// publications have only been added.
class KIVPrdPublicationIndex final : public KIVIPrdPublicationIndex {
  KIV_CLASS(KIVPrdPublicationIndex)

 public:
  int Locate(const KIVUnicodeString& name) override {
    const KIVISpecAttrAccess_var product(this);
    const int seen = LookUp(product, name);
    if (seen != 0 ? NameAt(product, seen) == name : m_edits == CountEdits()) return seen;

    m_positions.clear();
    m_entriesRead = 0;
    m_edits = CountEdits();
    return LookUp(product, name);
  }

 private:
  /// First reads the entries that are new.
  int LookUp(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
    const int count = product->GetListSize(kPrdKeys.ASMPRODUCT_PubConnectors);
    for (int i = m_entriesRead + 1; i <= count; ++i) m_positions.try_emplace(NameAt(product, i), i);
    m_entriesRead = count;
    const auto seen = m_positions.find(name);
    return seen != m_positions.end() ? seen->second : 0;
  }

  std::unordered_map<KIVUnicodeString, int> m_positions;
  int m_entriesRead = 0;
  std::uint64_t m_edits = CountEdits();
};

KIV_DEFINE_CLASS(KIVPrdPublicationIndex, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdPublicationIndex, KIVPrdPublicationIndex)

void PrdNameNewPublication(const KIVISpecAttrAccess_var& publication,
                           const KIVUnicodeString& name) {
  if (SUCCEEDED(publication->SetString(kPrdKeys.PUBLISHING_PubName, name))) {
    ++KIVSessionState<Additions>().changes;
  }
}

HRESULT PrdAppendPublication(const KIVISpecAttrAccess_var& product, KIVISpecObject* publication) {
  const HRESULT result = product->AppendSpecObject(kPrdKeys.ASMPRODUCT_PubConnectors, publication);
  if (SUCCEEDED(result)) ++KIVSessionState<Additions>().changes;
  return result;
}

int PrdLocatePublication(const KIVIProduct_var& product, const KIVUnicodeString& name) {
  const KIVISpecAttrAccess_var shown = product, stored = product->GetReferenceProduct();
  if (!stored) return 0;
  const int count = stored->GetListSize(kPrdKeys.ASMPRODUCT_PubConnectors);
  const int position =
      count <= kShortList ? Scan(stored, name) : KIVIPrdPublicationIndex_var(stored)->Locate(name);
  if (shown == stored) return position;

  // An instance shows the list of its reference, except in older data and during a replacement.
  const bool agrees = position != 0
                          ? NameAt(shown, position) == name
                          : shown->GetListSize(kPrdKeys.ASMPRODUCT_PubConnectors) == count;
  return agrees ? position : Scan(shown, name);
}
