#include "product/clipboard/KIVPrdCCPRecord.h"

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVEnvironment.h"
#include "product/clipboard/PrdCCPInstanceData.h"
#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/object/PrdComponents.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"

namespace {

/// The instance name that the user has chosen. Empty when the name is the part number with a number
/// behind it, which a pasted product gets by itself.
KIVUnicodeString ChosenNameOf(const KIVIProduct_var& product) {
  if (SUCCEEDED(product->IsReference())) return "";
  const KIVUnicodeString name = KIVIAlias_var(product)->GetAlias();
  const KIVUnicodeString prefix = PrdNamePrefix(name);
  if (prefix.IsEmpty()) return name;
  const KIVIAlias_var reference = product->GetReferenceProduct();
  return reference && reference->GetAlias() + "." != prefix ? name : "";
}

}  // namespace

void KIVPrdCCPRecord::Shape::FindAt(const KIVIProduct_var& product) {
  const KIVIProductRep_var shapes = PrdMainBagOf(product->GetReferenceProduct());
  const bool isNamed = !name.IsEmpty() && name != "Default";
  if (shapes && isNamed) (void)shapes->GetRep(name, ofPart, /*fallback=*/0);
}

KIVUnicodeString KIVPrdCCPRecord::Shape::NameIn(const KIVIProductRep_var& bag) const {
  const KIVUnicodeString present = ofPart && !ofPart->IsNull() ? ofPart->GetName() : name;
  KIVIPrdRepresentation_var found;
  // The representation may have been renamed after the copy. A reference that was cloned into the
  // clipboard still has the name from before.
  const bool isThere = bag && bag->GetRep(present, found, /*fallback=*/0);
  return isThere ? present : PrdPresentRepName(bag, name);
}

HRESULT KIVPrdCCPRecord::ProvideRecordData(const KIVIProduct_var& source, bool isNewReference) {
  if (FAILED(KIVIMovable_var(source)->GetAbsPosition(m_position))) return E_FAIL;
  if (FAILED(KIVIProductInSession_var(source)->GetActiveShapeName(m_activeShape.name))) {
    return E_FAIL;
  }
  const KIVIPrdActivation_var activation(source);
  m_isActive = activation->IsActive();
  // While the part is not loaded, the product may have no shape to show. That does not mean that
  // the user has hidden it.
  m_isShapeActive = activation->ShapeActivated() || activation->GetShapeActivated() == 0;
  const KIVISpecAttrAccess_var bag = PrdOwnMainBagOf(source);
  if (KIVPrdRealPrivateServices::IsActivationStatePersistent(bag)) {
    m_chosenShape.emplace().name = KIVPrdRealPrivateServices::GetShapeNamePersistActivation(bag);
    m_chosenShape->FindAt(source);
  }
  const PrdShownShapes shown = KIVProductExtCalls_var(source)->GetShownShapes();
  m_isForSession = shown.IsForSession();
  if (m_isForSession) {
    m_activeShape.FindAt(source);
    m_isHiddenByChoice = shown.isHiddenByChoice && shown.representations.IsEmpty();
    for (int i = 2; i <= shown.representations.Size(); ++i) {
      const KIVIPrdRepresentation_var other = shown.representations[i];
      m_otherShapes.emplace_back(Shape{other->GetName(), nullptr}).FindAt(source);
    }
  }

  if (!isNewReference) m_instanceName = ChosenNameOf(source);
  return S_OK;
}

void KIVPrdCCPRecord::KeepPlace(const KIVIProduct_var& source, const KIVISpecObject_var& component,
                                const KIVISpecObject_var& clone) {
  m_father = PrdLasting<KIVIProduct>(component->GetFather());
  if (component != source) m_shownIn = PrdLasting(source->GetFatherProduct());
  m_place = KIVSpecSuccession::Keep(component, clone, PrdKeysOfThePart());
}

std::unique_ptr<const KIVSpecSuccession> KIVPrdCCPRecord::PlaceFor(
    const KIVISpecObject_var& pasted, const KIVIProduct_var& target) const {
  return ComesBackBelow(target) ? m_place->PassOn(pasted, ComesBackTo(target)) : nullptr;
}

HRESULT KIVPrdCCPRecord::Apply(const KIVIProduct_var& source, const KIVIProduct_var& pasted,
                               const KIVIProduct_var& target) const {
  const KIVIProduct_var shown = pasted->FindInstance(target);
  if (!shown) return E_FAIL;
  // The pasted features may store a shape that was chosen for another occurrence of the source.
  if (!m_chosenShape) {
    KIVPrdRealPrivateServices::ForgetShapeNamePersistActivation(PrdMainBagFeatureOf(shown));
  }

  const KIVIProduct_var liveSource = source && !source->IsNull() ? source : nullptr;
  if (liveSource) {
    (void)KIVPrdServices::PrdCopyVolatileData(liveSource, shown, 1, /*withGraphics=*/0);
  } else if (!m_isActive) {
    (void)KIVIPrdActivation_var(shown)->SetInactive();
  }
  // Paths contain the name, so the pasted product keeps it. Products further down have names that
  // belong to the reference of their father. A product that was cut and comes back has its name
  // already, unless another component took it.
  const bool isBack = !liveSource && PrdInstanceNameOf(pasted) == m_instanceName;
  if (!m_instanceName.IsEmpty() && !isBack &&
      pasted->GetFatherProduct() == target->GetReferenceProduct()) {
    PrdNameAfter(m_instanceName, pasted, target,
                 KIVIsEnvSet("PS_Keep_Same_Instance_Name_On_Paste"));
  }
  SoftProdCCP(shown, target);
  ActivateShape(liveSource, shown);
  if (m_contexts) m_contexts->PutBack(pasted);
  return S_OK;
}

void KIVPrdCCPRecord::SoftProdCCP(const KIVIProduct_var& shown,
                                  const KIVIProduct_var& target) const {
  if (!KIVIBlockMovable_var(shown)->IsSoft()) {
    KIVPrdConnectionServices::SmartSynchroCtorsFamily(TakeList(shown->ListDisciplines()));
  } else if (KIVIsEnvSet("PS_CCP_FlexibleInRootCtx")) {
    const KIVIBlockMovable_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(shown);
    if (first && PrdDocumentOf(first) != PrdDocumentOf(target)) first->MakeRigidAssembly(nullptr);
  }
}

void KIVPrdCCPRecord::ActivateShape(const KIVIProduct_var& source,
                                    const KIVIProduct_var& shown) const {
  if (source && KIVPSCmdAvailabilityService::IsValidProdForMultiRep(shown)) {
    (void)KIVPSPlixorServices::ActivateMultiRepsOnCCP(source, shown);
    return;
  }
  const KIVIProductInSession_var views(shown);
  KIVUnicodeString name;
  (void)views->GetActiveShapeName(name);
  const KIVIProductRep_var shapes = PrdMainBagOf(shown);
  if (!m_chosenShape && !m_isForSession) {
    const KIVProductExtCalls_var follower(shown);
    const bool follows = shown->GetReferenceProduct() && !follower->GetShownShapes().isChosen;
    if (follows) {
      // The settings may have new components show nothing.
      if (!m_activeShape.name.IsEmpty()) KIVIPrdActivation_var(shown)->SetShapeActivated();
      return follower->ShowAsOnOpen();
    }
    const bool isShown = name == m_activeShape.NameIn(shapes);
    if (isShown && (source || FAILED(shown->IsAssociatedToShape("Any")))) return;
  }

  const bool isDefault = m_isShapeActive && (m_activeShape.name.IsEmpty() || !m_isForSession);
  name = isDefault ? "Default" : m_activeShape.NameIn(shapes);
  const auto show = [&](const KIVUnicodeString& shape, bool persist) {
    KIVPrdPrivateServices::ReleaseError(views->SetActiveShapeRep(
        shape, /*redraw=*/1, /*allInstances=*/0, KIVRep3D, /*variant=*/1, persist));
  };
  const KIVUnicodeString chosen = m_chosenShape ? m_chosenShape->NameIn(shapes) : "";
  if (m_chosenShape) show(chosen, /*persist=*/true);
  if (m_chosenShape && !m_isForSession) return;
  // A shape chosen for this session counts only while none is stored for the next open.
  const KIVISpecAttrAccess_var bag = PrdMainBagFeatureOf(shown);
  KIVPrdRealPrivateServices::ForgetShapeNamePersistActivation(bag);
  show(name, /*persist=*/false);
  const KIVIPrd3DVisuRepresentations_var links(shown);
  for (const Shape& other : m_otherShapes) {
    (void)links->ActivateRepLink(other.NameIn(shapes), /*deactivateOthers=*/0);
  }
  if (m_isHiddenByChoice) (void)links->DeactivateAllLinks();
  if (m_chosenShape) {
    (void)KIVPrdRealPrivateServices::SetShapeNamePersistActivation(bag, chosen);
  }
}
