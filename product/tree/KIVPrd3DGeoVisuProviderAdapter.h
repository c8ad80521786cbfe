#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;
class KIVPickPath;

KIV_DECLARE(KIVPrd3DGeoVisuProviderAdapter)

/// Base for applications' providers of 3D views. Its operations do nothing and answer S_OK.
class KIVPrd3DGeoVisuProviderAdapter : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrd3DGeoVisuProviderAdapter)

 public:
  HRESULT DecodeGraphic(KIVBaseUnknown*, const KIVPickPath&, KIVPathElement&) { return S_OK; }
  HRESULT GetDecodeGraphicState(KIVBaseUnknown*) { return S_OK; }
};
