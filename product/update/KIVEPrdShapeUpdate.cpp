#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

namespace {

void MarkProductShowing(const KIVISpecObject_var& representation) {
  const KIVISpecObject_var bag = representation->GetFather();
  const KIVIProduct_var product = bag ? bag->GetFather() : nullptr;
  if (product && SUCCEEDED(product->IsReference())) KIVISpecObject_var(product)->SetUpToDate(0);
}

}  // namespace

/// A shape as a feature. When it goes out of date, it tells the products that show it, and they go
/// out of date too. A product itself watches its shapes only after somebody has asked whether it is
/// up to date.
class KIVEPrdShapeUpdate final : public KIVSpecObjectExt {
  KIV_CLASS(KIVEPrdShapeUpdate)

 public:
  void SetUpToDate(unsigned char upToDate) override {
    KIVSpecObjectExt::SetUpToDate(upToDate);
    KIVISpecAttrKey* const shapes = kPrdKeys.PRDREP_Shapes;
    if (upToDate || !shapes) return;
    for (const KIVISpecObject_var each :
         TakeList(KIVISpecAttrAccess_var(this)->ListPointingObjects(nullptr, shapes))) {
      MarkProductShowing(each);
    }
    KIVDocument* const document = PrdDocumentOf(this);
    if (!document || document->IsAKindOf("KIVPart"))
      return;  // a link to the whole part document means its product
    for (const auto& each : KIVSpecListPointingAtWhole(document, shapes)) MarkProductShowing(each);
  }
};

KIV_DEFINE_CLASS(KIVEPrdShapeUpdate, KIVSpecObjectExt, KIVCodeExtension, "SHAPE")
KIV_TIE(KIVISpecObject, KIVEPrdShapeUpdate)
