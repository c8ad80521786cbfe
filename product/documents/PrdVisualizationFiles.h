#pragma once

// The files by which the cache draws what is not loaded.

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIDocId)

/// Whether this part or shape needs a new visualization file: there is none, or it is too old.
bool PrdLacksVisualizationFile(const KIVIDocId_var& document);

/// Makes the visualization files that these documents lack, with a progress bar. Passes over
/// documents that are open or gone from the disk. A part whose visualization file cannot be written
/// is loaded instead. Appends to `made` each document that lacked a file and can be drawn now.
/// E_FAIL, with the reason, when one still cannot.
HRESULT PrdMakeVisualizationFiles(const KIVListValKIVBaseUnknown_var& documents,
                                  KIVListValKIVBaseUnknown_var& made);

/// Draws the product and everything below it from the visualization files that exist.
void PrdDrawVisualizationFiles(const KIVIProduct_var& product);
