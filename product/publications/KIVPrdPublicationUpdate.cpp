#include "product/publications/KIVPrdPublicationUpdate.h"

#include "platform/document/KIVNoLoadScope.h"
#include "platform/exchange/KIVOtherApplications.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/system/KIVSessionState.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdProxyCounting.h"
#include "product/publications/PrdPathPlaces.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublicationPaths.h"

KIV_DEFINE_CLASS(KIVPrdPublicationUpdate, KIVPrdRelayUserUpdate, KIVDataExtension, "PUBLISHING")
KIV_TIE(KIVISpecObject, KIVPrdPublicationUpdate)
KIV_TIE(KIVISpecUpdate, KIVPrdPublicationUpdate)
KIV_TIE(KIVIPrsLateDependencies, KIVPrdPublicationUpdate)

namespace {

constexpr int kInSession = 2;  // a read mode: loads nothing

enum class Stamp { Same, FirstSeen, Changed };

/// Stores the parameter's update stamp in the reference publication, and tells whether it has
/// changed. When an open finds a change, the stamp is stored only by the next update, so a user who
/// just looks at the document has nothing to save.
Stamp NoteStamp(const KIVISpecObject_var& publication, const KIVISpecObject_var& parameter) {
  const KIVISpecObject_var holder = parameter ? PrdReferencePublication(publication) : nullptr;
  if (!holder) return Stamp::Same;
  const PrdSeenStamps present{PrdStamp::OfUpdate(parameter)}, known = PrdSeenStamps::Of(holder);
  if (present.Fit(known)) return Stamp::Same;
  if (!known.IsEmpty() && KIVSpecUpkeepScope::IsOpen()) return Stamp::Changed;
  if (FAILED(present.StoreIn(holder))) return Stamp::Same;
  return known.IsEmpty() ? Stamp::FirstSeen : Stamp::Changed;
}

KIVICkeParm_var ParameterOf(KIVNotification* notification) {
  const auto* const ofParameter = dynamic_cast<KIVParmNotification*>(notification);
  return ofParameter ? ofParameter->GetInterfaceObject() : nullptr;
}

KIVIPartGraph_var ActivePartGraph() {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  return editor ? editor->GetUIActiveObject().GetLeafElement() : nullptr;
}

}  // namespace

KIVPrdPublicationUpdate_var KIVPrdPublicationUpdate::Of(const KIVBaseUnknown* publication) {
  return KIVISpecUpdate_var(publication);
}

unsigned char KIVPrdPublicationUpdate::IsUpToDate(const KIVBaseUnknown_var&) {
  if (m_isTesting) return 1;
  const KIVScopedValue testing(m_isTesting, true);
  if (!std::exchange(m_wasAsked, true)) {
    const KIVISpecAttrAccess_var attributes(this);
    const KIVIProxyObject_var proxy =
        attributes->GetObject(PrdValuedKey(attributes, kPrdTargetProxy), 0, kInSession);
    if (proxy) (void)proxy->IsSynchronized();
    // The publication of which this is a copy may lie in a file that was not saved since its last
    // update. When it finds that out, it puts all out of date that follow a copy by then.
    const KIVISpecObject_var element = KIVSpecCopies::IsCopy(this) ? GetReference() : nullptr;
    if (element) (void)element->IsUpToDate();
  }
  return KIVPrdRelayUserUpdate::IsUpToDate();
}

int KIVPrdPublicationUpdate::Update(const KIVBaseUnknown_var& domain) {
  NoteStamp(this, KIVICkeParm_var(PrdTechnoTargetOf(this)));
  if (m_isUpdating) return 0;
  const KIVScopedValue updating(m_isUpdating, true);
  if (IsUpToDate(domain)) return 0;

  const int before = GetUpdateStamp();
  const int result = KIVPrdRelayUserUpdate::Update(domain);
  if (GetUpdateStamp() != before) PrdLogChange(this, this, PdmUpdate);
  return result;
}

// The products and parameters that put the publication out of date

void KIVPrdPublicationUpdate::GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers,
                                           KIVBaseUnknown_var& relay, int& index) {
  (void)GetModifiersHR(modifiers, relay, index);
}

HRESULT KIVPrdPublicationUpdate::GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                                KIVBaseUnknown_var& relay, int&) {
  const KIVISpecAttrAccess_var attributes(this);
  if (attributes->HasValue(kPrdKeys.PUBLISHING_Etiquette)) {
    return ListPathModifiers(modifiers, relay);
  }
  if (attributes->HasValue(kPrdKeys.PUBLISHING_Pointage) ||
      KIVSpecLeadsNowhere(this, kPrdKeys.PUBLISHING_Pointage)) {
    relay = attributes->GetObject(kPrdKeys.PUBLISHING_Pointage);  // tells of changed geometry
    return ListConnectorModifiers(relay, modifiers);
  }
  const KIVPrdPublicationUpdate_var stored = Of(PrdReferencePublication(this));
  if (!stored) return E_FAIL;
  const bool isToCompare = std::exchange(stored->m_isToCompare, false);
  if (isToCompare || !stored->IsFollowing()) stored->FollowParameter();
  const KIVNoLoadScope noLoad;
  return !HasTarget() || PrdTechnoTargetOf(stored) ? S_OK : E_FAIL;
}

HRESULT KIVPrdPublicationUpdate::ListPathModifiers(KIVListValKIVBaseUnknown_var*& modifiers,
                                                   KIVBaseUnknown_var& relay) {
  KIVIProduct_var product = GetFather();
  KIVUnicodeString path = KIVISpecAttrAccess_var(this)->GetString(kPrdKeys.PUBLISHING_Etiquette);
  KIVUnicodeString lowerName;
  int depth = 0;
  if (!FromNameToPath(product, path, modifiers, lowerName, depth)) return E_FAIL;

  const KIVIProduct_var last = (*modifiers)[modifiers->Size()];
  // While the last component is switched off or not loaded, its changes are not noticed. They are
  // found by a comparison when it is back.
  if (!KIVIPrdGhost_var(last)->IsActiveInStructure() || !last->GetReferenceProduct()) return E_FAIL;
  relay = PrdPublicationToWatch(last, lowerName);
  return relay ? S_OK : E_FAIL;
}

HRESULT KIVPrdPublicationUpdate::ListConnectorModifiers(const KIVIConnector_var& connector,
                                                        KIVListValKIVBaseUnknown_var*& modifiers) {
  if (!connector) return E_FAIL;
  const KIVBaseUnknown* const publisher = KIVSpecStructure::FatherOf(this);
  KIVIProduct_var product = connector->GiveAssociatedConnectable();
  // The product is switched off or not loaded.
  if (!product || !connector->GiveReferenceObject()) return E_FAIL;
  for (; product && product != publisher; product = product->GetFatherProduct()) {
    PrdListAt(modifiers).Insert(1, product);
  }
  return S_OK;
}

bool KIVPrdPublicationUpdate::HasLostTarget() {
  const KIVISpecAttrAccess_var attributes(this);
  if (attributes->HasValue(kPrdKeys.PUBLISHING_Etiquette)) {
    const KIVUnicodeString path = attributes->GetString(kPrdKeys.PUBLISHING_Etiquette);
    return PrdPathReach::Of(GetFather(), path).IsFinal();
  }
  if (const KIVISpecObject_var stored = PrdReferencePublication(this)) {
    const KIVUnicodeString names = PrdInstanceSteps(PrdTechnoPathOf(stored)).names;
    if (!names.IsEmpty()) return PrdPathReach::Of(GetFather(), names + "target").IsFinal();
  }
  return PrdHasLostTarget(attributes, kPrdKeys.PUBLISHING_Pointage);
}

bool KIVPrdPublicationUpdate::HasTarget() {
  const KIVISpecAttrAccess_var attributes(this);
  if (attributes->HasValue(kPrdKeys.PUBLISHING_Etiquette) ||
      attributes->HasValue(kPrdKeys.PUBLISHING_Pointage)) {
    return true;
  }
  const KIVISpecAttrAccess_var stored(PrdReferencePublication(this));
  return !stored || PrdValuedKey(stored, kPrdTechnoTarget);
}

void KIVPrdPublicationUpdate::ForgetTarget() {
  ResetForUpdate();
  if (!m_followed) return;
  Unsubscribe();
  RedrawPointingObjects();
}

// A published parameter

/// Whether the parameter that this publication listens to still exists. False after its document
/// was unloaded.
bool KIVPrdPublicationUpdate::IsFollowing() const { return m_followed && !m_followed->IsNull(); }

void KIVPrdPublicationUpdate::Unsubscribe() {
  for (const int id : std::exchange(m_subscriptions, {})) RemoveCallback(this, nullptr, id);
  m_followed = nullptr;
}

void KIVPrdPublicationUpdate::FollowParameter() {
  if (!PrdValuedKey(this, kPrdTechnoTarget)) return;
  const KIVISpecObject_var stored = PrdReferencePublication(this);
  if (stored != this) {
    if (const KIVPrdPublicationUpdate_var listener = Of(stored)) listener->FollowParameter();
    return;
  }
  const KIVICkeParm_var parameter = PrdTechnoTargetOf(this);
  if (!parameter) return;

  const bool isNew = parameter != m_followed;
  const bool isAnother = isNew && IsFollowing();
  // An undo or redo only restores stored values. Nothing new may be written meanwhile.
  const bool isReplay = KIVSpecGetUndoRedoMode() != 0;
  if (isAnother) ResetForUpdate();
  if (isNew) {
    // The publication needs a proxy of a parameter in another document. Files of older versions
    // have none, and a publication that was moved into another document had none before.
    const KIVISpecAttrAccess_var values(this);
    const KIVIProxyObject_var proxy =
        values->GetObject(PrdValuedKey(values, kPrdTargetProxy), 0, kInSession);
    const bool isForeign = PrdDocumentOf(parameter) != PrdDocumentOf(this);
    if (isForeign && (isAnother || !proxy) && !isReplay) PrdKeepParameter(this, parameter);
    ListenTo(parameter);
  }
  // The parameter may have changed while its document was closed or the publication did not listen.
  m_isToCompare = isReplay;
  if (!isReplay && (NoteStamp(this, parameter) == Stamp::Changed || isAnother)) PropagateChange();
  if (isNew) RedrawPointingObjects();
}

void KIVPrdPublicationUpdate::ListenTo(const KIVICkeParm_var& parameter) {
  Unsubscribe();
  m_followed = parameter;
  const KIVIParmEvents_var events = parameter;
  if (!events) return;
  using Me = KIVPrdPublicationUpdate;
  KIVBaseUnknown* const source = events->GetPublisher();
  m_subscriptions = {
      AddCallback(this, source, events->GetValueChangedEvent(), &Me::OnValueChanged),
      AddCallback(this, parameter, KIVSpecNewEvents::UpdateStampEvent(), &Me::OnValueChanged),
      AddCallback(this, source, events->GetRemoveEvent(), &Me::OnParameterRemoved),
      AddCallback(this, source, events->GetRenameEvent(), &Me::OnParameterRenamed)};
}

void KIVPrdPublicationUpdate::RedrawPointingObjects() {
  PrdForEachInstance(this, [](const KIVBaseUnknown_var& publication) {
    for (const KIVBaseUnknown_var& object : PrdListPointing(publication)) PrdRedraw(object);
  });
}

void KIVPrdPublicationUpdate::PropagateChange() {
  PrdForEachInstance(this, [](const KIVBaseUnknown_var& publication) {
    KIVISpecObject_var(publication)->SetUpToDate(0);
    for (const KIVBaseUnknown_var& object : PrdListPointing(publication)) {
      if (const KIVICstChanged_var user = object) user->OnGeometryChanged(nullptr, nullptr);
    }
  });
}

// The subscriptions outlast the removal of the publication and of the parameter, since undo may
// bring either back.

void KIVPrdPublicationUpdate::OnValueChanged(const char*, void*, KIVNotification*, void*, int) {
  if (IsNull()) return;
  PrdLogChange(this, this, PdmUpdate);
  PropagateChange();
  // Stores the parameter's new stamp. While the part is not loaded, no stamp is stored, and the
  // parameter counts as changed when the part is back.
  Update();
}

void KIVPrdPublicationUpdate::OnParameterRemoved(const char*, void*, KIVNotification*, void*, int) {
  if (IsNull()) return;
  // When the part is replaced, its parameters are removed, but the path leads to the new part and
  // stays.
  if (PrdWhatStandsAt(this, m_followed) != PrdAtTechnoTarget::ItsPart) return;
  const KIVISpecAttrAccess_var attributes(this);
  PrdUnsetIfValued(attributes, kPrdTechnoTarget);
  if (KIVISpecAttrKey* const proxy = PrdValuedKey(attributes, kPrdTargetProxy)) {
    (void)ReleaseAProxy(attributes, proxy, 0);
    (void)attributes->Unset(proxy);
  }
  if (const KIVIPartGraph_var graph = ActivePartGraph()) {
    graph->Refresh();
  } else {
    PrdRecordRedraw(this);
    PrdRedrawPublication(this);
  }
  SetUpToDate(0);
  Update();
  PrdSeenStamps::RemoveFrom(this);
  // Also makes an undo follow the path: the publication may have another target by then.
  PrdFollowPath(this);
  PrdLogChange(this, this, PdmUpdate);
}

void KIVPrdPublicationUpdate::OnParameterRenamed(const char*, void*, KIVNotification* notification,
                                                 void*, int) {
  const KIVICkeParm_var parameter = ParameterOf(notification);
  if (IsNull() || !parameter) return;
  if (PrdWhatStandsAt(this, m_followed) == PrdAtTechnoTarget::AnotherPart) return;
  if (!PrdValuedKey(this, kPrdTargetProxy)) PrdKeepParameter(this, parameter);  // older data
  // When the new name cannot stand in a path, the path keeps the former one.
  const KIVUnicodeString path = PrdWithParameterName(PrdTechnoPathOf(this), parameter, GetFather());
  if (!path.IsEmpty()) {
    (void)KIVISpecAttrTechno_var(this)->SetPath(PrdValuedKey(this, kPrdTechnoTarget), path);
  }
  SetUpToDate(0);
  Update();
  PrdLogChange(this, this, PdmUpdate);
}
