#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVIVirtualLinkUpdate.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdPointing.h"

/// A virtual link is up to date when the stamp that its connector has for it is the present stamp
/// of the target. It is out of date when the target is removed.
class KIVPrdVirtualLinkUpdateAdapter final : public KIVIVirtualLinkUpdate {
  KIV_CLASS(KIVPrdVirtualLinkUpdateAdapter)

 public:
  HRESULT SetVirtualLinkToUpdate() override {
    const KIVISpecUpdate_var update(this);
    if (!update) return E_FAIL;
    update->SetUpToDate(0);
    return S_OK;
  }

  unsigned char IsVirtualLinkUpToDate() override {
    KIVIConnector_var connector;
    if (const KIVIVirtualLink_var link{this}) (void)link->GetVirtualConnector(connector.Out(), 0);
    const KIVISpecUpdate_var target(connector);
    if (!target) return 1;
    target->Update(nullptr);
    const int stamp = target->GetUpdateStamp();
    if (stamp == kNoStamp) return !PrdHasLostTarget(connector);

    int known = 0;
    if (const KIVIDatedInverseLinks_var pointing{connector}) {
      (void)pointing->GetStamp(KIVBaseUnknown_var(this), known);
    }
    return stamp == known;
  }

  HRESULT UpdateVirtualLink() override {
    const KIVIVirtualLink_var link(this);
    if (!link) return E_NOINTERFACE;
    KIVIConnector_var connector;
    if (const HRESULT result = link->GetVirtualConnector(connector.Out(), 0); !connector) {
      return result;
    }
    const KIVISpecUpdate_var target(connector);
    const int stamp = target ? target->GetUpdateStamp() : 0;
    // The target has no stamp, and the link was not out of date. So the link keeps its stamp, which
    // will show later changes of the target. Otherwise the link has to be updated again once its
    // target is loaded.
    if (stamp == kNoStamp && KIVISpecUpdate_var(this)->IsUpToDate(nullptr)) return S_OK;
    KIVUnicodeString text;
    text.BuildFromNum(stamp, "%d");
    const HRESULT result = link->ReplaceConnectorSubPath("", text, /*firstName=*/1, 0);
    const KIVIDatedInverseLinks_var pointing(connector);
    if (FAILED(result) || !pointing) return result;
    const KIVSpecUpkeepScope noUndoStep;  // only the write of a new stamp above makes one
    PrdFollowPathAfterUndo(this);
    return pointing->SetStamp(KIVBaseUnknown_var(this), stamp);
  }

 private:
  /// The stamp of a target that is not loaded or is never updated.
  static constexpr int kNoStamp = -1;
};

KIV_DEFINE_CLASS(KIVPrdVirtualLinkUpdateAdapter, KIVBaseUnknown, KIVCodeExtension,
                 "CONNECTORSFAMILY", "PRDCTXINPUT", "PRDLINK")
KIV_TIE(KIVIVirtualLinkUpdate, KIVPrdVirtualLinkUpdateAdapter)
