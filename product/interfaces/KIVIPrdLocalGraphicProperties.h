#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

/// Tells a product's own graphic properties from inherited ones. Works like GetPropertiesAtt of
/// KIVIVisProperties, but an inherited value comes with KIVVisNotSet, and not at all for KIVVisAll.
KIV_INTERFACE(KIVIPrdLocalGraphicProperties, "{24BDC3CB-40C3-428D-83A2-1751AA46FA43}")
class KIVIPrdLocalGraphicProperties : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetLocalPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                        int geometryType, unsigned int subIndex, int flag) = 0;
};
