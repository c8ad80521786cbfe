#pragma once

#include "platform/knowledge/KIVCkeDatum.h"
#include "platform/knowledge/KIVCkeType.h"
#include "platform/knowledge/KIVIParmEvents.h"

KIV_DECLARE(KIVCkeParm)
KIV_DECLARE(KIVISpecObject)

/// What bound, stored and volatile parameters share: conversions, names and events. They differ in
/// where the value is kept.
class KIVCkeParm : public KIVICkeParm, public KIVIParmEvents {
  KIV_CLASS(KIVCkeParm)

 public:
  struct EventNames {
    KIVString value = "KIVParmValueChanged", rename = "KIVParmRenamed", remove = "KIVParmRemoved";
  };

  /// The attribute that holds the value; both members are empty for a value in memory.
  struct Place {
    KIVISpecAttrAccess_var feature;
    KIVISpecAttrKey* key = nullptr;
  };

  /// The parameter as this class; empty for a parameter that another library made.
  static KIVCkeParm_var Of(const KIVBaseUnknown* parameter);

  KIVBaseUnknown_var AsObject() override;
  KIVUnicodeString AsString() override;
  int AsInteger() override;
  double AsReal() override;

  KIVUnicodeString RelativeName(const KIVIParmPublisher_var& publisher) override;
  KIVICkeType_var Type() override;
  KIVIValue_var Value() override;
  HRESULT Valuate(const KIVUnicodeString& text) override { return Assign(text); }
  HRESULT Valuate(int value) override { return Assign(value); }
  HRESULT Valuate(double value) override { return Assign(value); }
  HRESULT Valuate(const KIVIValue_var& value) override;
  void PrepareValuation() override {}
  void SetAccessMode(int mode) override { m_accessMode = mode; }
  int GetAccessMode() override { return m_accessMode; }
  KIVBaseUnknown_var Driver() override;
  HRESULT SetDriver(const KIVBaseUnknown_var& driver) override;

  KIVBaseUnknown* GetPublisher() override { return GetImpl(); }
  const char* GetRemoveEvent() override { return Events().remove.c_str(); }
  const char* GetValueChangedEvent() override { return Events().value.c_str(); }
  const char* GetRenameEvent() override { return Events().rename.c_str(); }
  void SwitchEvents(int on) override { m_isSilent = !on; }

  virtual Place GetPlace() = 0;
  /// The feature that holds the attribute of a bound parameter, or that owns a stored one.
  virtual KIVISpecObject_var GetFather() = 0;
  /// A number that grows with each value written.
  virtual int GetValueStamp();

  /// Converts the datum to the parameter's type, writes it and raises the value event.
  HRESULT Assign(const KIVCkeDatum& datum);
  /// Tells the subscribers of an event, unless SwitchEvents has turned events off.
  void Raise(const char* event, bool changed = true, bool hadValue = true);

 protected:
  virtual KIVCkeType& GetType() = 0;
  virtual const EventNames& Events();
  /// These two read and write the value. In this class, it is that of the attribute that `GetPlace`
  /// gives.
  virtual KIVCkeDatum Read();
  virtual HRESULT Write(const KIVCkeDatum& datum);

 private:
  int m_accessMode = 0;
  bool m_isSilent = false;
};

/// Makes a parameter in memory, without a value.
KIVCkeParm_var KIVCkeNewVolatileParm(KIVCkeType& type, const KIVUnicodeString& name);
