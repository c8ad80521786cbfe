/*
 * Supplies the children of a product that are to be listed as parameters, through two
 * implementations of KIVIParmProvider. One goes from the product's main bag to its representations
 * and collects their shapes; the other collects the literals of a reference. Both append to the
 * caller's list and keep what is in it.
 */
#include "product/naming/PrdParmProviders.h"

#include <map>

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
#include "product/naming/PrdProperties.h"

KIV_DEFINE_CLASS(KIVPrdMultiRepParmProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIParmProvider, KIVPrdMultiRepParmProvider)

HRESULT KIVPrdMultiRepParmProvider::GetDirectChildren(const char*,
                                                      KIVListValKIVBaseUnknown_var* list,
                                                      KIVBaseUnknown* object) {
  if (!list || !object) return E_POINTER;
  for (const KIVIPrdRepresentation_var representation : PrdRepsIn(PrdMainBagOf(object))) {
    KIVListValKIVBaseUnknown_var shapes;
    // A representation whose shapes cannot be listed is left out, and the others still count.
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
  // An instance, or an object that is no product, is no error: it just adds nothing.
  if (!product || FAILED(product->IsReference())) return S_OK;

  if (KIVICkeParm_var partNumber;
      SUCCEEDED(KIVPrdParmServices::GetPartNumberAsLiteral(product, partNumber))) {
    list->Append(partNumber);
  }
  const KIVISpecAttrAccess_var values(product);
  // The map sorts by place, since the rows of the table stand in another order: 1, 3, 5, 2, 4, 0.
  // The literals thus come as 2, 3, 4, 5. Of two rows with the same place, emplace would keep only
  // the first.
  std::map<int, KIVISpecAttrKey_var> inOrder;
  for (const PrdTextProperty& property : PrdTextProperties()) {
    // Place 0 marks a text of instances, and place 1 is the part number, which is in the list
    // already.
    if (property.parameter > 1) inOrder.emplace(property.parameter, property.KeyOf(values));
  }
  for (const auto& [place, key] : inOrder) {
    if (const KIVICkeParm_var literal = KIVCke::GetParm(values, key)) list->Append(literal);
  }

  if (const KIVIParmPublisher_var set = values->GetSpecObject(kPrdKeys.ASMPRODUCT_BOMRefLiterals)) {
    KIVListValKIVISpecObject_var properties;
    set->GetDirectChildren("KIVICkeParm", properties);
    for (const KIVISpecObject_var& property : properties) list->Append(property);
  }
  return S_OK;
}
