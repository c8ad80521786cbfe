/*
 * Keeps one list of objects with a stamp for each, and reaches an entry either by position or by
 * object. The methods that take an object look up its position with Find and pass it on to the
 * methods that take an index. Positions run from 1 to GetInverseLinkCount, and Has rejects the
 * others, including the 0 that Find answers for an unknown object.
 */
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/model/PrdLists.h"
#include "product/pointing/PrdPointingList.h"

/// The objects that point at a virtual connector, each with the time stamp of the target that it
/// has seen last.
class KIVPrdInverseManager final : public KIVIDatedInverseLinks {
  KIV_CLASS(KIVPrdInverseManager)

 public:
  unsigned char HasInverseLink(const KIVBaseUnknown_var& object) override {
    return m_pointing.Find(object) != 0;
  }

  HRESULT AddInverseLink(const KIVBaseUnknown_var& object, int stamp) override {
    if (!object) return E_FAIL;
    // An object is listed once, and adding it again keeps its old stamp. After adding it with 3
    // and then with 5, GetStamp still answers 3; SetStamp is needed to change it.
    if (HasInverseLink(object)) return S_FALSE;
    m_pointing.Append(object, stamp);
    return S_OK;
  }

  HRESULT RemoveInverseLink(const KIVBaseUnknown_var& object) override {
    return m_pointing.Remove(object) ? S_OK : E_FAIL;
  }

  HRESULT GetInverseLink(int index, KIVBaseUnknown_var& object) override {
    if (!Has(index)) return E_FAIL;
    object = m_pointing.ObjectAt(index);
    return S_OK;
  }

  HRESULT ListInverseLinks(KIVListValKIVBaseUnknown_var*& list) override {
    if (!list) return E_FAIL;
    list->Append(TakeList(m_pointing.NewListOfObjects()));
    // Judges the caller's whole list, not just the appended part: S_FALSE means that it is empty
    // even now.
    return list->IsEmpty() ? S_FALSE : S_OK;
  }

  HRESULT RemoveAllInverseLinks() override {
    m_pointing.Clear();
    return S_OK;
  }

  int GetInverseLinkCount() override { return m_pointing.Size(); }

  HRESULT GetStamp(int index, int& stamp) override {
    if (!Has(index)) return E_FAIL;
    stamp = m_pointing.NumberAt(index);
    return S_OK;
  }

  HRESULT GetStamp(const KIVBaseUnknown_var& object, int& stamp) override {
    // An unknown object leaves 0 here together with E_FAIL, whereas the overload with an index
    // leaves the stamp untouched on failure.
    stamp = 0;
    return GetStamp(m_pointing.Find(object), stamp);
  }

  HRESULT SetStamp(int index, const int& stamp) override {
    if (!Has(index)) return E_FAIL;
    m_pointing.NumberAt(index) = stamp;
    return S_OK;
  }

  HRESULT SetStamp(const KIVBaseUnknown_var& object, const int& stamp) override {
    return SetStamp(m_pointing.Find(object), stamp);
  }

 private:
  bool Has(int index) const { return index >= 1 && index <= m_pointing.Size(); }

  PrdPointingList m_pointing;
};

KIV_DEFINE_CLASS(KIVPrdInverseManager, KIVBaseUnknown, KIVDataExtension, "KIVPrdVConnector")
KIV_TIE(KIVIDatedInverseLinks, KIVPrdInverseManager)
