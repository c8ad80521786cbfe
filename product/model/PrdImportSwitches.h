#pragma once

#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVIDocId;

/// How the documents of inserted files are opened: 1 read-only, 0 for writing. Both also change
/// documents that are open already. The default, -1, leaves these as they are.
extern int kivPrdReadOnlyImportedDoc;

/// Makes a document that was open before its insertion read-only or writable, as
/// kivPrdReadOnlyImportedDoc says. The user is told of this, and when the document cannot be saved
/// or is open elsewhere; `name` is the name that he sees.
void PrdApplyReadOnlyPolicy(KIVDocument* document, const KIVUnicodeString& name);

/// A setting for applications. The module does not read it.
extern int kivPrdUseGlobalSag;

/// Settings for the insertion of one product file, in this order: open it without asking the user;
/// load the exact geometry; the document to open.
extern int kivPrdSkipFileMenuPanels;
extern int kivPrdBREPModeFromPDM;
extern KIVIDocId* kivDocIdForBRepModePDM;
