#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIConnector;
class KIVILinkableObject;

enum PrdConnectorKind { PrdVirtualConnectors = 1, PrdRealConnectors = 2, PrdAllConnectors = 3 };

/// The virtual connectors of a product: connectors that live in the session only.
KIV_INTERFACE(KIVIPrdVConnectors, "")
class KIVIPrdVConnectors : public virtual KIVBaseUnknown {
 public:
  /// The connector on an object. `mode`: 1 an existing virtual one, 2 a real one, 3 real or else
  /// virtual, 4 a new virtual one, 5 real, else virtual, else new. E_FAIL when there is none.
  virtual HRESULT RetrieveConnector(KIVIConnector*& connector, KIVILinkableObject* object,
                                    int mode) = 0;

  /// Appends the connectors of a PrdConnectorKind; S_FALSE when there are none.
  virtual HRESULT ListConnectors(KIVListValKIVBaseUnknown_var& list, int kind) = 0;

  virtual HRESULT RemoveVirtualConnectors() = 0;

  /// Makes the virtual connectors stop (1), start (2) or restart (3) watching their targets for
  /// changes.
  virtual HRESULT ManageCBModifGeo(int mode) = 0;
};
