// How the bag of a product follows the changes of the structure and of its look.

#include <memory>

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVITransientModel.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVIAsmGraphicProperties.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdObjectFunctors.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/view/KIVAsmPart3DView.h"
#include "product/view/PrdVisualChildren.h"

namespace {

/// The notification, when it is of the class `Kind`; otherwise null.
template <class Kind>
Kind* As(const KIVNotification& notification) {
  return dynamic_cast<Kind*>(const_cast<KIVNotification*>(&notification));
}

/// The view of an object; empty while the object is not drawn.
KIVI3DGeoVisu_var ShownViewOf(const KIVBaseUnknown* object) {
  const auto view = KIVI3DGeoVisu_var::Existing(object);
  return view && view->GiveRep() ? view : nullptr;
}

/// The component that a load has announced without its father. Empty for any other notification.
KIVIProduct_var LoadedComponentOf(const KIVNotification& notification) {
  const auto* const added = As<KIVPrdProductAddedNotification>(notification);
  return added && !added->GetFather() ? added->GetObject() : nullptr;
}

void RemoveRepresentation(KIV3DBagRep& bag, KIVPrsUnVisuNotification& change) {
  const auto representation = KIVIPrdRepresentation_var::Adopt(change.GetRep());
  const KIVI3DGeoVisu_var view = ShownViewOf(representation);
  if (!view) return;
  bag.RemoveChild(view->GiveRep());
  if (view->GiveRep()->GetNbParents() > 0) return;
  if (const KIVIModelEvents_var events = KIVIProduct_var::Adopt(change.GetModifiedProduct())) {
    events->Dispatch(KIVDelete(representation));
  }
}

void RemoveComponents(KIVBaseUnknown* father, KIV3DBagRep& bag,
                      const KIVListValKIVBaseUnknown_var& components) {
  for (const KIVBaseUnknown_var& component : components) {
    const KIVI3DGeoVisu_var view = ShownViewOf(component);
    if (!view) continue;
    if (KIVIsEnvSetOnce("KIVPrd_MlkVisuRep")) {
      bag.RemoveChild(view->GiveRep());
    } else {
      (void)KIVPrdRealPrivateServices::DisconnectVisu(father, &bag, view->GiveRep(), view);
    }
  }
}

bool InheritsLook(const KIVIPrdLocalGraphicProperties_var& instance, KIVVisPropertyType type,
                  int geometryType) {
  KIVVisPropertiesValues values;
  return instance &&
         instance->GetLocalPropertiesAtt(values, type, geometryType, 0, 0) == KIVVisNotSet;
}

/// Passes the change of one property on to the instances of the product at every level. Instances
/// that have set the property themselves are left out, with all below them.
void ReplayOnInstances(const KIVISpecObject_var& product, const KIVNotification& change,
                       KIVVisPropertyType type, int geometryType) {
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(product));
  for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
    if (!InheritsLook(instance, type, geometryType)) continue;
    if (const KIVI3DGeoVisu_var view = ShownViewOf(instance)) {
      view->ModifyRep(change);  // which goes on with its own instances
    } else {
      ReplayOnInstances(instance, change, type, geometryType);
    }
  }
}

/// Shows or hides the component as its own stored properties say. Each component is read, since an
/// undo can restore a different value in each.
void ShowAsStored(const KIVIProduct_var& component) {
  KIVVisPropertiesValues values;
  (void)KIVIVisProperties_var(component)->GetPropertiesAtt(values, KIVVisShow, KIVVisGlobal);
  KIVI3DGeoVisu_var(component)->ModifyRep(KIVModifyVisProperties(
      component, KIVPathElement(component), KIVVisGlobal, KIVVisShow, values));
}

/// Tells the view of each object whether the object is shown or hidden.
class KIVPrdShowPropertyFunctor final : public KIVPrdObjectFunctorBase {
 public:
  explicit KIVPrdShowPropertyFunctor(const KIVVisPropertiesValues& values) : m_values(values) {}

  HRESULT operator()(KIVBaseUnknown* object) override {
    const KIVI3DGeoVisu_var view(object);
    if (!view) return E_NOINTERFACE;
    view->ModifyRep(
        KIVModifyVisProperties(object, KIVPathElement(object), KIVVisGlobal, KIVVisShow, m_values));
    return S_OK;
  }

 private:
  const KIVVisPropertiesValues m_values;
};

}  // namespace

int KIVAsmPart3DView::ModifyRep(const KIVNotification& notification) {
  if (FollowStructure(notification)) return 1;
  if (const auto* show = As<KIVModifyShowAttribut>(notification)) return FollowShow(*show);
  if (const auto* look = As<KIVModifyVisProperties>(notification)) return FollowLook(*look);
  if (const auto* change = As<KIVModify>(notification); change && IsEqual(change->GetObject())) {
    KIVProductExtCalls_var(this)->SettleShapes();  // a scene may have ended
    KIVIRedrawEvent_var(this)->Redraw();
    const KIV3DBagRep_var bag(GiveRep());
    if (bag && change->GetWhat() == IID_KIVITransientModel) Place(*bag, this);
  }
  return KIVExtIVisu::ModifyRep(notification);
}

/// Updates the bag after a change of the structure. False when the base class has to handle the
/// notification too.
bool KIVAsmPart3DView::FollowStructure(const KIVNotification& notification) {
  const KIV3DBagRep_var bag(GiveRep());
  if (As<KIVPrdMovedNotification>(notification)) {
    if (bag) Place(*bag, this);
  } else if (auto* const hidden = As<KIVPrsUnVisuNotification>(notification)) {
    if (bag) RemoveRepresentation(*bag, *hidden);
  } else if (auto* const imported = As<KIVPrdMultiImportNotif>(notification)) {
    if (!bag || !imported->GetNewChildren()) return true;
    for (const KIVBaseUnknown_var& component : *imported->GetNewChildren()) {
      if (!component) break;
      Draw(*bag, component);
    }
  } else if (const KIVIProduct_var loaded = LoadedComponentOf(notification)) {
    KIVExtIVisu::ModifyRep(KIVCreate(loaded, loaded->GetFatherProduct()));
  } else if (auto* const deleted = As<KIVPrdMultiDeleteNotif>(notification)) {
    if (bag && deleted->GetOldChildren()) RemoveComponents(this, *bag, *deleted->GetOldChildren());
  } else if (auto* const drag = As<KIVPrdBeginDragNotification>(notification)) {
    if (bag) Place(*bag, KIVIProduct_var::Adopt(drag->GetModifiedProduct()));
    return false;
  } else {
    return As<KIVPrdUpdateNotification>(notification) != nullptr;
  }
  return true;
}

int KIVAsmPart3DView::FollowShow(const KIVModifyShowAttribut& change) {
  KIVExtIVisu::ModifyRep(change);
  if (KIVPrdDevelFlags::NewGraphicProperties()) {
    ReplayOnInstances(this, change, KIVVisShow, KIVVisGlobal);
    return 1;
  }
  KIVPrdShowAttributFunctor toProvided(&change, &IID_KIVI3DGeoVisu);
  PushDownShow(toProvided);
  return 1;
}

int KIVAsmPart3DView::FollowLook(const KIVModifyVisProperties& change) {
  const KIVVisPropertyType type = change.GetPropertyType();
  const int geometryType = change.GetGeometryType();
  if (!KIVPrdDevelFlags::NewGraphicProperties()) {
    if (type != KIVVisShow) return KIVExtIVisu::ModifyRep(change);
    KIVPrdShowPropertyFunctor toProvided(change.GetValues());
    PushDownShow(toProvided);
    KIVExtIVisu::ModifyRep(change);
    return 1;
  }

  KIVExtIVisu::ModifyRep(change);
  if (type != KIVVisAll) {
    ReplayOnInstances(this, change, type, geometryType);
    return 1;
  }
  for (const KIVVisPropertyType one : KIVVisTypesOf(geometryType)) {
    if (!change.GetValues().Has(one)) continue;
    const KIVModifyVisProperties part(change.GetObject(), change.GetPath(), geometryType, one,
                                      change.GetValues());
    ReplayOnInstances(this, part, one, geometryType);
  }
  return 1;
}

/// With the older graphic properties, an assembly without a shape hides by hiding its children.
void KIVAsmPart3DView::PushDownShow(KIVPrdObjectFunctorBase& toProvided) {
  const KIVIAsmGraphicProperties_var properties(this);
  if (!properties || properties->ShowsShape()) return;
  for (const KIVIProduct_var& component : PrdListChildren(this)) ShowAsStored(component);
  PrdForEachProvidedChild(GetImpl(), [&](KIVBaseUnknown* child) { (void)toProvided(child); });
}

void KIVAsmPart3DView::SetAsmGraphicAttribute(KIVRep* rep, KIVVisPropertyType type,
                                              const KIVVisPropertiesValues& values) {
  if (!rep) return;
  KIVExtIVisu::SetAsmGraphicAttribute(rep, type, values);
  int isImposed = 0;
  if ((type == KIVVisAll || type == KIVVisInheritance) &&
      SUCCEEDED(values.GetInheritance(KIVVisColor, isImposed)) && isImposed) {
    rep->SetInheritanceMode(KIVRep::ImposesColor | KIVRep::ImposesOnAllLevels);
  }
}

void KIVAsmPart3DView::SetShowGraphicAttribute(KIVRep* rep, const KIVVisPropertiesValues& values) {
  const KIVIAsmGraphicProperties_var older(this);
  if (!older || older->ShowsShape()) KIVExtIVisu::SetShowGraphicAttribute(rep, values);
}
