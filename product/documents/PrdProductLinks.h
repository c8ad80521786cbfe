#pragma once

// The links between documents as a command keeps them: undoably, and without a word about part
// numbers that clash, for the command has made its checks.

class KIVDocument;
class KIVUnicodeString;

/// Call it before `pointing` gets an instance of the root of `pointed`.
void PrdLinkBeforeUse(KIVDocument* pointing, KIVDocument* pointed);

/// The same for a document that is not loaded. It is linked when it comes; an undo and a redo that
/// find it there then take the link along.
void PrdLinkBeforeUse(KIVDocument* pointing, const KIVUnicodeString& path);

/// Call it after `pointing` has lost one.
void PrdUnlinkWhenUnused(KIVDocument* pointing, KIVDocument* pointed);

/// For a link that comes without a command: with a document that is loaded. No check has come
/// before it, so part numbers that clash are reported.
void PrdLinkUnchecked(KIVDocument* pointing, KIVDocument* pointed);

/// The same in an undo or a redo. What still clashes when all of it is back is reported: a product
/// may come before the one that it replaces goes.
void PrdLinkInReplay(KIVDocument* pointing, KIVDocument* pointed);
