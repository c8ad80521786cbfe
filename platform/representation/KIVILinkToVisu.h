#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVILinkableObject)

/// The way from a representation to what is drawn for one of its shapes.
KIV_INTERFACE(KIVILinkToVisu, "{22F22C62-73CB-11D6-BE90-000347C7F85F}")
class KIVILinkToVisu : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetVisuObject(KIVI3DGeoVisu_var& object) = 0;
  virtual HRESULT GetLinkableObject(KIVILinkableObject_var& object) = 0;
  /// Keeps the object's document in session until Unlock.
  virtual HRESULT Lock() = 0;
  virtual HRESULT Unlock() = 0;
  /// What is drawn. S_OK: design data; S_FALSE: a boundary representation; E_FAIL: a visualization
  /// file.
  virtual HRESULT IsDesignMode() = 0;
};
