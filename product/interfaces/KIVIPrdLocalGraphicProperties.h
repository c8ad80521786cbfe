#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

/// Reads the graphic properties of a product as KIVIVisProperties::GetPropertiesAtt does.
KIV_INTERFACE(KIVIPrdLocalGraphicProperties, "{24BDC3CB-40C3-428D-83A2-1751AA46FA43}")
class KIVIPrdLocalGraphicProperties : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetLocalPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                        int geometryType, unsigned int subIndex, int flag) = 0;
};
