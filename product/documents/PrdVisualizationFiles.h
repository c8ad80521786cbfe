#pragma once

// The files by which the cache draws what is not loaded.

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIDocId)

/// Whether this part or shape has no visualization file that is up to date.
bool PrdLacksVisualizationFile(const KIVIDocId_var& document);

/// Has the missing ones made for those of these documents that are not loaded, while the session's
/// progress bar shows it. Only a part whose file cannot be written stays loaded. Answers the
/// documents that can be drawn now. E_FAIL, with its reason, when one that can be read is not among
/// them.
HRESULT PrdMakeVisualizationFiles(const KIVListValKIVBaseUnknown_var& documents,
                                  KIVListValKIVBaseUnknown_var& made);

/// Draws the shapes of the product, and of all below it, from what files there are by now.
void PrdDrawVisualizationFiles(const KIVIProduct_var& product);
