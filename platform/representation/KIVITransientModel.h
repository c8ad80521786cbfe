#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVIPrdRepresentation;
class KIVMathTransformation;

/// A scene: values of its own for the products that it holds, for this session, leaving their
/// features alone. A read that fails means that the product's own data hold.
KIV_INTERFACE(KIVITransientModel, "")
class KIVITransientModel : public virtual KIVBaseUnknown {
 public:
  /// A second call for the same representation changes nothing.
  virtual HRESULT AddActiveRep(KIVBaseUnknown* product, KIVIPrdRepresentation* representation) = 0;
  virtual HRESULT RemoveActiveRep(KIVBaseUnknown* product,
                                  KIVIPrdRepresentation* representation) = 0;
  virtual HRESULT RemoveAllActiveReps(KIVBaseUnknown* product) = 0;
  /// Appends them in the order of their addition. E_FAIL until one of the three above was called
  /// for the product, and again after ForgetActiveReps.
  virtual HRESULT ListActiveReps(KIVBaseUnknown* product, KIVListValKIVBaseUnknown_var& list) = 0;

  virtual HRESULT SetActivationState(KIVBaseUnknown* product, int on) = 0;
  /// -1 unknown, 0 off, 1 on.
  virtual HRESULT GetActivationState(KIVBaseUnknown* product, int& state) = 0;
  /// Settles an unknown state: on when the product has an active representation here.
  virtual HRESULT InitActivation(KIVBaseUnknown* product) = 0;

  virtual HRESULT SetPosition(KIVBaseUnknown* product, const KIVMathTransformation& position) = 0;
  /// E_FAIL when the scene has not moved the product.
  virtual HRESULT GetPosition(KIVBaseUnknown* product, KIVMathTransformation& position) = 0;

  virtual HRESULT SetProductVisible(KIVBaseUnknown* product, int visible) = 0;
  /// E_FAIL for a product that the scene leaves out of the 3D view and the tree.
  virtual HRESULT IsProductVisible(KIVBaseUnknown* product) = 0;

  /// As in KIVIVisProperties.
  virtual HRESULT SetPropertiesAtt(KIVBaseUnknown* product, const KIVVisPropertiesValues& values,
                                   KIVVisPropertyType type, int geometryType, unsigned sub,
                                   int flag) = 0;
  /// E_FAIL unless the scene sets the type, or for KIVVisAll every type of the geometry type.
  virtual HRESULT GetPropertiesAtt(KIVBaseUnknown* product, KIVVisPropertiesValues& values,
                                   KIVVisPropertyType type, int geometryType, unsigned sub,
                                   int flag) = 0;

  /// The product's own active representations hold again.
  virtual HRESULT ForgetActiveReps(KIVBaseUnknown* product) = 0;
  /// Call this when a product's own values change while the scene is open. Like a product that the
  /// scene itself has changed, it is then drawn anew when the scene ends.
  virtual HRESULT DrawAnewAtEnd(KIVBaseUnknown* product) = 0;
  /// From 1 on; no other scene has the same, also after its end.
  virtual int GetNumber() = 0;
};
