/*
 * Remembers which objects point at a connector, be it a feature or a virtual connector, and with
 * what depth, and separately whether the connector was marked as proxified. Removal of the
 * connector warns the listed objects while the list still stands; the list is emptied when the
 * component is gone.
 */
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/interfaces/KIVIPrdProxified.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdInverseLinks.h"
#include "product/pointing/PrdPointing.h"

/// The list of the objects that point at a connector, each with the number of levels that its path
/// descends.
class KIVEPrdCtorInverseLink final : public PrdInverseLinks {
  KIV_CLASS(KIVEPrdCtorInverseLink)

 public:
  void AddInverseLink(KIVBaseUnknown* pointing, int depth) override {
    m_wasUsed = true;
    // A repeated object keeps its first depth: added with 2 and then with 3, it stays at 2. Even a
    // refused call marks the list as used.
    if (!pointing || m_pointing.Find(pointing)) return;
    const KIVISpecObject_var feature(this);  // empty for a virtual connector
    // Noted before the list changes. A virtual connector has no feature, so its product is noted
    // instead.
    KIVSpecCopies::Note(feature ? feature : KIVISpecObject_var(PrdGetProductOfConnector(this)));
    m_pointing.Append(pointing, depth);
  }

  HRESULT RemoveAllInverseLinks() override {
    m_wasUsed = false;
    return PrdInverseLinks::RemoveAllInverseLinks();
  }

  // Null means that no link was added since the start or the last clearing; an empty list means
  // that links were used but none is left. The list is a new object on each call.
  KIVRawCollint* GetInverseLinkDepths() override {
    if (m_pointing.Size() > 0) return m_pointing.NewListOfNumbers();
    return m_wasUsed ? new KIVRawCollint : nullptr;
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
  bool m_wasUsed = false;
};

KIV_DEFINE_CLASS(KIVEPrdCtorInverseLink, KIVBaseUnknown, KIVDataExtension, "CONNECTOR",
                 "KIVPrdVConnector")
KIV_TIE(KIVIPrdInverseLink, KIVEPrdCtorInverseLink)

class KIVEPrdCtorProxified final : public KIVIPrdProxified {
  KIV_CLASS(KIVEPrdCtorProxified)

 public:
  // Nothing in this class takes the mark back.
  void SetProxified() override { m_isProxified = true; }
  unsigned char IsProxified() override { return m_isProxified; }

 private:
  bool m_isProxified = false;
};

KIV_DEFINE_CLASS(KIVEPrdCtorProxified, KIVBaseUnknown, KIVDataExtension, "CONNECTOR",
                 "KIVPrdVConnector")
KIV_TIE(KIVIPrdProxified, KIVEPrdCtorProxified)
