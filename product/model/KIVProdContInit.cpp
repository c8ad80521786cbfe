#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVInit.h"
#include "product/model/KIVPrdModelAccess.h"

/// What the document library runs on a product container: it only makes the attribute keys
/// available. The start-up proper is KIVIPrdInit, which the product document calls.
class KIVProdContInit final : public KIVInit {
  KIV_CLASS(KIVProdContInit)

 public:
  void Init(unsigned char) override { InitStartups(); }
  KIVBaseUnknown_var GetRootContainer(const char*) override { return nullptr; }

 private:
  void InitStartups() {
    KIVPrdModelAccess::StaticExtract(this);
    KIVPrdModelAccess::AddRef();
  }
};

KIV_DEFINE_CLASS(KIVProdContInit, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVInit, KIVProdContInit)
