#pragma once

// The memory control of a work-mode change, for that change and its visitors.

#include "product/interfaces/KIVPrdTypes.h"

/// Starts a control; `filter` chooses the references that may be loaded.
HRESULT InitWorkModeMemoryControl(KIVPrdProductFilter filter);

/// S_OK: go on. S_FALSE: the filter refuses the product. E_OUTOFMEMORY: stop.
HRESULT CheckWorkModeMemoryForProduct(int step, KIVIProduct_var& product);

/// The same without a product.
HRESULT CheckWorkModeMemory(int step);

/// Ends the control; after a stop it leaves the reason as the pending error.
HRESULT EndWorkModeMemoryControl();

/// E_OUTOFMEMORY after a stop, else S_OK.
HRESULT GetWorkModeMemoryStatus();
