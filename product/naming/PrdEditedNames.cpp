#include "product/naming/PrdEditedNames.h"

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVScopeEnd.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdStartUpNames.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdProperties.h"

namespace {

struct Watcher {
  KIVEventSubscriber_var subscriber;
  /// The product whose edit is being handled now. Other writes to it do not come from the user.
  KIVBaseUnknown* busyWith = nullptr;
  /// The parameter that PrdWriteInstanceName is writing now; otherwise null.
  KIVICkeParm* ownEdit = nullptr;
};

/// The part number under which the name server has the product; empty when it has none. After an
/// edit, the feature itself still has the former number as its name, so that is tried first.
KIVUnicodeString RegisteredName(const KIVINameServer_var& server,
                                const KIVISpecObject_var& product) {
  KIVUnicodeString name = product->GetName();
  if (PrdHolderOf(server, name) == product) return name;
  return SUCCEEDED(server->GetObjectName(KIVIAlias_var(product), name)) ? name : "";
}

bool IsAcceptable(const KIVIProduct_var& product, const KIVUnicodeString& partNumber) {
  return SUCCEEDED(KIVIPrdProperties_var(product)->CheckPartNumber(partNumber)) &&
         SUCCEEDED(KIVPrdServices::CheckForbiddenSymbols(partNumber)) && !partNumber.IsEmpty();
}

KIVBaseUnknown_var FirstDefaultShape(const KIVIProductRep_var& product) {
  KIVIPrdRepresentation_var representation;
  if (!product || FAILED(product->GetDefaultRep(representation)) || !representation) return nullptr;
  KIVListValKIVBaseUnknown_var* list = nullptr;
  (void)representation->ListObjects(list, IID_KIVILinkableObject);
  return PrdFirstOf(TakeList(list));
}

void TellOfNewPartNumber(const KIVIProduct_var& product) {
  PrdRedrawNodes(product);
  if (const KIVIRedrawEvent_var node = product) node->Refresh();
  if (const KIVIRedrawEvent_var node = FirstDefaultShape(product)) node->Refresh();
  if (KIVApplication* const application = KIVApplication::MainApplication()) {
    const auto notification =
        KIV_var<KIVNotification>::Adopt(KIVCkeParmServices::GetPartNumberModifNotification());
    DispatchCallbacks(application, "KIVNotification", notification);
  }
}

void OnPartNumberEdited(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  if (!edit.EffectiveChange()) return;
  const KIVICkeParm_var parameter = edit.GetInterfaceObject();
  const KIVIProduct_var product = KIVCke::GetFather(parameter);
  Watcher& watcher = KIVSessionState<Watcher>();
  if (!PrdIsReference(product) || product == watcher.busyWith) return;

  const KIVISpecObject_var feature(product);
  const KIVICollectionAlias_var partNumbers = feature->GetFeatContainer();
  KIVINameServer_var server;
  unsigned char knowsOnlyTheNew = 0;
  if (!partNumbers || FAILED(partNumbers->GetNameServer(server.Out(), knowsOnlyTheNew))) return;
  const KIVUnicodeString before = RegisteredName(server, feature);
  if (before.IsEmpty()) return;

  const KIVLastErrorScope reason;  // the edit itself succeeds, whatever is refused from here on
  const KIVUnicodeString wanted = parameter->Value()->AsString();
  const KIVScopedValue busy(watcher.busyWith, product.GetComponent());
  if (!IsAcceptable(product, wanted)) {
    (void)parameter->Valuate(before);
    return PrdTellOfRefusedEdit(feature, before, "UniquePartNumber");
  }
  {
    const KIVIParmEvents_var events(parameter);
    events->SwitchEvents(0);
    const KIVScopeEnd unmute([&] { events->SwitchEvents(1); });
    if (!knowsOnlyTheNew) {
      (void)parameter->Valuate(before);
    } else if (feature->GetName() != wanted) {
      (void)KIVPrdRealPrivateServices::SetSpecName(feature, wanted);
    }
    product->SetPartNumber(wanted);
  }
  TellOfNewPartNumber(product);
}

/// The user has edited an instance name as a parameter. Takes the edit back, and renames the
/// component instead. After any other change, the name server has the new name already.
void OnInstanceNameEdited(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  const KIVICkeParm_var parameter = edit.GetInterfaceObject();
  if (parameter == KIVSessionState<Watcher>().ownEdit) return;
  const KIVIProduct_var component = KIVCke::GetFather(parameter);
  const KIVINameServer_var server =
      PrdNameServerOf(component ? component->GetFatherProduct() : nullptr);
  const KIVIAlias_var alias(component);
  KIVUnicodeString before;
  if (!server || FAILED(server->GetObjectName(alias, before))) return;
  const KIVUnicodeString wanted = parameter->AsString();
  if (before == wanted) return;
  const KIVLastErrorScope reason;
  (void)parameter->Valuate(before);
  if (FAILED(KIVIPrdHandleImpactsOnInstance_var(component)->RenameInstance(wanted))) {
    PrdTellOfRefusedEdit(component, before, "InstanceNameRefused");
  }
}

// The user's formats for node texts may show any property. So each change of a property draws the
// tree nodes of the product again.

void OnPropertyEdited(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  if (edit.EffectiveChange()) PrdRedrawInstances(KIVCke::GetFather(edit.GetInterfaceObject()));
}

/// Called for a change of any stored parameter. Only those count that the user has added to a
/// product as properties.
void OnParameterEdited(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  const KIVISpecObject_var set = KIVCke::GetFather(edit.GetInterfaceObject());
  const KIVIPrdProperties_var product(set ? set->GetFather() : nullptr);
  KIVIParmPublisher_var properties;
  if (edit.EffectiveChange() && product &&
      SUCCEEDED(product->GetUserProperties(properties.Out(), 0)) && properties == set) {
    PrdRedrawInstances(product);
  }
}

}  // namespace

void PrdWatchEditedNames(const KIVIProduct_var& product) {
  if (!product) return;
  // Fill the name server now. When it is filled after the user has edited the part number, it does
  // not know the former number.
  (void)PrdPartNumberServerOf(product);
  KIVEventSubscriber_var& subscriber = KIVSessionState<Watcher>().subscriber;
  if (subscriber) return;
  subscriber = KIVNew<KIVEventSubscriber>();
  // One subscription to an attribute is told of changes on all features.
  const auto watch = [&](const KIVIParmEvents_var& sample, KIVISpecAttrKey* attribute,
                         auto reaction) {
    AddCallback(subscriber, attribute, sample->GetValueChangedEvent(), reaction);
  };
  const auto startUp = KIVOsmSUHandler(ASMPRODUCT, "", kPrdModelCatalog).RetrieveSU();
  const auto watchProducts = [&](KIVISpecAttrKey* attribute, auto reaction) {
    watch(KIVCke::GetParm(startUp, attribute), attribute, reaction);
  };
  watchProducts(kPrdKeys.ASMPRODUCT_PartNumber, OnPartNumberEdited);
  watchProducts(kPrdKeys.ASMPRODUCT_InstanceName, OnInstanceNameEdited);
  watchProducts(kPrdKeys.ASMPRODUCT_Source, OnPropertyEdited);
  for (const PrdTextProperty& text : PrdTextProperties()) {
    const KIVISpecAttrKey_var attribute = text.KeyOf(startUp);
    if (attribute != kPrdKeys.ASMPRODUCT_PartNumber) watchProducts(attribute, OnPropertyEdited);
  }
  const KIVISpecAttrAccess_var literal =
      KIVOsmSUHandler("Literal", "", "Literals.feat").RetrieveSU();
  for (const char* const value : {"Text", "Integer", "Real"}) {
    KIVISpecAttrKey* const key = literal->GetAttrKey(value);
    watch(literal, key, OnParameterEdited);
    AddCallback(subscriber, key, KIVIParmEvents_var(literal)->GetRenameEvent(), OnParameterEdited);
  }
}

HRESULT PrdWriteInstanceName(const KIVICkeParm_var& parameter, const KIVUnicodeString& name) {
  if (!parameter) return E_FAIL;
  const KIVScopedValue own(KIVSessionState<Watcher>().ownEdit, parameter.Get());
  return parameter->Valuate(name);
}
