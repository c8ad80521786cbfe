#pragma once

/// How the documents of inserted files are opened: 1 read-only, 0 for writing. Both also apply to
/// documents that are open already, which the default, -1, leaves as they are.
extern int kivPrdReadOnlyImportedDoc;

/// For applications; the module does not read it.
extern int kivPrdUseGlobalSag;
