#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdCoordSystem)

/// Base for an application that places slave coordinate systems onto their masters by constraining
/// the planes published as "Plan1", "Plan2" and "Plan3".
class KIVPrdCoordSystem : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdCoordSystem)

 public:
  KIVPrdCoordSystem();
  KIVPrdCoordSystem(const KIVPrdCoordSystem&);
  HRESULT AddInternalMaster(KIVIPSCoordinateSystem* master);
  HRESULT SetInternalSlave(KIVIPSCoordinateSystem* slave);
  HRESULT GetInternalSlave(KIVIPSCoordinateSystem*& slave);

  /// The list is made when needed; the caller deletes it.
  HRESULT ListInternalMasters(KIVListValKIVBaseUnknown_var*& masters);

  /// Creates the constraints that are missing.
  HRESULT Update();

  HRESULT GetStatus(int& status);
  HRESULT SetStatus(int status);

  /// S_OK during CreateConstraint, else E_FAIL.
  static HRESULT IsCSConnection();

  /// Constrains two planes, the master's first, in the context of the product.
  virtual HRESULT CreateConstraint(KIVListValKIVBaseUnknown_var& planes,
                                   KIVIProduct* coordinateSystem) = 0;
};
