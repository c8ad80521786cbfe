#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVPathElement;

/// The graphic properties of an object. `geometryType` is a KIVVisGeometryType; `sub` and `flag`
/// have no effect.
KIV_INTERFACE(KIVIVisProperties, "")
class KIVIVisProperties : public virtual KIVBaseUnknown {
 public:
  /// S_OK: the entry was put into `values`, whose other entries stay; for KIVVisAll, at least one
  /// was. KIVVisNotSet: the object does not set it.
  virtual HRESULT GetPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                   int geometryType, unsigned sub = 0, int flag = 0) = 0;
  /// Stores the entry of that type, or for KIVVisAll every entry of the geometry type; E_INVALIDARG
  /// when `values` has none. Undoable. Telling the views is left to the caller.
  virtual HRESULT SetPropertiesAtt(const KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                   int geometryType, unsigned sub = 0, int flag = 0) = 0;
  /// The geometry type under which the object keeps a property type.
  virtual HRESULT GetSubTypeFromPath(const KIVPathElement& path, KIVVisPropertyType type,
                                     int& geometryType, unsigned& sub) = 0;
  /// E_FAIL when the object has no properties of that geometry type.
  virtual HRESULT IsGeomTypeDefined(int geometryType) = 0;
  virtual HRESULT IsPropertyDefined(int geometryType, KIVVisPropertyType type) = 0;
  /// False when the object surely sets nothing. Each object that is drawn is asked this first.
  virtual bool MaySetAny() { return true; }
};
