#pragma once

// Adds and removes the links between documents for a command. All this can be undone. Clashing part
// numbers are not reported, since the command has checked them before.

class KIVDocument;
class KIVUnicodeString;

/// Call it before `pointing` gets an instance of the root of `pointed`.
void PrdLinkBeforeUse(KIVDocument* pointing, KIVDocument* pointed);

/// Call it before `pointing` gets an instance of the root of a closed document. The two are linked
/// when that document is opened. An undo or redo of the command that finds it open removes or adds
/// the link.
void PrdLinkBeforeUse(KIVDocument* pointing, const KIVUnicodeString& path);

/// Call it after `pointing` has lost a component of `pointed`.
void PrdUnlinkWhenUnused(KIVDocument* pointing, KIVDocument* pointed);

/// Links a document that is loaded, without a command of the user. Nothing was checked before, so
/// clashing part numbers are reported.
void PrdLinkUnchecked(KIVDocument* pointing, KIVDocument* pointed);

/// Links a document in an undo or a redo. Part numbers are compared only at the end of it: a
/// product can come back before the one that replaced it is removed.
void PrdLinkInReplay(KIVDocument* pointing, KIVDocument* pointed);
