#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// How much of a product is loaded. The modes, in rising order: "VisuMode", "ProdMode", "BRepMode",
/// "EditMode". E_FAIL on an object that is no product.
KIV_INTERFACE(KIVIPrdWorkMode, "")
class KIVIPrdWorkMode : public virtual KIVBaseUnknown {
 public:
  /// Loads or unloads the product and all below it. Unloaded parts are drawn from the visualization
  /// cache. With the cache off, "VisuMode" removes them from every view, also where other
  /// assemblies use them.
  virtual HRESULT ChangeWorkMode(const KIVUnicodeString& mode) = 0;

  /// The lowest mode in the structure.
  virtual HRESULT MinimalWorkMode(KIVUnicodeString& mode) = 0;

  /// The mode of the product's own reference.
  virtual HRESULT CurrentWorkMode(KIVUnicodeString& mode) = 0;
};
