/*
 * Looks up the signature of a knowledge event and raises the event for a component. A caller gets
 * the signature by name from GetKnowledgeEvent and passes it to SendKnowledgeEvent, which does
 * nothing without it. The event goes to the father's reference product, not to the father itself,
 * with the component as its only argument.
 */
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"

HRESULT KIVPrdPrivateServices::GetKnowledgeEvent(const KIVUnicodeString& name,
                                                 KIVICkeSignature*& signature) {
  static const KIVUnicodeString kPackage = "KIVPackageEvents";
  KIVICkeSignature_var event =
      KIVGlobalFunctions::GetTypeDictionary()->FindSignature(name, kPackage);
  // An unknown name leaves the caller's pointer as it was, so the result must be checked first.
  if (!event) return E_FAIL;
  signature = event.Detach();
  return S_OK;
}

void KIVPrdPrivateServices::SendKnowledgeEvent(const KIVIProduct_var& father,
                                               const KIVIProduct_var& component,
                                               const KIVICkeSignature_var& signature) {
  if (!father || !component || !signature) return;
  const KIVIInstance_var instance(father->GetReferenceProduct());
  if (!instance) return;
  KIVListValKIVBaseUnknown_var arguments;
  arguments.Append(component);
  (void)instance->AdviseSpecificEvent(signature, arguments);
}
