#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVILinkableObject;

/// Compares the stored time stamps of a connector's geometry with the present one. A connector
/// without geometry always counts as unchanged.
KIV_INTERFACE(KIVIPrdGeoSynchronize, "{A61887E1-9D65-439E-B885-8E2DF5DD9B45}")
class KIVIPrdGeoSynchronize : public virtual KIVBaseUnknown {
 public:
  /// Stores the present time stamp of the geometry.
  virtual HRESULT Synchronize(KIVPrsGeoSynchroState& state) = 0;

  /// Whether the stored time stamps are still the present ones. Compares them once; the answer
  /// holds until UnsetSynchronizationStatus.
  virtual HRESULT IsSynchronized(KIVPrsGeoSynchroState& state) = 0;

  /// Tells the connector that its geometry was removed (null) or is found again. Always E_FAIL.
  virtual HRESULT ManageSynchronizationWhenBroken(KIVILinkableObject* pointed) = 0;

  /// Forgets the last answer of IsSynchronized. Call it with `mode` 0 when the geometry has
  /// changed: IsSynchronized then answers PrsGeoNotInStep until the next Synchronize. Call it with
  /// 17 after an undo or redo: the next IsSynchronized then compares the time stamps again.
  virtual void UnsetSynchronizationStatus(unsigned char geometryAvailable, int mode) = 0;

  /// False while UnsetSynchronizationStatus tells the users of the connector about geometry that
  /// cannot be reached.
  virtual unsigned char GetGeometryAvailably() = 0;
};
