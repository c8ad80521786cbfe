#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdCoordSystem)

/// Base for an application that places slave coordinate systems onto their masters by constraining
/// the planes published as "Plan1", "Plan2" and "Plan3". The derived class is an extension of the
/// product that holds the coordinate systems.
class KIVPrdCoordSystem : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdCoordSystem)

 public:
  /// Give a component that has a coordinate-system name the first free instance name "MASTER_.n" or
  /// "SLAVE_.n". E_FAIL for anything else, and for a second slave.
  HRESULT AddInternalMaster(KIVIPSCoordinateSystem* master);
  HRESULT SetInternalSlave(KIVIPSCoordinateSystem* slave);

  /// The slave coordinate system among the product's components. The caller releases it; E_FAIL
  /// when there is none.
  HRESULT GetInternalSlave(KIVIPSCoordinateSystem*& slave);

  /// Appends the master coordinate systems among the product's components. A null list is made; the
  /// caller deletes it.
  HRESULT ListInternalMasters(KIVListValKIVBaseUnknown_var*& masters);

  /// Called on a root product. Constrains the slave coordinate system of each component to the
  /// master of the same name, if the slave is flagged for that and not constrained yet. After a
  /// failure, the next Update tries again.
  HRESULT Update();

  HRESULT GetStatus(int& status);
  HRESULT SetStatus(int status);

  /// S_OK during CreateConstraint, else E_FAIL.
  static HRESULT IsCSConnection();

  /// Constrains two planes, the master's first, in the context of the product.
  virtual HRESULT CreateConstraint(KIVListValKIVBaseUnknown_var& planes,
                                   KIVIProduct* coordinateSystem) = 0;

 private:
  HRESULT NameComponent(KIVIPSCoordinateSystem* system, const KIVUnicodeString& tag);
  HRESULT CreateConstraints(KIVIProduct* master, KIVIProduct* slave);
  HRESULT CreateOffset(KIVIProduct* master, const KIVUnicodeString& plane, KIVIProduct* slave);

  int m_status = 0;
};
