// Finds a publication by its name.

#include <unordered_map>

#include "product/interfaces/KIVIProduct.h"
#include "product/publications/PrdPublicationFeature.h"

namespace {

/// Up to this length a list is simply read through.
constexpr int kShortList = 16;

KIVISpecAttrKey* ListKey() { return PrdKeys().ASMPRODUCT_PubConnectors; }

KIVUnicodeString NameAt(const KIVISpecAttrAccess_var& product, int position) {
  return PrdPublicNameOf(product->GetObject(ListKey(), position));
}

int Scan(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  for (int i = 1, count = product->GetListSize(ListKey()); i <= count; ++i) {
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

/// Where the names of a long list were last seen. Each answer is checked against the list, so no
/// edit, undo or load has to tell the index anything.
class KIVPrdPublicationIndex final : public KIVIPrdPublicationIndex {
  KIV_CLASS(KIVPrdPublicationIndex)

 public:
  int Locate(const KIVUnicodeString& name) override {
    const KIVISpecAttrAccess_var product(this);
    ReadNewEntries(product);
    const auto seen = m_positions.find(name);
    if (seen != m_positions.end() && NameAt(product, seen->second) == name) return seen->second;

    const int position = Scan(product, name);
    if (position != 0) {  // the index is out of date
      m_positions.clear();
      m_entriesRead = 0;
    }
    return position;
  }

 private:
  void ReadNewEntries(const KIVISpecAttrAccess_var& product) {
    const int count = product->GetListSize(ListKey());
    for (int i = m_entriesRead + 1; i <= count; ++i) m_positions.try_emplace(NameAt(product, i), i);
    m_entriesRead = count;
  }

  std::unordered_map<KIVUnicodeString, int> m_positions;
  int m_entriesRead = 0;
};

KIV_DEFINE_CLASS(KIVPrdPublicationIndex, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdPublicationIndex, KIVPrdPublicationIndex)

int PrdLocatePublication(const KIVIProduct_var& product, const KIVUnicodeString& name) {
  const KIVISpecAttrAccess_var shown = product, stored = product->GetReferenceProduct();
  if (!stored) return 0;
  const int count = stored->GetListSize(ListKey());
  const int position =
      count <= kShortList ? Scan(stored, name) : KIVIPrdPublicationIndex_var(stored)->Locate(name);
  if (shown == stored) return position;

  // An instance shows the list of its reference, except in older data and during a replacement.
  const bool agrees =
      position != 0 ? NameAt(shown, position) == name : shown->GetListSize(ListKey()) == count;
  return agrees ? position : Scan(shown, name);
}
