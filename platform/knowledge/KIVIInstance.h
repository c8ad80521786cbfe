#pragma once

#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVIValue.h"

KIV_DECLARE(KIVICkeSignature)

/// An object as an instance of a knowledge type: attributes by name, and events.
KIV_INTERFACE(KIVIInstance, "")
class KIVIInstance : public virtual KIVBaseUnknown {
 public:
  /// The type; may be empty.
  virtual KIVIType_var Type() const = 0;
  /// Appends the type, then its super types, then types that other libraries add.
  virtual HRESULT ListSupportedTypes(KIVListValKIVIType_var& types) = 0;
  /// Adds a listener, on which the instance holds a reference. E_POINTER for null.
  virtual HRESULT AddInstanceListener(KIVIInstanceListener* listener) = 0;
  /// Removes a listener; E_FAIL when it was not added.
  virtual HRESULT RemoveInstanceListener(KIVIInstanceListener* listener) = 0;
  /// Calls AttributeChanged of the listeners of the instance and of its supported types, each once.
  virtual HRESULT AdviseAttributeChanged(const KIVUnicodeString& name,
                                         const KIVIValue_var& value) = 0;
  /// Writes an attribute and calls AdviseAttributeChanged, also when the value stays the same.
  virtual HRESULT SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) = 0;
  /// Reads an attribute; empty when there is none of that name, or it has no value.
  virtual KIVIValue_var GetValue(const KIVUnicodeString& name) = 0;
  /// The father feature, or empty.
  virtual KIVBaseUnknown_var GetOwner() = 0;
  /// Calls SpecificEvent of the same listeners as AdviseAttributeChanged, each once. Returns the
  /// first failure that one of them has returned.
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
  /// The name of the only event that the listener reacts to, so that others need not look for it.
  /// Empty: it hears all events. Asked when the listener is added and when it is removed.
  virtual KIVUnicodeString OnlyEvent() const { return ""; }
};

/// Marks an instance whose attributes go beyond those of its type.
KIV_INTERFACE(KIVIDynamicAttributes, "")
class KIVIDynamicAttributes : public virtual KIVBaseUnknown {};

/// Marks an instance that editors may annotate.
KIV_INTERFACE(KIVIAllowUserInfo, "")
class KIVIAllowUserInfo : public virtual KIVBaseUnknown {};
