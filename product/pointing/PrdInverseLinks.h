#pragma once

#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/pointing/PrdPointingList.h"

/// Base of the extensions that list the objects which point at a product, connector or publication.
/// Each of them decides which objects are entered.
class PrdInverseLinks : public KIVIPrdInverseLink {
 public:
  int FindInverseLink(KIVBaseUnknown* pointing) override { return m_pointing.Find(pointing); }
  KIVListValKIVBaseUnknown_var* GetInverseLinks() override { return m_pointing.NewListOfObjects(); }
  HRESULT RemoveAllInverseLinks() override {
    m_pointing.Clear();
    return S_OK;
  }
  void RemoveInverseLink(KIVBaseUnknown* pointing) override { m_pointing.Remove(pointing); }
  KIVRawCollint* GetInverseLinkDepths() override { return m_pointing.NewListOfNumbers(); }
  int GetInverseLinkDepth(const KIVBaseUnknown_var& pointing) override {
    const int position = m_pointing.Find(pointing);
    return position ? m_pointing.NumberAt(position) : 0;
  }

 protected:
  PrdPointingList m_pointing;  ///< With the depths of their paths.
};
