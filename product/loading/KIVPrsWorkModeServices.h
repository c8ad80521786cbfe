#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// The work mode of a product as a number. E_FAIL for an empty handle.
class KIVPrsWorkModeServices {
 public:
  enum WorkMode : int { VisuMode = 0, ProdMode = 1, BRepMode = 2, EditMode = 3 };
  static HRESULT GetWorkMode(const KIVIProduct_var& product, WorkMode& mode);
  static HRESULT SetWorkMode(const KIVIProduct_var& product, WorkMode mode);
};
