#pragma once

#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVIDocId;

/// How the documents of inserted files are opened: 1 read-only, 0 for writing. Both also apply to
/// documents that are open already, which the default, -1, leaves as they are.
extern int kivPrdReadOnlyImportedDoc;

/// Applies that switch to a document that was open before its insertion, and informs the user of
/// what hinders saving it, under the name given.
void PrdApplyReadOnlyPolicy(KIVDocument* document, const KIVUnicodeString& name);

/// For applications; the module does not read it.
extern int kivPrdUseGlobalSag;

/// Read by the extractor of product files, and raised around one extraction: open without asking
/// the user; load the exact geometry; the document that this is meant for.
extern int kivPrdSkipFileMenuPanels;
extern int kivPrdBREPModeFromPDM;
extern KIVIDocId* kivDocIdForBRepModePDM;
