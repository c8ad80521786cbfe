// The two work-mode interfaces of a product. Both have an operation ChangeWorkMode, with different
// arguments, so one class cannot answer both.

#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVIProdWorkMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdWorkModeServices.h"

class KIVEPrdWorkMode final : public KIVIPrdWorkMode {
  KIV_CLASS(KIVEPrdWorkMode)

 public:
  HRESULT ChangeWorkMode(const KIVUnicodeString& mode) override {
    const KIVIProduct_var product(this);
    return product ? KIVPrdWorkModeServices::ChangeWorkMode(mode, product) : E_FAIL;
  }

  HRESULT MinimalWorkMode(KIVUnicodeString& mode) override {
    return KIVPrdWorkModeServices::MinimalWorkMode(mode, this);
  }

  HRESULT CurrentWorkMode(KIVUnicodeString& mode) override {
    KIVIProduct_var product(this);
    return KIVPrdWorkModeServices::CurrentWorkMode(mode, product);
  }
};

KIV_DEFINE_CLASS(KIVEPrdWorkMode, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdWorkMode, KIVEPrdWorkMode)

class KIVEProdWorkMode final : public KIVIProdWorkMode {
  KIV_CLASS(KIVEProdWorkMode)

 public:
  HRESULT ChangeWorkMode(KIVUnicodeString mode) override {
    return KIVIPrdWorkMode_var(this)->ChangeWorkMode(mode);
  }

  HRESULT CurrentWorkMode(KIVUnicodeString& mode) override {
    return KIVIPrdWorkMode_var(this)->CurrentWorkMode(mode);
  }
};

KIV_DEFINE_CLASS(KIVEProdWorkMode, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIProdWorkMode, KIVEProdWorkMode)
