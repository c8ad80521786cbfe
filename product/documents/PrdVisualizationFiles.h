#pragma once

// The files by which the cache draws what is not loaded.

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIDocId)

/// Whether this part or shape needs a new visualization file: there is none, or it is too old.
bool PrdLacksVisualizationFile(const KIVIDocId_var& document);

/// Makes the missing visualization files for those of these documents that are closed, with a
/// progress bar. A part stays loaded only when its file cannot be written. Answers the documents
/// that can be drawn now. E_FAIL, with the reason, when a document can be read and still has no
/// file.
HRESULT PrdMakeVisualizationFiles(const KIVListValKIVBaseUnknown_var& documents,
                                  KIVListValKIVBaseUnknown_var& made);

/// Draws the product and everything below it from the visualization files that exist.
void PrdDrawVisualizationFiles(const KIVIProduct_var& product);
