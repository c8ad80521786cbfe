#pragma once

#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVIDocId;

/// How the documents of inserted files are opened: 1 read-only, 0 for writing. Both also change
/// documents that are open already. The default, -1, leaves these as they are.
extern int kivPrdReadOnlyImportedDoc;

/// Applies kivPrdReadOnlyImportedDoc to a document that was open before its insertion. When it
/// cannot be saved, the user is told why, under the given name.
void PrdApplyReadOnlyPolicy(KIVDocument* document, const KIVUnicodeString& name);

/// A setting for applications. The module does not read it.
extern int kivPrdUseGlobalSag;

/// Settings for the extractor of product files, which hold during one extraction: open without
/// asking the user; load the exact geometry; the document for which the product is extracted.
extern int kivPrdSkipFileMenuPanels;
extern int kivPrdBREPModeFromPDM;
extern KIVIDocId* kivDocIdForBRepModePDM;
