#include "platform/document/KIVDocument.h"
#include "platform/document/KIVInit.h"
#include "product/interfaces/KIVIPrdInit.h"
#include "product/loading/PrdArrivals.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"

/// Called by the document library for each product container: makes the attribute keys available.
/// The start-up itself is KIVIPrdInit, which the product document calls. A part document does not
/// call KIVIPrdInit, so this class does.
class KIVProdContInit final : public KIVInit {
  KIV_CLASS(KIVProdContInit)

 public:
  void Init(unsigned char isNew) override {
    KIVDocument* const document = PrdDocumentOf(this);
    // For a new part this is called twice: for the empty container, and again after the platform
    // has made its root.
    if (!isNew || !PrdGiveDocRootProduct(document)) InitStartups();
    PrdArrivals::Watch();
    if (!document || !document->IsAKindOf("KIVPart")) return;
    // when this fails, the shapes of the part can still be used
    (void)KIVIPrdInit_var(this)->Init();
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
