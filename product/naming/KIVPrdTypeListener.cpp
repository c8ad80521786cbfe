/*
 * Answers a single knowledge event by writing 1 or 0 into its second argument, and lets all other
 * events and attribute changes pass with S_OK.
 */
#include "product/naming/KIVPrdTypeListener.h"

#include "platform/knowledge/KIVICkeSignature.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

KIV_DEFINE_CLASS(KIVPrdTypeListener, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIInstanceListener, KIVPrdTypeListener)

HRESULT KIVPrdTypeListener::SpecificEvent(const KIVIInstance_var& instance,
                                          const KIVBaseUnknown_var& signature,
                                          const KIVListValKIVBaseUnknown_var& arguments) {
  const KIVICkeSignature_var event(signature);
  if (!event) return E_FAIL;
  // The list counts from 1, so two arguments are needed before arguments[2] may be read.
  if (event->Name() != OnlyEvent() || arguments.Size() < 2) return S_OK;

  const KIVIProduct_var father(instance);
  const KIVICkeParm_var verdict(arguments[2]);
  // Writes 1 for a product that does not come from a part, and 0 for one that does or for an
  // instance that is no product.
  if (verdict) (void)verdict->Valuate(int(father && !KIVPrdIsAProductFromKIVPart(father)));
  return S_OK;
}

HRESULT KIVPrdTypeListener::AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString&,
                                             const KIVIValue_var&) {
  return S_OK;
}

KIVUnicodeString KIVPrdTypeListener::OnlyEvent() const {
  static const KIVUnicodeString kValidation = "ValidateInsertion";
  return kValidation;
}
