#include "product/naming/PrdParmProviders.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/naming/KIVPrdParmServices.h"

KIV_DEFINE_CLASS(KIVPrdMultiRepParmProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIParmProvider, KIVPrdMultiRepParmProvider)

HRESULT KIVPrdMultiRepParmProvider::GetDirectChildren(const char*,
                                                      KIVListValKIVBaseUnknown_var* list,
                                                      KIVBaseUnknown* object) {
  if (!list || !object) return E_POINTER;
  for (const KIVIPrdRepresentation_var representation : PrdRepsIn(PrdMainBagOf(object))) {
    KIVListValKIVBaseUnknown_var shapes;
    if (SUCCEEDED(KIVPrdRepServices::ListShapeAndRoots(representation, shapes)))
      list->Append(shapes);
  }
  return S_OK;
}

KIV_DEFINE_CLASS(KIVPrdStepAttrProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIParmProvider, KIVPrdStepAttrProvider)

KIVBaseUnknown_var PrdNewStepAttrProvider() { return KIVNew<KIVPrdStepAttrProvider>(); }

HRESULT KIVPrdStepAttrProvider::GetDirectChildren(const char*, KIVListValKIVBaseUnknown_var* list,
                                                  KIVBaseUnknown* object) {
  if (!list) return E_POINTER;
  const KIVIProduct_var product(object);
  if (!product || FAILED(product->IsReference())) return S_OK;

  if (KIVICkeParm_var partNumber;
      SUCCEEDED(KIVPrdParmServices::GetPartNumberAsLiteral(product, partNumber))) {
    list->Append(partNumber);
  }
  const KIVISpecAttrAccess_var values(product);
  for (const KIVISpecAttrKey_var& key :
       {kPrdKeys.ASMPRODUCT_Nomenclature, kPrdKeys.ASMPRODUCT_Revision,
        kPrdKeys.ASMPRODUCT_DescriptionRef, kPrdKeys.ASMPRODUCT_Definition}) {
    if (const KIVICkeParm_var literal = KIVCke::GetParm(values, key)) list->Append(literal);
  }

  if (const KIVIParmPublisher_var set = values->GetSpecObject(kPrdKeys.ASMPRODUCT_BOMRefLiterals)) {
    KIVListValKIVISpecObject_var properties;
    set->GetDirectChildren("KIVICkeParm", properties);
    for (const KIVISpecObject_var& property : properties) list->Append(property);
  }
  return S_OK;
}
