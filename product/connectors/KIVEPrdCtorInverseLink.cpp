#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdProxified.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdPointingList.h"

/// The list of the objects that point at a connector, each with the number of levels that its path
/// descends.
class KIVEPrdCtorInverseLink final : public KIVIPrdInverseLink {
  KIV_CLASS(KIVEPrdCtorInverseLink)

 public:
  void AddInverseLink(KIVBaseUnknown* pointing, int depth) override {
    m_wasUsed = true;
    if (!pointing || m_links.Find(pointing)) return;
    const KIVISpecObject_var feature(this);  // empty for a virtual connector
    KIVSpecCopies::Note(feature ? feature : KIVISpecObject_var(PrdGetProductOfConnector(this)));
    m_links.Append(pointing, depth);
  }

  int FindInverseLink(KIVBaseUnknown* pointing) override {
    return pointing ? m_links.Find(pointing) : 0;
  }

  KIVListValKIVBaseUnknown_var* GetInverseLinks() override { return m_links.NewListOfObjects(); }

  HRESULT RemoveAllInverseLinks() override {
    m_wasUsed = false;
    m_links.Clear();
    return S_OK;
  }

  void RemoveInverseLink(KIVBaseUnknown* pointing) override {
    if (pointing) m_links.Remove(pointing);
  }

  KIVRawCollint* GetInverseLinkDepths() override {
    if (m_links.Size() > 0) return m_links.NewListOfNumbers();
    return m_wasUsed ? new KIVRawCollint : nullptr;
  }

  int GetInverseLinkDepth(const KIVBaseUnknown_var& pointing) override {
    const int position = FindInverseLink(pointing);
    return position ? m_links.NumberAt(position) : 0;
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentRemoved) {
      PrdWarnLinksOfRemoval(this);
      PrdFollowPathsAtReplayed(this);
    }
    if (to == KIVComponentGone) (void)RemoveAllInverseLinks();
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  PrdPointingList m_links;
  bool m_wasUsed = false;
};

KIV_DEFINE_CLASS(KIVEPrdCtorInverseLink, KIVBaseUnknown, KIVDataExtension, "CONNECTOR",
                 "KIVPrdVConnector")
KIV_TIE(KIVIPrdInverseLink, KIVEPrdCtorInverseLink)

class KIVEPrdCtorProxified final : public KIVIPrdProxified {
  KIV_CLASS(KIVEPrdCtorProxified)

 public:
  void SetProxified() override { m_isProxified = true; }
  unsigned char IsProxified() override { return m_isProxified; }

 private:
  bool m_isProxified = false;
};

KIV_DEFINE_CLASS(KIVEPrdCtorProxified, KIVBaseUnknown, KIVDataExtension, "CONNECTOR",
                 "KIVPrdVConnector")
KIV_TIE(KIVIPrdProxified, KIVEPrdCtorProxified)
