#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/view/KIVAsmPart3DView.h"

/// The 3D view of a product from a database, which shows nothing while the product is inactive.
class KIVEPrdDBVisu final : public KIVAsmPart3DView {
  KIV_CLASS(KIVEPrdDBVisu)

 public:
  KIVRep* BuildRep() override { return IsActive() ? KIVAsmPart3DView::BuildRep() : nullptr; }

  KIVListPtrKIVBaseUnknown* GetChildrenList() override {
    return IsActive() ? KIVAsmPart3DView::GetChildrenList() : nullptr;
  }

 private:
  bool IsActive() const {
    const KIVIPrdActivation_var activation(this);
    return activation && activation->IsActive();
  }
};

KIV_DEFINE_CLASS(KIVEPrdDBVisu, KIVAsmPart3DView, KIVDataExtension, "DATABASEPRODUCT")
KIV_TIE(KIVI3DGeoVisu, KIVEPrdDBVisu)
