#include "platform/document/KIVDocument.h"
#include "platform/document/KIVInit.h"
#include "product/interfaces/KIVIPrdInit.h"
#include "product/loading/PrdArrivals.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"

/// What the document library runs on a product container: it makes the attribute keys available.
/// The start-up proper is KIVIPrdInit, which the product document calls. A part has no application
/// that would, so here it gets its providers.
class KIVProdContInit final : public KIVInit {
  KIV_CLASS(KIVProdContInit)

 public:
  void Init(unsigned char isNew) override {
    KIVDocument* const document = PrdDocumentOf(this);
    // A new part is started twice: empty, and when the platform has given it its root.
    if (!isNew || !PrdGiveDocRootProduct(document)) InitStartups();
    PrdArrivals::Watch();
    if (!document || !document->IsAKindOf("KIVPart")) return;
    (void)KIVIPrdInit_var(this)->Init();  // its shapes are of use without it
  }
  KIVBaseUnknown_var GetRootContainer(const char*) override { return nullptr; }

 private:
  void InitStartups() {
    KIVPrdModelAccess::StaticExtract(this);
    KIVPrdModelAccess::AddRef();
  }
};

KIV_DEFINE_CLASS(KIVProdContInit, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVInit, KIVProdContInit)
