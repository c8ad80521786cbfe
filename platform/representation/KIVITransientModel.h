#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVIPrdRepresentation;
class KIVMathTransformation;

/// A scene: gives the products below its root positions, looks and active representations that hold
/// for this session and leave the products' features alone. A Get or List that fails means that the
/// scene sets nothing, and the product's own value holds.
KIV_INTERFACE(KIVITransientModel, "")
class KIVITransientModel : public virtual KIVBaseUnknown {
 public:
  /// Shows one more representation of the product in the scene. Changes nothing when the scene
  /// shows it already.
  virtual HRESULT AddActiveRep(KIVBaseUnknown* product, KIVIPrdRepresentation* representation) = 0;
  virtual HRESULT RemoveActiveRep(KIVBaseUnknown* product,
                                  KIVIPrdRepresentation* representation) = 0;
  virtual HRESULT RemoveAllActiveReps(KIVBaseUnknown* product) = 0;
  /// Appends the active representations, in the order in which they were added. E_FAIL when the
  /// scene sets none: AddActiveRep, RemoveActiveRep and RemoveAllActiveReps were never called for
  /// the product, or not since ForgetActiveReps.
  virtual HRESULT ListActiveReps(KIVBaseUnknown* product, KIVListValKIVBaseUnknown_var& list) = 0;

  virtual HRESULT SetActivationState(KIVBaseUnknown* product, int on) = 0;
  /// Gives whether the scene has switched the product on: 1 on, 0 off, -1 unknown.
  virtual HRESULT GetActivationState(KIVBaseUnknown* product, int& state) = 0;
  /// Sets the activation state when it is unknown: to 1 if the product has an active representation
  /// in the scene, else to 0.
  virtual HRESULT InitActivation(KIVBaseUnknown* product) = 0;

  virtual HRESULT SetPosition(KIVBaseUnknown* product, const KIVMathTransformation& position) = 0;
  /// Gives the position that the scene has set; E_FAIL when it has set none.
  virtual HRESULT GetPosition(KIVBaseUnknown* product, KIVMathTransformation& position) = 0;

  virtual HRESULT SetProductVisible(KIVBaseUnknown* product, int visible) = 0;
  /// S_OK when the scene shows the product. E_FAIL when it leaves the product out of the 3D view
  /// and the tree.
  virtual HRESULT IsProductVisible(KIVBaseUnknown* product) = 0;

  /// Sets graphic properties, with the arguments of KIVIVisProperties::SetPropertiesAtt.
  virtual HRESULT SetPropertiesAtt(KIVBaseUnknown* product, const KIVVisPropertiesValues& values,
                                   KIVVisPropertyType type, int geometryType, unsigned sub,
                                   int flag) = 0;
  /// Reads what SetPropertiesAtt has set. E_FAIL unless the scene sets this property, or for
  /// KIVVisAll all properties of the geometry type.
  virtual HRESULT GetPropertiesAtt(KIVBaseUnknown* product, KIVVisPropertiesValues& values,
                                   KIVVisPropertyType type, int geometryType, unsigned sub,
                                   int flag) = 0;

  /// Drops the active representations that the scene has set for the product, so that its own are
  /// shown again.
  virtual HRESULT ForgetActiveReps(KIVBaseUnknown* product) = 0;
  /// Call this when a product's own values change while the scene is open. The product is then
  /// drawn anew when the scene ends, as are those that the scene itself has changed.
  virtual HRESULT DrawAnewAtEnd(KIVBaseUnknown* product) = 0;
  /// The number of the scene, from 1. No two scenes of a session ever have the same.
  virtual int GetNumber() = 0;
};
