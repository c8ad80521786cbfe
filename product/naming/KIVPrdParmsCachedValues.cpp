/*
 * Keeps named values, each with an integer flag, in a list in the order of adding, and ties one
 * such list to each product. Calls by name first turn the name into a position from 1, with 0 for
 * not found, and then work on the list. The product's extension passes its calls on to the list it
 * holds, and empties it when the product goes. S_FALSE reports a name or position that is not
 * there, or a name already taken; it passes SUCCEEDED, so callers must test for it.
 */
#include "product/naming/KIVPrdParmsCachedValues.h"

#include "platform/knowledge/KIVIValue.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "product/interfaces/KIVIPrdCachedValues.h"

KIV_DEFINE_CLASS(KIVPrdParmsCachedValues, KIVCkeBasicAdapter, KIVImplementation)
KIV_TIE(KIVIParmPublisher, KIVPrdParmsCachedValues)

HRESULT KIVPrdParmsCachedValues::Add(const KIVUnicodeString& name, KIVIValue* value, int flag) {
  if (!value) return E_INVALIDARG;
  // A name that is already present keeps its first value and flag. To replace them, Remove the
  // name first.
  if (IndexOf(name)) return S_FALSE;
  m_items.push_back({name, value, flag});
  return S_OK;
}

HRESULT KIVPrdParmsCachedValues::GetCount(int& count) {
  count = int(m_items.size());
  return S_OK;
}

HRESULT KIVPrdParmsCachedValues::GetItem(const KIVUnicodeString& name, KIVIValue_var& value,
                                         int* flag) {
  const long index = IndexOf(name);
  KIVUnicodeString sameName;
  return index ? GetItemByIndex(index, sameName, value, flag) : S_FALSE;
}

HRESULT KIVPrdParmsCachedValues::GetItemByIndex(long index, KIVUnicodeString& name,
                                                KIVIValue_var& value, int* flag) {
  // Cleared before the range check, so a position out of range leaves null here, with name and
  // flag untouched.
  value = nullptr;
  if (index < 1 || index > long(m_items.size())) return S_FALSE;
  const Item& item = m_items[index - 1];
  name = item.name;
  value = item.value;
  if (flag) *flag = item.flag;
  return S_OK;
}

HRESULT KIVPrdParmsCachedValues::Remove(const KIVUnicodeString& name) {
  const long index = IndexOf(name);
  if (!index) return S_FALSE;
  // Later items move down by one: after removing item 2 of 3, the former item 3 answers to index
  // 2.
  m_items.erase(m_items.begin() + (index - 1));
  return S_OK;
}

HRESULT KIVPrdParmsCachedValues::RemoveAll(long flag) {
  // Zero matches every item, so items that were added with flag 0 cannot be removed on their own.
  std::erase_if(m_items, [flag](const Item& item) { return flag == 0 || item.flag == flag; });
  return S_OK;
}

void KIVPrdParmsCachedValues::VisitChildren(KIVIVisitor* visitor, int) {
  if (!visitor) return;
  for (const Item& item : std::vector(m_items)) {  // a copy: the visitor may change them
    (void)visitor->Visit(item.value);
  }
}

long KIVPrdParmsCachedValues::IndexOf(const KIVUnicodeString& name) const {
  for (std::size_t i = 0; i < m_items.size(); ++i) {
    if (m_items[i].name == name) return long(i) + 1;
  }
  return 0;
}

/// The cache of one product.
class KIVBEPrdCAVs final : public KIVIPrdCachedValues {
  KIV_CLASS(KIVBEPrdCAVs)

 public:
  HRESULT Add(const KIVUnicodeString& name, KIVIValue* value, int flag) override {
    return m_cache->Add(name, value, flag);
  }
  HRESULT GetCount(int& count) override { return m_cache->GetCount(count); }
  HRESULT GetItem(const KIVUnicodeString& name, KIVIValue_var& value, int* flag) override {
    return m_cache->GetItem(name, value, flag);
  }
  HRESULT GetItemByIndex(long index, KIVUnicodeString& name, KIVIValue_var& value,
                         int* flag) override {
    return m_cache->GetItemByIndex(index, name, value, flag);
  }
  HRESULT Remove(const KIVUnicodeString& name) override { return m_cache->Remove(name); }
  HRESULT RemoveAll(long flag) override { return m_cache->RemoveAll(flag); }

  HRESULT GetCachedValues(KIVPrdParmsCachedValues*& cache) override {
    // The caller gets the live list, not a copy, with a reference that it must release.
    cache = KIVPrdParmsCachedValues_var(m_cache).Detach();
    return S_OK;
  }

  // The values may keep references on the product, so they are released when the product goes.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    // Emptied explicitly, because a caller of GetCachedValues may still hold the list after the
    // product has gone.
    if (to == KIVComponentGone) (void)RemoveAll(0);
    return KIVIPrdCachedValues::ChangeComponentState(from, to, context);
  }

 private:
  const KIVPrdParmsCachedValues_var m_cache = KIVNew<KIVPrdParmsCachedValues>();
};

KIV_DEFINE_CLASS(KIVBEPrdCAVs, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdCachedValues, KIVBEPrdCAVs)
