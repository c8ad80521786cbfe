#pragma once

class KIVDocument;

/// Call it for a new document that a command makes for a component, before anything is written
/// there.
///
/// After an undo, no assembly uses the document. It stays in session for a redo. But a user who
/// then saves everything must not get a file for it, nor lose the file to which it was saved
/// before.
void PrdRecordNewDocument(KIVDocument* document);
