#pragma once

// Loads and unloads documents for the commands that need it, and draws what the views show then.

#include <functional>
#include <memory>
#include <unordered_map>

#include "platform/document/KIVReadAheadScope.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
class KIVDiaNoEngine;
class KIVNotification;

/// Runs `work`, then `end`, even if `work` throws. `end` may throw too.
void PrdRunThen(const std::function<void()>& work, const std::function<void()>& end);

/// Runs `work`. All documents that it opens share one end of the open, which comes afterwards.
void PrdAsOneOpen(const std::function<void()>& work);

/// Reads files ahead while a walk loads all documents below the product. Null when the product's
/// own document is not loaded, since the wrong files would be read then.
std::unique_ptr<const KIVReadAheadScope> PrdReadAheadBelow(const KIVIProduct_var& product);

/// Tells the user that the document has not been unloaded.
void PrdReportRefusedUnload(KIVDocument* document);

/// Called before a document is unloaded that the user has not asked to unload. True when unsaved
/// changes would be lost, or a window on the document would become empty. The user is then told
/// that the document stays.
bool PrdStaysForItsUser(KIVDocument* document);

/// The document that KIVPrdLoadServices::Unload would unload for this product; may be null.
KIVDocument* PrdDocumentToUnload(const KIVIProduct_var& product);

/// Makes sure that the cache can draw the document after it is unloaded.
void PrdKeepVisualizationFile(KIVDocument* document);

using PrdReferencesByShape = std::unordered_map<KIVDocument*, KIVListValKIVBaseUnknown_var>;

/// For each of these shape documents, all references that show it, in any document. One walk finds
/// them for all documents, so pass many at once.
PrdReferencesByShape PrdMapReferencesShowing(const KIVListPtrKIVDocument& shapes);
/// The references that show any of these documents, each once.
KIVListValKIVBaseUnknown_var PrdListReferencesShowing(const KIVListPtrKIVDocument& shapes);

/// Empties the undo and redo stacks, and tells the user when something was there.
void PrdEmptyUndo(KIVDiaNoEngine* engine);
/// Empties the undo and redo stacks of all editors whose documents use one of these documents, at
/// any level.
void PrdEmptyUndoOfUsers(const KIVListPtrKIVDocument& documents);

/// Removes the product links to the document. Answers the documents that had one.
KIVListPtrKIVDocument PrdUnlinkUsers(KIVDocument* document);
/// Call it when the document could not be unloaded. Makes the product links again that
/// PrdUnlinkUsers has removed; `users` is its answer.
void PrdRelinkUsers(const KIVListPtrKIVDocument& users, KIVDocument* document);

/// Appends the representations that the product shows. For a part that is loaded, this can still be
/// its visualization file. E_FAIL when it has no bag, or none is active.
HRESULT PrdListActiveRepresentations(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& representations);

/// Tells the father's views and the subscribers that a component was loaded or unloaded. Makes no
/// undo record.
void PrdAnnounceLoadChange(const KIVIProductInSession_var& father, KIVNotification* notification);

// Call the following functions after a document was loaded or unloaded, or could not be unloaded.
// They draw what exists now. They do not change which shapes a product has chosen to show.

/// Tells the subscribers that the part of these components was loaded, or will be unloaded,
/// although they go on showing its picture (PrdPictures.h). An assembly may have a million places,
/// so each of its components is told of once, as the assembly stores it. Leaves out those that are
/// drawn anew, of which PrdShowComponentsAnew tells.
void PrdTellOfKeptPictures(const KIVListValKIVBaseUnknown_var& components, bool hasCome);

/// Redraws components that are made from the product of the document. Also tells the subscribers
/// that they are there.
void PrdShowComponentsAnew(const KIVListValKIVBaseUnknown_var& components);

/// Redraws products whose shape has changed. Subscribers are not told.
void PrdShowShapesAnew(const KIVListValKIVBaseUnknown_var& products);
