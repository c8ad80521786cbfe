#pragma once

#include "platform/visualization/KIVIVisProperties.h"

/// Reads and writes the graphic properties that a feature sets itself; nothing is inherited. The
/// values are stored with the feature, so all extensions derived from this one see the same.
class KIVExtIVisProperties : public KIVIVisProperties {
  KIV_CLASS(KIVExtIVisProperties)

 public:
  HRESULT GetPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                           int geometryType, unsigned sub = 0, int flag = 0) override;
  HRESULT SetPropertiesAtt(const KIVVisPropertiesValues& values, KIVVisPropertyType type,
                           int geometryType, unsigned sub = 0, int flag = 0) override;
  HRESULT GetSubTypeFromPath(const KIVPathElement& path, KIVVisPropertyType type, int& geometryType,
                             unsigned& sub) override;
  HRESULT IsGeomTypeDefined(int geometryType) override;
  HRESULT IsPropertyDefined(int geometryType, KIVVisPropertyType type) override;

 protected:
  /// False when the feature itself surely sets no graphic property. Is fast, since it asks for no
  /// interface.
  static bool MayHaveOwn(const KIVBaseUnknown* feature);
};
