/*
 * Answers two lists of version tags, each allocated anew on every call: the current one holds a
 * single tag, which the known one repeats first, ahead of three others.
 */
#include "platform/document/KIVIProjectFlag.h"
#include "product/model/PrdVersionTags.h"

class KIVAsmProjectFlag final : public KIVIProjectFlag {
  KIV_CLASS(KIVAsmProjectFlag)

 public:
  KIVListValKIVUnicodeString* GetCurrentFlags() override {
    return new KIVListValKIVUnicodeString{kPrdCurrentTag};
  }

  KIVListValKIVUnicodeString* GetKnownFlags() override {
    return new KIVListValKIVUnicodeString{kPrdCurrentTag, kPrdDataManagementTag, kPrdTag2,
                                          kPrdTag3};
  }
};

KIV_DEFINE_CLASS(KIVAsmProjectFlag, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVIProjectFlag, KIVAsmProjectFlag)
