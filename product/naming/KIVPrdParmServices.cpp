/*
 * Hands out the properties of a product as knowledge parameters. Six getters share one helper,
 * which goes to the reference product and differs only by attribute key. The instance name takes a
 * path of its own, since it belongs to a component within its father and may not be stored yet.
 * The access mode is set last in both paths, on the parameter that the caller receives.
 */
#include "product/naming/KIVPrdParmServices.h"

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/naming/PrdNameServers.h"

namespace {

// Tells the parameter whether it stands for a component's own name or for a property shared
// through the reference.
enum AccessMode { kInstanceName = 1, kPropertyOfReference = 3 };

HRESULT GetLiteralOfReference(KIVIProduct* product, const KIVISpecAttrKey_var& key,
                              KIVICkeParm_var& literal) {
  if (!product) return E_FAIL;
  // The output is overwritten before it is tested: a missing parameter leaves it null, whereas a
  // null product leaves it as it was.
  literal = KIVCke::GetParm(product->GetReferenceProduct(), key);
  if (!literal) return E_FAIL;
  literal->SetAccessMode(kPropertyOfReference);
  return S_OK;
}

}  // namespace

HRESULT KIVPrdParmServices::GetPartNumberAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_PartNumber, literal);
}

HRESULT KIVPrdParmServices::GetRevisionAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_Revision, literal);
}

HRESULT KIVPrdParmServices::GetSourceAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_Source, literal);
}

HRESULT KIVPrdParmServices::GetDefinitionAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_Definition, literal);
}

HRESULT KIVPrdParmServices::GetNomenclatureAsLiteral(KIVIProduct* product,
                                                     KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_Nomenclature, literal);
}

HRESULT KIVPrdParmServices::GetDescriptionRefAsLiteral(KIVIProduct* product,
                                                       KIVICkeParm_var& literal) {
  return GetLiteralOfReference(product, kPrdKeys.ASMPRODUCT_DescriptionRef, literal);
}

HRESULT KIVPrdParmServices::GetInstanceNameAsLiteral(KIVIProduct* product,
                                                     KIVICkeParm_var& literal) {
  // A null product and a product without a father both end up as a null father, so one test covers
  // them.
  const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
  if (!father) return E_FAIL;

  // The name is stored once: on the component of the father's reference.
  const KIVIProduct_var stored = product->FindInstance(father->GetReferenceProduct());
  // Read from the stored component, not from the product passed in, which may be the same
  // component seen through another instance of the father.
  literal = KIVCke::GetParm(stored, kPrdKeys.ASMPRODUCT_InstanceName);
  if (!literal) return E_FAIL;
  // Fill the father's name server now. When it is filled after the user has edited the name, it
  // does not know the former name.
  (void)PrdNameServerOf(stored->GetFatherProduct());

  // With no stored name, the caller gets a volatile parameter instead. It keeps the parameter's
  // name and has the alias of the product as its value.
  if (literal->AsString().IsEmpty()) {
    literal = KIVParmDictionary::GetVolatileFactory()->CreateString(
        literal->Name(), KIVIAlias_var(product)->GetAlias());
  }
  // Set after the possible replacement, so that the volatile parameter gets the mode too.
  literal->SetAccessMode(kInstanceName);
  return S_OK;
}

KIVUnicodeString PrdParmName(KIVICkeParm* parameter, KIVIParmPublisher* publisher) {
  if (!parameter) return {};
  KIVIParmPublisher_var from = publisher;
  // A publisher that was passed in wins; the father is only looked up without one.
  if (!from) from = KIVCke::GetFather(parameter);
  // With neither a publisher nor a father there is nothing to be relative to, so the full name is
  // returned, back quotes included.
  if (!from) return parameter->Name();
  KIVUnicodeString name = parameter->RelativeName(from);
  // Changes the string in place, so it must come before the return.
  KIVCkeValueServices::SuppressBackQuote(name);
  return name;
}
