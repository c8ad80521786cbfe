#pragma once

// Finds the objects whose paths lead to a product, a connector or a publication, and lets objects
// follow their paths.

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;
KIV_DECLARE(KIVIContainer)

/// The inverse links of a product, connector or publication, without the objects that are removed.
std::vector<KIVBaseUnknown_var> PrdListPointing(const KIVBaseUnknown* holder);

/// The objects whose paths end at this product, since the next name does not exist or is not
/// loaded.
std::vector<KIVBaseUnknown_var> PrdListWaiting(const KIVBaseUnknown* product);

bool PrdIsWaitingAt(const KIVBaseUnknown* object, const KIVBaseUnknown* product);

/// Some objects wait at the product for a target that did not exist. Lets them search for it again.
HRESULT _WarnPublicationPointingObjects(const KIVIProduct_var& product);

/// Registers an object that has a path (a publication, connection, input or link) with its target.
/// When the path ends earlier, registers it there. Each undo and redo of the present transaction
/// does this again. Loads nothing.
void PrdFollowPath(const KIVBaseUnknown_var& object);

/// Registers the object again after each undo and redo of the present transaction, but not now.
void PrdFollowPathAfterUndo(const KIVBaseUnknown_var& object);

/// Call it for an object that an undo or redo is changing or restoring. The object unregisters now,
/// and follows its path at the end of the undo or redo.
void PrdFollowPathWhenReplayed(const KIVBaseUnknown_var& object);

/// An undo or redo is removing, restoring or renaming `target`. Calls PrdFollowPathWhenReplayed for
/// all objects that are registered with `target` or wait there, also for those that came after the
/// change that is undone.
void PrdFollowPathsAtReplayed(const KIVBaseUnknown* target);

/// Each object in the document that has a path follows it, in any container. Records nothing for
/// undo.
void PrdFollowPathsIn(KIVDocument* document);
/// Calls PrdFollowPath for each member of the container that also answers the interface `kind`.
void PrdFollowMembers(const KIVIContainer_var& container, const char* kind = "KIVPathKeeperCalls");

/// A publication or connection has waited at the product for a name, and has found it. Ends its
/// wait. An undo also unregisters it from the object that has the name now.
void PrdEndWait(const KIVBaseUnknown_var& object, const KIVBaseUnknown* product);

/// Call it when a connector is being removed. The product links that point at it follow their paths
/// again at the end of the transaction. Does nothing outside of a transaction.
void PrdWarnLinksOfRemoval(KIVIPrdInverseLink* target);
