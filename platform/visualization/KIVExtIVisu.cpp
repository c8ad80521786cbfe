/*
 * Keeps the graphic representation of an object in step with the object. Show and Rebuild make one
 * through BuildWithLook, which calls BuildRep and then applies the stored properties; Hold puts it
 * in place of the former one. ModifyRep turns each notification into a rebuild, a change of look,
 * or a change of the bag's children. Path methods descend from view to view through the bags. Each
 * change of m_rep goes through Hold, which keeps the back pointer m_view and the count
 * KIVModelAudience in agreement with it.
 */
#include "platform/visualization/KIVExtIVisu.h"

#include <memory>

#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVModelAudience.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVVisManager.h"

KIV_DEFINE_CLASS(KIVExtIVisu, KIVBaseUnknown, KIVDataExtension)

namespace {

KIV3DBagRep* AsBag(KIVRep* rep) { return KIVDownCast<KIV3DBagRep>(rep); }

// The view of an object that is shown, else null. Makes no view for an object that was never drawn.
KIVExtIVisu* ShownView(const KIVBaseUnknown* object) {
  auto* const view = KIVDownCast<KIVExtIVisu>(KIVI3DGeoVisu_var::Existing(object).Get());
  return view && view->GiveRep() ? view : nullptr;
}

KIVRep* Draw(KIVBaseUnknown* object) {
  KIVVisManager* const manager = KIVVisManager::GetVisManager();
  return manager ? manager->BuildRep(KIVModelIdentificator(object)) : nullptr;
}

// The view of the first element of the path whose representation lies in the bag.
KIVExtIVisu* NextShownInPath(const KIVPathElement& model, const KIV3DBagRep& bag) {
  for (const KIVBaseUnknown_var& element : model) {
    KIVExtIVisu* const view = ShownView(element);
    // Elements whose representation is not a direct child of this bag, such as those above it in
    // the path, are passed over.
    if (view && bag.HasChild(*view->GiveRep())) return view;
  }
  return nullptr;
}

// Finds a child of the bag that is not in the path, although an object that it draws is. Such a
// child is the representation feature between a product and its shape.
KIVExtIVisu* SkippedByPath(const KIVPathElement& model, const KIV3DBagRep& bag) {
  for (const KIVBaseUnknown_var& element : model) {
    KIVExtIVisu* const view = ShownView(element);
    const KIVRep* const between = view ? bag.FindChildHolding(*view->GiveRep()) : nullptr;
    if (between) return ShownView(between->GetModelObject());
  }
  return nullptr;
}

// Puts a changed property into the look of `rep`. When `change` has no value for `type`, the
// property is removed, as after an undo.
void TakeLook(KIVRep& rep, const KIVVisPropertiesValues& change, KIVVisPropertyType type,
              int geometryType) {
  KIVVisPropertiesValues look = rep.GetValues();
  // Take fails when the change holds no value for the type. The look is then put together again
  // from all other types, which leaves out just this one.
  if (!look.Take(change, type, geometryType) && type != KIVVisAll) {
    look = {};
    for (int other = 0; other < KIVVisAll; ++other) {
      if (other != type) look.Take(rep.GetValues(), KIVVisPropertyType{other}, geometryType);
    }
  }
  rep.SetValues(look);
}

}  // namespace

// Without this, the representation could outlive the view in some bag with m_view pointing to a
// destroyed object.
KIVExtIVisu::~KIVExtIVisu() { Hold(nullptr); }

KIVExtIVisu* KIVExtIVisu::Of(const KIVBaseUnknown* object) {
  return KIVDownCast<KIVExtIVisu>(KIVI3DGeoVisu_var(object).Get());
}

KIVRep* KIVExtIVisu::BuildRep() {
  auto bag = KIVNew<KIV3DBagRep>();
  if (const std::unique_ptr<KIVListPtrKIVBaseUnknown> children{GetChildrenList()}) {
    for (KIVBaseUnknown* const child : *children) bag->AddChild(Draw(child));
  }
  // The reference passes to the caller; BuildWithLook adopts it.
  return bag.Detach();
}

KIVListPtrKIVBaseUnknown* KIVExtIVisu::GetChildrenList() { return new KIVListPtrKIVBaseUnknown; }

int KIVExtIVisu::ModifyRep(const KIVNotification& notification) {
  if (!m_rep) return 0;
  if (const auto* const created = dynamic_cast<const KIVCreate*>(&notification)) {
    if (!IsEqual(created->GetFather())) return 0;
    // A new child is only added to the bag. An object that is reported as its own father is drawn
    // anew instead.
    if (!IsEqual(created->GetObject())) return AddChildRep(created->GetObject());
    Rebuild();
  } else if (const auto* const modified = dynamic_cast<const KIVModify*>(&notification)) {
    // The view is that of the modified object, which need not be this one.
    KIVExtIVisu* const view = ShownView(modified->GetObject());
    if (!view || modified->GetWhat() != IID_KIVBaseUnknown) return 0;
    view->Rebuild();
  } else if (const auto* const deleted = dynamic_cast<const KIVDelete*>(&notification)) {
    IsEqual(deleted->GetObject()) ? UnreferenceRep() : RemoveChildRep(deleted->GetObject());
  } else if (const auto* const show = dynamic_cast<const KIVModifyShowAttribut*>(&notification)) {
    KIVVisPropertiesValues values;
    values.SetShowAttr(show->GetShowAttribut());
    SetShowGraphicAttribute(m_rep, values);
  } else if (const auto* const look = dynamic_cast<const KIVModifyVisProperties*>(&notification)) {
    ApplyLook(m_rep, look->GetValues(), look->GetPropertyType(), look->GetGeometryType());
  } else {
    return 0;
  }
  return 1;
}

void KIVExtIVisu::UnreferenceRep() { Hold(nullptr); }

void KIVExtIVisu::UnreferenceIfUnused() {
  // After removal from one bag the representation may still lie in another, and must then stay.
  if (m_rep && m_rep->GetNbParents() == 0) UnreferenceRep();
}

HRESULT KIVExtIVisu::BuildRepPath(const KIVPathElement& model, KIVRepPath& path) {
  if (!m_rep) return E_FAIL;
  path.AddRep(m_rep);
  const KIV3DBagRep* const bag = AsBag(m_rep);
  // The descent ends at the leaf of the path or at a representation that can have no children.
  if (!bag || IsEqual(model.GetLeafElement())) return S_OK;
  // A direct match is preferred; only without one is a child looked for that the path leaves out.
  // If both fail, the path ends here and still counts as built.
  KIVExtIVisu* next = NextShownInPath(model, *bag);
  if (!next) next = SkippedByPath(model, *bag);
  return next ? next->BuildRepPath(model, path) : S_OK;
}

HRESULT KIVExtIVisu::BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) {
  for (const KIVBaseUnknown_var& element : selected) {
    if (KIVExtIVisu* const top = ShownView(element)) return top->BuildRepPath(selected, path);
  }
  return E_FAIL;
}

HRESULT KIVExtIVisu::DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) {
  // The search runs from the far end of the pick towards its start, and reaches 0 when this
  // representation is not in it.
  int position = pick.GetSize();
  while (position > 0 && pick.GetRep(position) != m_rep.Get()) --position;
  if (position == 0) return E_FAIL;
  model.AddChildElement(this);
  // Representations without a view are skipped. For a pick A, x, B where x has no view, A adds its
  // object, passes over position 2 and lets the view of B add the next one.
  while (const KIVRep* const below = pick.GetRep(++position)) {
    if (below->m_view) return below->m_view->DecodeGraphic(pick, model);
  }
  return S_OK;
}

void KIVExtIVisu::SetAsmGraphicAttribute(KIVRep* rep, KIVVisPropertyType type,
                                         const KIVVisPropertiesValues& values) {
  if (!rep) return;
  TakeLook(*rep, values, type, KIVVisLook);
  int imposed = 0;
  const bool isKnown = SUCCEEDED(rep->GetValues().GetInheritance(KIVVisColor, imposed));
  // The mode is only ever cleared here: when the look says that colour inheritance is 0, or when
  // the inheritance property itself was changed or removed and no imposed value remains.
  if (!imposed && (isKnown || type == KIVVisInheritance)) rep->m_inheritanceMode = 0;
}

void KIVExtIVisu::SetShowGraphicAttribute(KIVRep* rep, const KIVVisPropertiesValues& values) {
  if (rep) TakeLook(*rep, values, KIVVisShow, KIVVisGlobal);
}

HRESULT KIVExtIVisu::ChangeComponentState(int from, int to, const void* context) {
  if (to != KIVComponentLive) UnreferenceRep();
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

KIVRep* KIVExtIVisu::Show() {
  // An object that is met again below itself while it is being drawn gets no representation, which
  // ends the recursion.
  if (m_building) return nullptr;
  if (!m_rep && !IsNull()) Hold(BuildWithLook());
  return m_rep;
}

void KIVExtIVisu::Rebuild() {
  if (m_rep && !m_building) Hold(BuildWithLook());
}

KIVRep_var KIVExtIVisu::BuildWithLook() {
  // The mark stays set while the children are drawn, so Show and Rebuild do nothing for this
  // object meanwhile.
  const KIVScopedValue building(m_building, true);
  KIVRep_var rep = KIVRep_var::Adopt(BuildRep());
  // A null representation leaves the properties null too, and the next line returns.
  const KIVIVisProperties_var properties(rep ? this : nullptr);
  if (!properties || !properties->MaySetAny()) return rep;
  for (const int geometryType : {KIVVisGlobal, KIVVisLook}) {
    KIVVisPropertiesValues values;
    if (properties->GetPropertiesAtt(values, KIVVisAll, geometryType) == S_OK) {
      ApplyLook(rep, values, KIVVisAll, geometryType);
    }
  }
  return rep;
}

void KIVExtIVisu::ApplyLook(KIVRep* rep, const KIVVisPropertiesValues& values,
                            KIVVisPropertyType type, int geometryType) {
  if (type == KIVVisAll && geometryType == KIVVisGlobal) {
    // The global properties are applied one by one because visibility has a setter of its own. The
    // nested call has a single type and so does not come back to this branch.
    for (const KIVVisPropertyType one : KIVVisTypesOf(geometryType)) {
      if (values.Has(one)) ApplyLook(rep, values, one, geometryType);
    }
  } else if (type == KIVVisShow) {
    SetShowGraphicAttribute(rep, values);
  } else {
    SetAsmGraphicAttribute(rep, type, values);
  }
}

void KIVExtIVisu::Hold(const KIVRep_var& fresh) {
  if (fresh == m_rep.Get()) return;
  // Replacing a representation raises and lowers the audience by one, so it stays equal; a first
  // one adds 1 and a release takes 1 away.
  const KIVPin<KIVRep> old = std::exchange(m_rep, KIVPin(fresh.Get()));
  if (m_rep) {
    m_rep->m_view = this;
    ++KIVModelAudience;
  }
  if (!old) return;
  old->m_view = nullptr;
  --KIVModelAudience;
  // The new representation takes the old one's place in the bags before the old one is dissolved.
  // Children that were reused already lie in the new bag by then, so they keep a parent and
  // survive.
  KIV3DBagRep::ReplaceEverywhere(*old, m_rep);
  Dissolve(*old);
}

void KIVExtIVisu::Dissolve(KIVRep& unused) {
  KIV3DBagRep* const bag = AsBag(&unused);
  // The first child is taken each time, since every pass removes it from the bag.
  while (const KIVRep_var child = bag ? bag->GetChild(1) : nullptr) {
    bag->RemoveChild(child);
    if (child->GetNbParents() != 0) continue;
    // A child with a view is released through that view, so that its m_rep is cleared as well; one
    // without a view is taken apart directly.
    child->m_view ? child->m_view->UnreferenceRep() : Dissolve(*child);
  }
}

bool KIVExtIVisu::AddChildRep(KIVBaseUnknown* child) {
  if (!AsBag(m_rep)) return false;
  KIVRep* const childRep = Draw(child);
  // `m_rep` is read again: drawing the child may have drawn this object anew.
  if (KIV3DBagRep* const bag = AsBag(m_rep)) bag->AddChild(childRep);
  return true;
}

void KIVExtIVisu::RemoveChildRep(KIVBaseUnknown* child) {
  KIVExtIVisu* const view = ShownView(child);
  if (!view) return;
  if (KIV3DBagRep* const bag = AsBag(m_rep)) bag->RemoveChild(view->m_rep);
  // The child must have left this bag first, or it would still count a parent and be kept.
  view->UnreferenceIfUnused();
}
