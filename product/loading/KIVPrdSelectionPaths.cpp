// What a selection makes of a product.

#include "platform/feature/KIVISpecObject.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVISelectShow.h"
#include "platform/visualization/KIVPathElement.h"

/// A product is selected, shown and hidden as itself, whatever the path.
class KIVPartAsmSelectShow final : public KIVISelectShow {
  KIV_CLASS(KIVPartAsmSelectShow)

 public:
  KIVBaseUnknown* GetObject(const KIVPathElement*) override { return GetImpl(); }

  HRESULT GetObjectToShow(const KIVPathElement*, KIVBaseUnknown*& object, int&) override {
    object = GetImpl();
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPartAsmSelectShow, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVISelectShow, KIVPartAsmSelectShow)

class KIVPrdPathAccess final : public KIVIPathAccess {
  KIV_CLASS(KIVPrdPathAccess)

 public:
  // Builds the path from the root down to this product. The loop climbs through the fathers and so
  // adds the product first and the root last; a product without a father gives a path of one
  // element.
  KIVPathElement* ExtractPathElement() override {
    auto path = KIVNew<KIVPathElement>();
    for (KIVISpecObject_var product(this); product; product = product->GetFather()) {
      path->AddChildElement(product);
    }
    // For C below B below A, the loop has added C, B, A; this makes it A, B, C.
    path->Reverse();
    // Detach hands the reference to the caller, who has to release it.
    return path.Detach();
  }
};

KIV_DEFINE_CLASS(KIVPrdPathAccess, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIPathAccess, KIVPrdPathAccess)
