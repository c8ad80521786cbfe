#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVPathElement;

/// The graphic properties of an object. `geometryType` is a KIVVisGeometryType; `sub` and `flag`
/// have no effect.
KIV_INTERFACE(KIVIVisProperties, "")
class KIVIVisProperties : public virtual KIVBaseUnknown {
 public:
  /// Reads the property `type` into `values`, whose other entries stay; for KIVVisAll, all
  /// properties of the geometry type that are set. S_OK: at least one was read. KIVVisNotSet: the
  /// object sets none.
  virtual HRESULT GetPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                   int geometryType, unsigned sub = 0, int flag = 0) = 0;
  /// Stores the property `type` from `values`, or for KIVVisAll every property of the geometry
  /// type. E_INVALIDARG when `values` has none. Undoable. Tells no view: the caller dispatches a
  /// KIVModifyVisProperties.
  virtual HRESULT SetPropertiesAtt(const KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                   int geometryType, unsigned sub = 0, int flag = 0) = 0;
  /// Gives the geometry type to which a property type belongs.
  virtual HRESULT GetSubTypeFromPath(const KIVPathElement& path, KIVVisPropertyType type,
                                     int& geometryType, unsigned& sub) = 0;
  /// S_OK when the object can have properties of that geometry type, else E_FAIL.
  virtual HRESULT IsGeomTypeDefined(int geometryType) = 0;
  virtual HRESULT IsPropertyDefined(int geometryType, KIVVisPropertyType type) = 0;
  /// False when the object surely sets no property. Drawing asks this first, for each object.
  virtual bool MaySetAny() { return true; }
};
