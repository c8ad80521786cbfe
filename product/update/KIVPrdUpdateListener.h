#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdPartInstanceTSAssociation)
KIV_DECLARE(KIVPrdUpdateListener)
class KIVTime;

/// Watches the changes of structure and marks as up to date the products that need no real update.
/// Also keeps the update links of the product that the user works in.
class KIVPrdUpdateListener : public KIVEventSubscriber {
  KIV_CLASS(KIVPrdUpdateListener)

 public:
  /// Also listens to the editors of the frame, when there is a frame.
  KIVPrdUpdateListener();

  /// Start and stop listening to the root event dispatcher; the host application decides when.
  /// While the listener is on, it checks the structure after each transaction that adds or removes
  /// components or connections. It calls CheckUpdate for the root products above them.
  void PutCBOnProductEvents();
  void RemoveCBOnProductEvents();

  /// Call them around an open by the data-management system. In between, the listener leaves
  /// changes of structure alone.
  void SendBeginOpenYUFNotif();
  void SendEndOpenYUFNotif(KIVDocument* document);

  /// Sets the time stamp that the instance gets at the end of the open. The first stamp counts.
  void AddPartInstanceTS(KIVIProduct* instance, const KIVTime& stamp);

  /// True when the feature is up to date. Also marks it as up to date when everything below it is.
  bool CheckUpdate(KIVISpecObject* feature);

  /// Keeps a reference out of date, whatever CheckUpdate finds, until it is unlocked.
  void LockRefForUpdate(KIVIProduct* reference);
  void UnlockRefForUpdate(KIVIProduct* reference);

  /// Call it when an update of the product begins: the references of everything below the product
  /// are the scope of the update, until CleanUpdateScope is called. Returns 1 when the caller has
  /// to call that, and 0 inside another update, whose scope stays.
  int GetUpdateScope(const KIVIProduct_var& product);
  void CleanUpdateScope();

  /// Whether the update that GetUpdateScope has opened includes the reference of this product. True
  /// for a feature that is no product.
  bool MustBeUpdated(const KIVISpecObject_var& feature);

 private:
  void OnProductEvent(KIVNotification* notification);
  void OnEndDispatchEvent();
  void OnSleepEvent();
  void OnWakeMeEvent(KIVNotification* notification);
  void CheckOpenedDocument(KIVDocument* document);
  void LockReferenceOf(const KIVIProduct_var& product);

  void OnEditorActivated(KIVFrmEditor* editor);
  void OnEditorDeactivated(KIVFrmEditor* editor);
  void OnUIActiveObjectChanged();
  void OnUIActiveObjectChangeCompleted();
  void Watch(KIVFrmEditor* editor);
  void MoveUpdateLinksTo(const KIVIProduct_var& product);

  std::unordered_set<KIVIProduct_var> m_locked;
  std::vector<KIVIProduct_var> m_changed;  ///< References, since the last end of a dispatch.
  bool m_isAwake = true;
  bool m_isOpening = false;  ///< Between SendBeginOpenYUFNotif and SendEndOpenYUFNotif.
  std::unordered_map<KIVIProduct_var, KIVPrdPartInstanceTSAssociation_var> m_stamps;

  std::unordered_set<KIVIProduct_var> m_scope;
  bool m_isScopeOpen = false;

  KIVFrmEditor_var m_editor;
  KIVIProduct_var m_uiActive;
};

/// The session's listener, with a reference.
KIVPrdUpdateListener* KIVPrdGetUpdateListener();
