#pragma once

#include "platform/system/KIVCallbacks.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdUpdateListener)
class KIVTime;

/// Watches the changes of structure and marks as up to date the products that need no real update.
/// Also keeps the update links of the product that the user works in.
class KIVPrdUpdateListener : public KIVEventSubscriber {
  KIV_CLASS(KIVPrdUpdateListener)

 public:
  /// Start and stop listening to the root event dispatcher.
  void PutCBOnProductEvents();
  void RemoveCBOnProductEvents();

  /// Bracket an open by the data-management system, during which the listener sleeps.
  void SendBeginOpenYUFNotif();
  void SendEndOpenYUFNotif(KIVDocument* document);

  /// The stamp that the instance gets at the end of that open; the first one given counts.
  void AddPartInstanceTS(KIVIProduct* instance, const KIVTime& stamp);

  /// True when the feature is up to date, or could be marked so because everything below it is.
  bool CheckUpdate(KIVISpecObject* feature);

  /// A reference that is out of date stays so, whatever CheckUpdate finds, until it is unlocked.
  void LockRefForUpdate(KIVIProduct* reference);
  void UnlockRefForUpdate(KIVIProduct* reference);

  /// Opens the scope of an update: the references of everything below the product. 1 when this call
  /// opened it; that caller closes it with CleanUpdateScope.
  int GetUpdateScope(const KIVIProduct_var& product);
  void CleanUpdateScope();

  /// Whether the feature lies in the scope.
  bool MustBeUpdated(const KIVISpecObject_var& feature);
};

/// The session's listener, with a reference.
KIVPrdUpdateListener* KIVPrdGetUpdateListener();
