/*
 * Reacts to session events so that light updates happen when a structure has changed or a document
 * was opened. Product events collect changed references in m_changed, and the end of the dispatch
 * checks the roots above them in one go. During an open the listener can sleep, and the opened
 * document is then checked as a whole. All checks share m_locked, the references that must wait
 * for a full update. Apart from this, the editor callbacks move the update links to the product
 * that the user works in, and a scope tells an update which products belong to it.
 */
#include "product/update/KIVPrdUpdateListener.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVTime.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdPartInstanceTSAssociation.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/update/KIVPrdLightUpdate.h"
#include "product/update/KIVPrdUpdateServices.h"

namespace {

using ProductSet = std::unordered_set<KIVIProduct_var>;

struct SessionListener {
  const KIVPrdUpdateListener_var listener = KIVNew<KIVPrdUpdateListener>();
};

// All of these reach OnProductEvent. An event without a branch of its own there, such as the two
// for connections, counts as a change of its product.
constexpr const char* kProductEvents[] = {"KIVPrdConnectionAddedNotification",
                                          "KIVPrdConnectionRemovedNotification",
                                          "KIVPrdProductAddedNotification",
                                          "KIVPrdProductRemovedNotification",
                                          "KIVPrdMultiImportNotif",
                                          "KIVPrdUpdateNotification"};

/// Appends the references that contain this one and are not components themselves. Appends this one
/// when it is no component.
void PrdCollectRootsToCheck(const KIVIProduct_var& reference, ProductSet& seen,
                            std::vector<KIVIProduct_var>& roots) {
  // Stops at a reference met before, by another path or because references contain each other.
  // With a bolt twice in A, A in Car and Car in nothing, A is entered once and Car is the only
  // root.
  if (reference->IsNull() || !seen.insert(reference).second) return;
  const KIVISpecObject_var feature(reference);
  if (feature->GetNumberOfInstances() == 0) return roots.push_back(reference);

  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(feature));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    const KIVIProduct_var father = KIVISpecObject_var(instance)->GetFather();
    if (father && SUCCEEDED(father->IsReference())) PrdCollectRootsToCheck(father, seen, roots);
  }
}

std::vector<KIVIProduct_var> RootsAbove(const std::vector<KIVIProduct_var>& references) {
  // Shared by all starts, so a root is appended once even when the input repeats a reference.
  ProductSet seen;
  std::vector<KIVIProduct_var> roots;
  for (const KIVIProduct_var& each : references) PrdCollectRootsToCheck(each, seen, roots);
  return roots;
}

/// Gives the instance and its own bag this time stamp. False for an instance that was removed.
bool ApplyStamp(const KIVISpecObject_var& instance, const KIVTime& stamp) {
  const time_t seconds = stamp.GetTimeInSeconds();
  if (FAILED(KIVSpecSetTimeStamp(instance, seconds))) return false;
  if (const KIVISpecObject_var bag = GetBagRepFeature(instance, KIVRep3D, 1, 0, 1)) {
    (void)KIVSpecSetTimeStamp(bag, seconds);
  }
  return true;
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdUpdateListener, KIVEventSubscriber, KIVImplementation)

KIVPrdUpdateListener* KIVPrdGetUpdateListener() {
  // Detach leaves the caller one count to release; SetPartInstanceTS does so through Adopt.
  return KIVPrdUpdateListener_var(KIVSessionState<SessionListener>().listener).Detach();
}

KIVPrdUpdateListener::KIVPrdUpdateListener() {
  KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout();
  if (!layout) return;
  AddCallback(this, layout, KIVFrmEditor::UIACTIVEOBJECT_CHANGED,
              [this](auto...) { OnUIActiveObjectChanged(); });
  AddCallback(this, layout, KIVFrmEditor::EDITOR_ACTIVATED, [this](auto, void* editor, auto...) {
    OnEditorActivated(static_cast<KIVFrmEditor*>(editor));
  });
  AddCallback(this, layout, KIVFrmEditor::EDITOR_DEACTIVATED, [this](auto, void* editor, auto...) {
    OnEditorDeactivated(static_cast<KIVFrmEditor*>(editor));
  });
}

// Changes of structure

void KIVPrdUpdateListener::PutCBOnProductEvents() {
  // Without this, a second call would register the callbacks twice.
  RemoveCBOnProductEvents();
  KIVPrdRootEventDispatcher* const dispatcher = KIVPrdGetRootEventDispatcher();
  for (const char* event : kProductEvents) {
    AddCallback(this, dispatcher, event,
                [this](auto, auto, KIVNotification* sent, auto...) { OnProductEvent(sent); });
  }
  AddCallback(this, dispatcher, "KIVPrdBeginOpenYUFNotification",
              [this](auto...) { OnSleepEvent(); });
  AddCallback(this, dispatcher, "KIVPrdEndOpenYUFNotification",
              [this](auto, auto, KIVNotification* sent, auto...) { OnWakeMeEvent(sent); });
  AddCallback(this, dispatcher, "KIVPrdEndDispatchNotification",
              [this](auto...) { OnEndDispatchEvent(); });
}

void KIVPrdUpdateListener::RemoveCBOnProductEvents() {
  RemoveCallbacksOn(this, KIVPrdGetRootEventDispatcher());
}

// Locks are set even while the listener sleeps. Changes are recorded only when it is awake, since
// the end of an open checks the whole document.
void KIVPrdUpdateListener::OnProductEvent(KIVNotification* notification) {
  if (auto* const import = dynamic_cast<KIVPrdMultiImportNotif*>(notification)) {
    if (const KIVListValKIVBaseUnknown_var* const children = import->GetNewChildren()) {
      for (const KIVBaseUnknown_var& child : *children) LockReferenceOf(child);
    }
  } else if (auto* const added = dynamic_cast<KIVPrdProductAddedNotification*>(notification)) {
    if (added->IsItAReplaceNotif()) LockReferenceOf(added->GetCreatedObject());
  } else if (auto* const removed = dynamic_cast<KIVPrdProductRemovedNotification*>(notification)) {
    if (removed->IsItAReplaceNotif()) return;
  } else if (dynamic_cast<KIVPrdUpdateNotification*>(notification)) {
    return KIVPrdProxyServices::ClearProxies();
  }
  if (!m_isAwake) return;

  const auto product = KIVIProduct_var::Adopt(GetModifiedProduct(notification));
  if (const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr) {
    // This reference was itself modified, and a lock would make the check at the end of the
    // dispatch pass it over.
    m_locked.erase(reference);
    m_changed.push_back(reference);
  }
}

void KIVPrdUpdateListener::OnEndDispatchEvent() {
  // Emptied before the check, so events that arrive during the check are collected for the next
  // dispatch.
  const std::vector<KIVIProduct_var> changed = std::exchange(m_changed, {});
  if (changed.empty()) return;

  // A check reads every component, so it is left out when it cannot change anything.
  KIVPrdLightUpdate check(m_locked, false);
  const std::vector<KIVIProduct_var> rootsWithWork = RootsAbove(check.ListPlacesWithWork());
  if (rootsWithWork.empty()) return;
  const std::vector<KIVIProduct_var> roots = RootsAbove(changed);
  // Both lists hold roots. When only Truck has work and the change was in Car, they share none,
  // and the components are not read.
  if (std::ranges::find_first_of(roots, rootsWithWork) == roots.end()) return;
  for (const KIVIProduct_var& root : roots) check.CheckUpdate(root);
}

bool KIVPrdUpdateListener::CheckUpdate(KIVISpecObject* feature) {
  // A new object each time, since KIVPrdLightUpdate keeps its answers and would not see later
  // edits.
  return KIVPrdLightUpdate(m_locked, false).CheckUpdate(feature);
}

void KIVPrdUpdateListener::LockRefForUpdate(KIVIProduct* reference) {
  // An entry for a reference that is up to date would have no effect now, but would block light
  // updates as soon as the reference went out of date for another reason.
  if (reference && !KIVPrdLightUpdate::IsItselfUpToDate(reference)) m_locked.insert(reference);
}

void KIVPrdUpdateListener::UnlockRefForUpdate(KIVIProduct* reference) { m_locked.erase(reference); }

void KIVPrdUpdateListener::LockReferenceOf(const KIVIProduct_var& product) {
  if (product) LockRefForUpdate(product->GetReferenceProduct());
}

// The scope of an update

int KIVPrdUpdateListener::GetUpdateScope(const KIVIProduct_var& product) {
  // The caller that opens the scope gets 1 and has to call CleanUpdateScope. A nested caller gets
  // 0 and works in the scope that is open; if it cleaned up, the outer update would lose its set.
  if (m_isScopeOpen) return 0;
  m_scope = PrdReferencesBelow(product);
  m_isScopeOpen = true;
  return 1;
}

void KIVPrdUpdateListener::CleanUpdateScope() {
  m_scope = ProductSet();
  m_isScopeOpen = false;
}

// Features that are no products are always in scope. Products count by their reference, so its
// instances get the same answer. After CleanUpdateScope the set is empty, and products get false.
bool KIVPrdUpdateListener::MustBeUpdated(const KIVISpecObject_var& feature) {
  if (!feature) return false;
  const KIVIProduct_var product(feature);
  return !product || m_scope.contains(product->GetReferenceProduct());
}

// An open by the data-management system

void KIVPrdUpdateListener::SendBeginOpenYUFNotif() {
  // Set before the event goes out, because OnSleepEvent reads it on delivery.
  m_isOpening = true;
  const KIVPrdLogLock noRecord;
  PrdRaise<KIVPrdBeginOpenYUFNotification>(PrdForAllInstances);
}

void KIVPrdUpdateListener::SendEndOpenYUFNotif(KIVDocument* document) {
  m_isOpening = false;
  if (document) {
    CheckOpenedDocument(document);
    // The times are set after the check, whose updates could otherwise be the last to touch the
    // instances. Without a document they wait for the next call that has one.
    for (const auto& [instance, stamp] : std::exchange(m_stamps, {})) {
      ApplyStamp(KIVISpecObject_var(instance), stamp->GetTimeStamp());
    }
  }
  const KIVPrdDispatchOff dispatchOff;
  DispatchCallbacks(KIVPrdGetRootEventDispatcher(), KIVNew<KIVPrdEndOpenYUFNotification>(document));
}

void KIVPrdUpdateListener::AddPartInstanceTS(KIVIProduct* instance, const KIVTime& stamp) {
  if (!instance) return;
  m_stamps.try_emplace(instance, KIVNew<KIVPrdPartInstanceTSAssociation>(instance, stamp));
}

// The event for the begin of an open is delivered late. When the open is over by then, the listener
// must not sleep, since no event would wake it.
void KIVPrdUpdateListener::OnSleepEvent() { m_isAwake = !m_isOpening; }

void KIVPrdUpdateListener::OnWakeMeEvent(KIVNotification* notification) {
  m_isAwake = true;
  auto* const end = dynamic_cast<KIVPrdEndOpenYUFNotification*>(notification);
  KIVDocument* document = end ? end->GetOpenedDocument() : nullptr;
  if (const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor(); editor && !document) {
    document = editor->GetDocument();
  }
  CheckOpenedDocument(document);
}

void KIVPrdUpdateListener::CheckOpenedDocument(KIVDocument* document) {
  // Forced, since an instance drawn from the cache may have no reference to compare with.
  // Unforced, it would answer false and keep the assemblies above it out of date.
  KIVPrdLightUpdate(m_locked, true).CheckUpdate(PrdGiveDocRootProduct(document));
}

// The product that the user works in

void KIVPrdUpdateListener::OnEditorActivated(KIVFrmEditor* editor) {
  if (!editor) return;
  Watch(editor);
  // A product that already has the links keeps them here; a completed change of the UI-active
  // object moves them.
  if (!m_uiActive) MoveUpdateLinksTo(editor->GetUIActiveObject().GetLeafElement());
}

// When editor B is activated before this event for A arrives, m_editor is B, and the links set for
// B must stay.
void KIVPrdUpdateListener::OnEditorDeactivated(KIVFrmEditor* editor) {
  // The next editor may be current already.
  if (m_editor.Get() != editor && KIVFrmEditor::GetCurrentEditor()) return;
  if (m_editor.Get() == editor) Watch(nullptr);
  MoveUpdateLinksTo(nullptr);
}

void KIVPrdUpdateListener::OnUIActiveObjectChanged() {
  if (!m_editor) Watch(KIVFrmEditor::GetCurrentEditor());
}

void KIVPrdUpdateListener::OnUIActiveObjectChangeCompleted() {
  Watch(KIVFrmEditor::GetCurrentEditor());
  if (!m_editor) return;
  if (KIVBaseUnknown* const product = m_editor->GetUIActiveObject().FindElement(IID_KIVIProduct)) {
    MoveUpdateLinksTo(product);
  }
}

void KIVPrdUpdateListener::Watch(KIVFrmEditor* editor) {
  // Keeps the callback single for one editor. The old callback is removed before m_editor is
  // overwritten, since it is found through that pointer.
  if (m_editor.Get() == editor) return;
  if (m_editor) RemoveCallbacksOn(this, m_editor);
  m_editor = editor;
  AddCallback(this, editor, KIVFrmEditor::UIACTIVEOBJECT_CHANGECOMPLETED,
              [this](auto...) { OnUIActiveObjectChangeCompleted(); });
}

// Removes the update links of the former product, and sets those of `product`. A product without
// components has none, which is no fault.
void KIVPrdUpdateListener::MoveUpdateLinksTo(const KIVIProduct_var& product) {
  if (product == m_uiActive) return;
  if (m_uiActive) (void)KIVPrdUpdateServices::RemoveUpdateLinks(m_uiActive);
  m_uiActive = product;
  if (product) (void)KIVPrdUpdateServices::InitUpdateLinks(product);
}

void KIVPrdServices::SetPartInstanceTS(KIVIProduct* instance, const KIVTime& stamp) {
  const KIVISpecObject_var feature(instance);
  if (!feature) return;
  try {
    const KIVISpecObject_var reference = feature->GetReference();
    // Updates only an instance that lags behind a reference that is up to date, and does so before
    // ApplyStamp, so that the given time is set last.
    if (reference && reference->IsUpToDate() && !feature->IsUpToDate()) feature->Update();
  } catch (const KIVThrownError&) {
    // A shape could not be updated, so the instance stays out of date. It still gets its time
    // stamp.
  }

  // A removed instance is not recorded. For others, the record lets SendEndOpenYUFNotif set the
  // time again after its check.
  if (ApplyStamp(feature, stamp)) {
    KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener())->AddPartInstanceTS(instance, stamp);
  }
}
