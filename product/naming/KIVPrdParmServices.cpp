#include "product/naming/KIVPrdParmServices.h"

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdErrors.h"
#include "product/naming/PrdNameServers.h"

namespace {

enum AccessMode { kInstanceName = 1, kPropertyOfReference = 3 };

HRESULT GetLiteralOfReference(KIVIProduct* product, const KIVISpecAttrKey_var& key,
                              KIVICkeParm_var& literal) {
  if (!product) return E_FAIL;
  literal = KIVCke::GetParm(product->GetReferenceProduct(), key);
  if (!literal) return E_FAIL;
  literal->SetAccessMode(kPropertyOfReference);
  return S_OK;
}

struct NameWatch {
  KIVEventSubscriber_var subscriber;
};

/// Takes the edit back, and renames the component with all that follows from it. The name server
/// still has the name from before, as it has for no other change.
void OnInstanceNameEdited(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  const KIVICkeParm_var parameter = edit.GetInterfaceObject();
  const KIVIProduct_var component = KIVCke::GetFather(parameter);
  const KIVINameServer_var server =
      PrdNameServerOf(component ? component->GetFatherProduct() : nullptr);
  const KIVIAlias_var alias(component);
  KIVUnicodeString before;
  if (!server || FAILED(server->GetObjectName(alias, before))) return;
  const KIVUnicodeString wanted = parameter->AsString();
  if (before == wanted) return;
  (void)parameter->Valuate(before);
  const KIVIPrdHandleImpactsOnInstance_var renamed(component);
  if (FAILED(renamed->RenameInstance(wanted))) {
    PrdTellOfRefusedEdit(component, before, "InstanceNameRefused");
  }
}

/// One subscription hears the names of all components.
void WatchInstanceNames(const KIVICkeParm_var& sample) {
  KIVEventSubscriber_var& subscriber = KIVSessionState<NameWatch>().subscriber;
  if (subscriber) return;
  subscriber = KIVNew<KIVEventSubscriber>();
  AddCallback(subscriber, kPrdKeys.ASMPRODUCT_InstanceName,
              KIVIParmEvents_var(sample)->GetValueChangedEvent(), OnInstanceNameEdited);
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
  const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
  if (!father) return E_FAIL;

  // The name is stored once: on the component of the father's reference.
  const KIVIProduct_var stored = product->FindInstance(father->GetReferenceProduct());
  literal = KIVCke::GetParm(stored, kPrdKeys.ASMPRODUCT_InstanceName);
  if (!literal) return E_FAIL;
  // A server that is filled only after an edit cannot tell what the name was before.
  (void)PrdNameServerOf(stored->GetFatherProduct());
  WatchInstanceNames(literal);

  if (literal->AsString().IsEmpty()) {
    literal = KIVParmDictionary::GetVolatileFactory()->CreateString(
        literal->Name(), KIVIAlias_var(product)->GetAlias());
  }
  literal->SetAccessMode(kInstanceName);
  return S_OK;
}

KIVUnicodeString PrdParmName(KIVICkeParm* parameter, KIVIParmPublisher* publisher) {
  if (!parameter) return {};
  KIVIParmPublisher_var from = publisher;
  if (!from) from = KIVCke::GetFather(parameter);
  if (!from) return parameter->Name();
  KIVUnicodeString name = parameter->RelativeName(from);
  KIVCkeValueServices::SuppressBackQuote(name);
  return name;
}
