#pragma once

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVCallbacks.h"

/// The events of a parameter; each comes with a `KIVParmNotification`.
///
///     AddCallback(this, events->GetPublisher(), events->GetValueChangedEvent(), &Me::OnValue);
///
/// Subscribe on `GetPublisher()`, never on the parameter. When the value lies in an attribute of a
/// feature (a *bound* parameter), that feature is the publisher, and the names of the events
/// contain that of the attribute. So a subscription needs no parameter object, and lasts as long as
/// the feature. The names stay valid until the process ends.
/// To hear of one attribute in all features, subscribe on its `KIVISpecAttrKey`; these subscribers
/// are called first.
KIV_INTERFACE(KIVIParmEvents, "")
class KIVIParmEvents : public virtual KIVBaseUnknown {
 public:
  virtual KIVBaseUnknown* GetPublisher() = 0;
  /// Sent before a stored parameter is deleted.
  virtual const char* GetRemoveEvent() = 0;
  /// Sent after each successful `Valuate`, but not when the attribute is written directly, nor by
  /// undo and redo.
  virtual const char* GetValueChangedEvent() = 0;
  /// Sent after `KIVISpecObject::SetName` has renamed the parameter, or a set that contains it.
  virtual const char* GetRenameEvent() = 0;
  /// Turns the events of this parameter off (0) and on again (1). Hold the parameter in between.
  virtual void SwitchEvents(int on) = 0;
};

class KIVParmNotification : public KIVNotification {
  KIV_CLASS(KIVParmNotification)

 public:
  KIVParmNotification(const KIVICkeParm_var& parameter, bool changed, bool hadValue)
      : m_parameter(parameter), m_changed(changed), m_hadValue(hadValue) {}

  /// The parameter that the event is about.
  KIVICkeParm_var GetInterfaceObject() const { return m_parameter; }
  /// 0 when the new value equals the old one.
  int EffectiveChange() const { return m_changed; }
  /// False when the parameter had no value before.
  bool HadValue() const { return m_hadValue; }

 private:
  KIVICkeParm_var m_parameter;
  bool m_changed;
  bool m_hadValue;
};
