/*
 * Sorts a product's context links into ordinary and reference ones, using a context list that each
 * call builds anew and that counts from 1.
 */
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIProductRefRef.h"
#include "product/settings/KIVPrdDevelFlags.h"

class KIVEProductRefRef final : public KIVIProductRefRef {
  KIV_CLASS(KIVEProductRefRef)

 public:
  HRESULT GetGlobalTypeContext(KIVPrdLinkType& type) override {
    type = KIVPrdOrdinaryContext;
    const PrdContextList contexts(this);
    // On failure the caller still gets the ordinary type set above.
    if (!KIVPrdDevelFlags::ProtoRefRef() || contexts.Size() == 0) return E_FAIL;
    for (int index = 1; index <= contexts.Size(); ++index) {
      // One empty or ordinary entry decides: if only the second of three is ordinary, the loop
      // ends at index 2 and the type stays ordinary.
      if (!contexts[index] || contexts[index].IsOrdinary()) return S_OK;
    }
    type = KIVPrdReferenceContext;
    return S_OK;
  }

  HRESULT GetTypeContext(int index, KIVPrdLinkType& type) override {
    type = KIVPrdOrdinaryContext;
    const PrdContextRepository repository = PrdContextList(this)[index];
    if (!KIVPrdDevelFlags::ProtoRefRef() || !repository) return E_FAIL;
    type = repository.LinkType();
    return S_OK;
  }

  HRESULT FindContext(KIVIProduct* context, int& index) override {
    index = PrdContextList(this).Find(context);
    // The result is S_OK whatever Find returns, so callers have to judge by the index.
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEProductRefRef, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIProductRefRef, KIVEProductRefRef)
