#pragma once

#include "platform/system/CORBAAny.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

struct KIVProperty {
  KIVString name;
  CORBAAny value;

  bool operator==(const KIVProperty&) const = default;
};
using _SEQUENCE_Property = KIVSequence<KIVProperty>;

/// Named values that a feature has beside its attributes. They are stored and undoable, can be read
/// even if the start-up of the feature is missing, and are not inherited by instances.
///
/// "IsRoot" and "FromKIVPart" mark the root product of a document. What concerns all properties
/// leaves these two out, except get_number_of_properties.
KIV_INTERFACE(KIVIProperty, "")
class KIVIProperty : public virtual KIVBaseUnknown {
 public:
  /// Adds the property or overwrites its value.
  virtual void define_property(const char* name, const CORBAAny& value) = 0;
  virtual void define_properties(const _SEQUENCE_Property& properties) = 0;
  virtual int get_number_of_properties() = 0;

  virtual HRESULT get_all_property_names(_SEQUENCE_string& names) = 0;
  virtual _SEQUENCE_string get_all_property_names() = 0;
  /// Reads a property; the value is empty when the feature doesn't have it.
  virtual HRESULT get_property_value(const char* name, CORBAAny& value) = 0;
  virtual CORBAAny get_property_value(const char* name) = 0;
  virtual HRESULT get_properties(const _SEQUENCE_string& names, _SEQUENCE_Property& properties) = 0;
  virtual _SEQUENCE_Property get_properties(const _SEQUENCE_string& names) = 0;
  virtual HRESULT get_all_properties(_SEQUENCE_Property& properties) = 0;
  virtual _SEQUENCE_Property get_all_properties() = 0;

  virtual void delete_property(const char* name) = 0;
  virtual void delete_properties(const _SEQUENCE_string& names) = 0;
  virtual int delete_all_properties() = 0;
  /// 1 when the feature has the property. Cheap enough to ask every product in a walk.
  virtual int is_property_defined(const char* name) = 0;
};
