// Copies the data of a product that are not stored in its feature, and that a copy of the feature
// lacks.

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVIProperty.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisPropertiesValues.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdCopyServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

void CopyActivation(const KIVIPrdActivation_var& source, const KIVIPrdActivation_var& target) {
  if (!source || !target) return;
  (void)(source->IsActive() ? target->SetActive() : target->SetInactive());
  const int shape = source->GetShapeActivated();
  if (shape == 1) target->SetShapeActivated();
  const bool isForSession = KIVProductExtCalls_var(source)->GetShownShapes().IsForSession();
  if (shape == -1 && isForSession) target->SetShapeInactivated();
}

void CopyActiveRepresentation(KIVIProduct* source, KIVIProduct* target) {
  const KIVIProductRep_var from(source), to(target);
  if (!from || !to) return;
  if (KIVPSCmdAvailabilityService::IsValidProdForMultiRep(target)) {
    (void)KIVPSPlixorServices::ActivateMultiRepsOnCCP(source, target);
    return;
  }
  if (!KIVProductExtCalls_var(source)->GetShownShapes().IsForSession()) return;
  const KIVUnicodeString name = from->GetActiveName();
  if (name.IsEmpty()) {
    KIVIPrdRepresentation_var active;
    if (SUCCEEDED(from->GetActiveRep(active))) (void)to->SetActiveRep("Default");
  } else if (name != to->GetActiveName()) {
    KIVListValKIVUnicodeString* names = nullptr;
    (void)target->ListShapeRep(names);
    if (TakeList(names).Locate(name)) (void)to->SetActiveRep(name);
  }
}

/// The number of assemblies that show the component as a copy, above the one that stores it.
int CountAssembliesAbove(const KIVISpecObject_var& component) {
  return KIVSpecCopies::IsCopy(component) ? 1 + CountAssembliesAbove(component->GetReference()) : 0;
}

/// Reads the colours that a component has in an assembly. Starts with the colours that it has in
/// the assembly `assembliesBelow` levels further down. On the way up, each assembly replaces them
/// by those that it gives to the component itself.
void ReadLook(const KIVIPrdLocalGraphicProperties_var& component, int assembliesBelow,
              KIVVisPropertiesValues& look) {
  if (!component) return;
  if (assembliesBelow > 0) {
    ReadLook(KIVSpecStructure::ReferenceOf(component.GetComponent()), assembliesBelow - 1, look);
  }
  for (const KIVVisGeometryType geometry : {KIVVisGlobal, KIVVisLook}) {
    (void)component->GetLocalPropertiesAtt(look, KIVVisAll, geometry, 0, 0);
  }
}

}  // namespace

HRESULT KIVPrdCopyServices::PrdCopyGraphicProperties(KIVIProduct* source, KIVIProduct* target,
                                                     int sendEvents, unsigned char) {
  if (!source || !target) return E_FAIL;
  const bool inherits = KIVPrdDevelFlags::NewGraphicProperties();
  if (!inherits) {
    // In the older form, colours are properties of the feature. Every feature has two properties of
    // another kind, so one with fewer than three has no colours.
    const KIVIProperty_var properties(source);
    if (properties && properties->get_number_of_properties() < 3) return S_FALSE;
  }
  // Only copies what the source itself has. The rest comes from the reference, which both share.
  const KIVIPrdLocalGraphicProperties_var from(source);
  const KIVIVisProperties_var to(target);
  if (!from || !to) return E_FAIL;

  KIVVisPropertiesValues values;
  if (!inherits) {
    ReadLook(from, 0, values);  // in the older form, the source shows only its own colours
  } else if (KIVSpecStructure::ReferenceOf(target) != source->GetImpl()) {
    ReadLook(from, CountAssembliesAbove(source) - CountAssembliesAbove(target), values);
  }
  for (const KIVVisGeometryType geometry : {KIVVisGlobal, KIVVisLook}) {
    for (const KIVVisPropertyType type : KIVVisTypesOf(geometry)) {
      if (values.Has(type)) (void)to->SetPropertiesAtt(values, type, geometry);
    }
  }

  const KIVIModelEvents_var events(sendEvents ? target : nullptr);
  if (!events) return S_OK;
  // The target has some values from its reference, and these were not copied. So all values are
  // read from the target, to be announced.
  const KIVPathElement noPath;
  KIVVisPropertiesValues global, look;
  (void)to->GetPropertiesAtt(global, KIVVisAll, KIVVisGlobal);
  (void)to->GetPropertiesAtt(look, KIVVisAll, KIVVisLook);
  events->Dispatch(KIVModifyVisProperties(target, noPath, KIVVisGlobal, KIVVisShow, global));
  events->Dispatch(KIVModifyVisProperties(target, noPath, KIVVisGlobal, KIVVisPick, global));
  events->Dispatch(KIVModifyVisProperties(target, noPath, KIVVisLook, KIVVisAll, look));
  return S_OK;
}

HRESULT KIVPrdServices::PrdCopyVolatileData(KIVIProduct* source, KIVIProduct* target,
                                            int graphicOption, int withGraphics) {
  if (!source || !target) return E_FAIL;
  CopyActivation(source, target);
  CopyActiveRepresentation(source, target);
  if (withGraphics) {
    (void)KIVPrdCopyServices::PrdCopyGraphicProperties(source, target, graphicOption, 1);
  }
  return S_OK;
}
