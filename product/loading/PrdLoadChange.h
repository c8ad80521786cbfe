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

/// Whether the component is drawn from the visualization file of its part, and has chosen no other
/// shape. Until the part is edited, it looks the same as this file. So when the part is loaded or
/// unloaded, its components are not redrawn, of which there may be a million: in "ProdMode" none,
/// in "EditMode" only those of the product that changes its mode. The others are redrawn when the
/// part is edited, when a program asks what they show, and when the user picks on them. With
/// `file`, the document of a visualization file, answers false for a component that is drawn from
/// another file, such as one made from an older version of the part.
bool PrdShowsPicture(const KIVIProduct_var& component, const KIVDocument* file = nullptr);
/// PrdShowsPicture, for a component whose part is loaded in "ProdMode".
bool PrdKeepsPicture(const KIVIProduct_var& component);
/// Whether the component has kept its picture since its part was loaded. Costs less than
/// PrdKeepsPicture, which decides that at the load.
bool PrdHasKeptPicture(const KIVIProduct_var& component);

/// Whether all places of a part show its present visualization file, but for those that
/// PrdForEachPlaceThatDiffers gives. So the others need no visit when the part comes or goes.
bool PrdPlacesShowItsPicture(const KIVIProduct_var& reference);

/// PrdListVisualizableInstances for the reference, before its document goes or after it has come.
/// Leaves out places that need not hear of it: those that only show its picture, unless somebody
/// subscribes to what PrdTellOfKeptPictures tells.
std::vector<KIVIProduct_var> PrdListShownPlaces(const KIVIProduct_var& reference);

/// Has those of the components that have kept the picture of their part show the part itself.
void PrdShowPartsForPictures(const KIVListValKIVBaseUnknown_var& components);

/// For components that go on showing their visualization file: tells the subscribers that the part
/// was loaded, or will be unloaded. Redraws their tree nodes after a load.
void PrdTellOfKeptPictures(const KIVListValKIVBaseUnknown_var& components, bool hasCome);

/// Redraws components whose father has just been loaded. Also tells the subscribers that they
/// exist.
void PrdShowComponentsAnew(const KIVListValKIVBaseUnknown_var& components);

/// Redraws products whose shape has changed. Subscribers are not told.
void PrdShowShapesAnew(const KIVListValKIVBaseUnknown_var& products);

/// Calls `visit` for those places of a part that have to hear when its document comes or goes, as
/// PrdForEachInstanceInUse lists them. A view may have a million others: each of these shows the
/// part's visualization file and nothing else, and none has a node in a tree, an own value, or
/// anything that points at it. Whatever makes a place differ calls KIVSpecCopies::SingleOut.
void PrdForEachPlaceThatDiffers(const KIVISpecObject_var& reference,
                                const std::function<void(const KIVBaseUnknown_var&)>& visit);
