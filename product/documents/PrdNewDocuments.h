#pragma once

class KIVDocument;

/// Makes an undo record for a new document that a command makes for a component. Call it before
/// anything is written there.
///
/// After an undo, no assembly uses the document. It stays in session for a redo, but counts as
/// unchanged. So a user who then saves everything gets no file for it, and does not lose the file
/// to which it was saved before. And until an assembly uses it again, its part numbers do not clash
/// with what is inserted into the documents that it uses (KIVHybridNameServer::IsOutOfUse).
void PrdRecordNewDocument(KIVDocument* document);
