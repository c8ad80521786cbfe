#pragma once

// Who stands where: the objects whose paths lead to a product, a connector or a publication.

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;
KIV_DECLARE(KIVIContainer)

/// The inverse links of a product, connector or publication, without the objects that are removed.
std::vector<KIVBaseUnknown_var> PrdListPointing(const KIVBaseUnknown* holder);

/// Those that wait at the product for the rest of their path.
std::vector<KIVBaseUnknown_var> PrdListWaiting(const KIVBaseUnknown* product);

bool PrdIsWaitingAt(const KIVBaseUnknown* object, const KIVBaseUnknown* product);

/// Lets the objects that wait at the product for a missing target look for it again.
HRESULT _WarnPublicationPointingObjects(const KIVIProduct_var& product);

/// A publication, connection, input or link registers with its target, or stands where its path
/// ends now; and again after each undo and redo of the current step. Loads nothing.
void PrdFollowPath(const KIVBaseUnknown_var& object);

/// Only the latter, for one that has followed its path already, or is about to.
void PrdFollowPathAfterUndo(const KIVBaseUnknown_var& object);

/// For one that the undo or redo under way changes or brings back: it leaves its places now, and
/// follows its path at the end.
void PrdFollowPathWhenReplayed(const KIVBaseUnknown_var& object);

/// The same for all that stand or wait at something which the undo or redo under way takes away,
/// brings back or renames. The step knows only those that were there when it was made.
void PrdFollowPathsAtReplayed(const KIVBaseUnknown* target);

/// All that keep a path in the document, in whichever container, do the same. Not undoable.
void PrdFollowPathsIn(KIVDocument* document);
/// Those members of one container that also answer the interface `kind`.
void PrdFollowMembers(const KIVIContainer_var& container, const char* kind = "KIVPathKeeperCalls");

/// For a publication or connection that has found the name that it waited for at the product. An
/// undo parts it from whatever has the name now.
void PrdEndWait(const KIVBaseUnknown_var& object, const KIVBaseUnknown* product);

/// For a connector that is being removed or cut off: the product links among those that point at it
/// look for their place again at the end of the transaction. Does nothing outside of one.
void PrdWarnLinksOfRemoval(KIVIPrdInverseLink* target);
