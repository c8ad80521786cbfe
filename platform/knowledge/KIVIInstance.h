#pragma once

#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVIValue.h"

KIV_DECLARE(KIVICkeSignature)

/// An object as an instance of a knowledge type: attributes by name, and events.
KIV_INTERFACE(KIVIInstance, "")
class KIVIInstance : public virtual KIVBaseUnknown {
 public:
  /// May be empty.
  virtual KIVIType_var Type() const = 0;
  /// Appends the type, then its super types, then types that others add.
  virtual HRESULT ListSupportedTypes(KIVListValKIVIType_var& types) = 0;
  /// The instance holds a reference on the listener. E_POINTER for null.
  virtual HRESULT AddInstanceListener(KIVIInstanceListener* listener) = 0;
  /// E_FAIL when it does not listen.
  virtual HRESULT RemoveInstanceListener(KIVIInstanceListener* listener) = 0;
  /// Tells the listeners of the instance and of its supported types, each once.
  virtual HRESULT AdviseAttributeChanged(const KIVUnicodeString& name,
                                         const KIVIValue_var& value) = 0;
  /// Writes an attribute and advises the change, also when the value stays the same.
  virtual HRESULT SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) = 0;
  /// Empty when there is none.
  virtual KIVIValue_var GetValue(const KIVUnicodeString& name) = 0;
  /// The father feature, or empty.
  virtual KIVBaseUnknown_var GetOwner() = 0;
  /// Raises an event: tells the same listeners, each once, and then answers the first failure that
  /// one of them gave.
  virtual HRESULT AdviseSpecificEvent(const KIVICkeSignature_var& event,
                                      const KIVListValKIVBaseUnknown_var& arguments) = 0;
};

/// The attribute operations of `KIVIInstance` alone.
KIV_INTERFACE(KIVIInstanceAttributes, "")
class KIVIInstanceAttributes : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) = 0;
  virtual KIVIValue_var GetValue(const KIVUnicodeString& name) = 0;
  virtual KIVBaseUnknown_var GetOwner() = 0;
};

/// Reacts to an instance (`KIVIInstance`) or to all instances of a type (`KIVIListenedType`).
KIV_INTERFACE(KIVIInstanceListener, "")
class KIVIInstanceListener : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SpecificEvent(const KIVIInstance_var& instance,
                                const KIVBaseUnknown_var& signature,
                                const KIVListValKIVBaseUnknown_var& arguments) = 0;
  virtual HRESULT AttributeChanged(const KIVIInstance_var& instance, const KIVUnicodeString& name,
                                   const KIVIValue_var& value) = 0;
  /// The name of the one event that it answers, where it has no use for others; asked when it
  /// begins to listen and when it ends. Empty: it hears all.
  virtual KIVUnicodeString OnlyEvent() const { return ""; }
};

/// Marks an instance whose attributes go beyond those of its type.
KIV_INTERFACE(KIVIDynamicAttributes, "")
class KIVIDynamicAttributes : public virtual KIVBaseUnknown {};

/// Marks an instance that editors may annotate.
KIV_INTERFACE(KIVIAllowUserInfo, "")
class KIVIAllowUserInfo : public virtual KIVBaseUnknown {};
