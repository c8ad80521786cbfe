#pragma once

// Limits the memory that a change of work mode may use. Memory is measured in percent of the
// machine's memory. There is one control at a time.

#include "product/interfaces/KIVPrdForward.h"
#include "product/interfaces/KIVPrdTypes.h"

/// The steps of a change at which memory is checked. The numbers appear in the trace that
/// "PS_MemoryControlDump" switches on.
enum PrdMemoryStep {
  PrdStepStart = 0,
  PrdStepLoad = 1,          ///< before each reference is loaded
  PrdStepUnvisualized = 2,  ///< the instances have left the viewers; never stops
  PrdStepRecord = 3,        ///< before each reference gets its new mode
  PrdStepRevisualize = 5    ///< before each instance is shown again
};

/// Call it before a change of work mode, whose use of memory is then checked. `filter` chooses the
/// references that may be loaded; null means all. Memory is measured only when the user has
/// activated the memory warning.
HRESULT InitWorkModeMemoryControl(KIVPrdProductFilter filter);

/// Checks the memory before a step of the change. S_OK: go on. S_FALSE: the filter refuses the
/// product, which may be empty. E_OUTOFMEMORY: stop.
HRESULT CheckWorkModeMemoryForProduct(PrdMemoryStep step, const KIVIProduct_var& product);

/// Call it after the change of work mode. When too little memory has stopped the change, the error
/// pending under E_OUTOFMEMORY tells why.
HRESULT EndWorkModeMemoryControl();

/// E_OUTOFMEMORY when too little memory has stopped the change of work mode, else S_OK.
HRESULT GetWorkModeMemoryStatus();
