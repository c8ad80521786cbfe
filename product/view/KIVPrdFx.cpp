#include "platform/knowledge/KIVILiteralsRoot.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

/// The parameters of a product document begin at its root product.
class KIVPrdFx final : public KIVILiteralsRoot {
  KIV_CLASS(KIVPrdFx)

 public:
  KIVIParmPublisher_var GetRoot() override { return PrdGiveDocRootProduct(PrdDocumentOf(this)); }
  KIVString InterfaceToSelect() override { return "KIVIProduct"; }
};

KIV_DEFINE_CLASS(KIVPrdFx, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVILiteralsRoot, KIVPrdFx)
