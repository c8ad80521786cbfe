#pragma once

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVCallbacks.h"

/// The events of a parameter; each comes with a `KIVParmNotification`.
///
///     AddCallback(this, events->GetPublisher(), events->GetValueChangedEvent(), &Me::OnValue);
///
/// Subscribe on `GetPublisher()`, never on the parameter. For a bound parameter that is the
/// feature, with event names of the attribute's own, so that a subscription needs no parameter
/// object and lasts as long as the feature. The names stay valid until the process ends.
/// To hear one attribute of all features, subscribe on its `KIVISpecAttrKey`, which is told first.
KIV_INTERFACE(KIVIParmEvents, "")
class KIVIParmEvents : public virtual KIVBaseUnknown {
 public:
  virtual KIVBaseUnknown* GetPublisher() = 0;
  /// Before a stored parameter is deleted.
  virtual const char* GetRemoveEvent() = 0;
  /// After each successful `Valuate`. A direct write of the attribute, undo and redo raise none.
  virtual const char* GetValueChangedEvent() = 0;
  /// After `KIVISpecObject::SetName` gave the parameter, or a set around it, another name.
  virtual const char* GetRenameEvent() = 0;
  /// 0: the parameter tells nobody until 1 is given. Hold the parameter in between.
  virtual void SwitchEvents(int on) = 0;
};

class KIVParmNotification : public KIVNotification {
  KIV_CLASS(KIVParmNotification)

 public:
  KIVParmNotification(const KIVICkeParm_var& parameter, bool changed, bool hadValue)
      : parameter_(parameter), changed_(changed), hadValue_(hadValue) {}

  /// The parameter concerned.
  KIVICkeParm_var GetInterfaceObject() const { return parameter_; }
  /// 0 when the value written is the one that it had before.
  int EffectiveChange() const { return changed_; }
  /// False when it was unset before.
  bool HadValue() const { return hadValue_; }

 private:
  KIVICkeParm_var parameter_;
  bool changed_;
  bool hadValue_;
};
