#pragma once

#include <vector>

#include "product/pointing/KIVPrdRelayUserUpdate.h"

KIV_DECLARE(KIVICkeParm)
KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVPrdPublicationUpdate)
class KIVNotification;

/// The update of a publication. The publication goes out of date when a product between the
/// publisher and the target moves, and when the lower publication or parameter that it publishes
/// changes.
class KIVPrdPublicationUpdate final : public KIVPrdRelayUserUpdate {
  KIV_CLASS(KIVPrdPublicationUpdate)

 public:
  static KIVPrdPublicationUpdate_var Of(const KIVBaseUnknown* publication);

  int Update(const KIVBaseUnknown_var& domain = nullptr) override;
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;
  void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                    int& index) override;
  HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                         int& index) override;
  bool HasLostTarget() override;
  bool HasTarget() override;

  /// Makes the reference publication listen to the parameter to which its path leads now. While the
  /// path leads to no parameter, it keeps listening to the former one.
  void FollowParameter();

  /// Stops watching the present target. The next question whether the publication is up to date
  /// starts to watch the target that it has then.
  void ForgetTarget();

 private:
  HRESULT ListPathModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay);
  HRESULT ListConnectorModifiers(const KIVIConnector_var& connector,
                                 KIVListValKIVBaseUnknown_var*& modifiers);
  bool IsFollowing() const;
  void ListenTo(const KIVICkeParm_var& parameter);
  void Unsubscribe();
  void RedrawPointingObjects();
  void PropagateChange();

  void OnValueChanged(const char*, void*, KIVNotification* notification, void*, int);
  void OnParameterRemoved(const char*, void*, KIVNotification*, void*, int);
  void OnParameterRenamed(const char*, void*, KIVNotification* notification, void*, int);

  KIVBaseUnknown_var m_followed;  // the parameter, also while it is removed or unloaded
  std::vector<int> m_subscriptions;
  bool m_wasAsked = false;
  // An undo or redo may have changed the parameter, but must not write its new stamp. So the next
  // call of GetModifiersHR compares the stamps.
  bool m_isToCompare = false;
  // Publications of damaged files can point at each other in a ring. These flags end a test or an
  // update that comes back here.
  bool m_isTesting = false;
  bool m_isUpdating = false;
};
