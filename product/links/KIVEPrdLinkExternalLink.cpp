#include "platform/document/KIVIExternalLink.h"

/// A PLM link tells the document library its kind, and declines every other question.
class KIVEPrdLinkExternalLink final : public KIVIExternalLink {
  KIV_CLASS(KIVEPrdLinkExternalLink)

 public:
  KIVBaseUnknown_var GetPointedObject() override { return nullptr; }

  HRESULT GetLinkType(KIVUnicodeString& type) override {
    type = "ProductLink";
    return S_OK;
  }

  HRESULT GetLinkState(int& state) override {
    state = 0;
    return E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdLinkExternalLink, KIVBaseUnknown, KIVCodeExtension, "PLMPRDLINK")
KIV_TIE(KIVIExternalLink, KIVEPrdLinkExternalLink)
