#pragma once

class KIVDocument;

/// For a new document that a command makes for a component. Call it before anything is written
/// there: its undo then comes last.
///
/// The undo leaves the document without use. It stays in session for the redo, but a user who then
/// saves all must neither get its file, nor lose the one that it was saved to.
void PrdRecordNewDocument(KIVDocument* document);
