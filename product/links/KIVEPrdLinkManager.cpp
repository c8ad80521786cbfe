#include "product/links/KIVPrdManagerAdapter.h"

/// The links of a product connection, by role.
class KIVEPrdLinkManager final : public KIVPrdManagerAdapter {
  KIV_CLASS(KIVEPrdLinkManager)

 public:
  HRESULT ListRoles(KIVListValKIVUnicodeString*& roles) override {
    roles = nullptr;
    return E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdLinkManager, KIVPrdManagerAdapter, KIVCodeExtension, "PRDLINKMANAGER")
KIV_TIE(KIVIPrdLinks, KIVEPrdLinkManager)
