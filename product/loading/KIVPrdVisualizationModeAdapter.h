#pragma once

#include "product/interfaces/KIVIPrdVisualizationMode.h"

KIV_DECLARE(KIVPrdVisualizationModeAdapter)

/// Base of the classes that answer KIVIPrdVisualizationMode.
class KIVPrdVisualizationModeAdapter : public KIVIPrdVisualizationMode {
  KIV_CLASS(KIVPrdVisualizationModeAdapter)

 public:
  HRESULT Activate(const KIVListValKIVBaseUnknown_var& docIds) override;
};
