#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/services/KIVPrdPrivateServices.h"

HRESULT KIVPrdPrivateServices::GetKnowledgeEvent(const KIVUnicodeString& name,
                                                 KIVICkeSignature*& signature) {
  static const KIVUnicodeString kPackage = "KIVPackageEvents";
  const KIVITypeDictionary_var dictionary = KIVGlobalFunctions::GetTypeDictionary();
  if (!dictionary) return E_FAIL;

  const std::unique_ptr<KIVListValKIVBaseUnknown_var> members(
      dictionary->ListPackageMembers(kPackage));
  // Of several with one name, the one declared last holds.
  for (int position = members ? members->Size() : 0; position >= 1; --position) {
    KIVICkeSignature_var event((*members)[position]);
    if (event && event->Name() == name) {
      signature = event.Detach();
      return S_OK;
    }
  }
  return E_FAIL;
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
