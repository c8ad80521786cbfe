#pragma once

// Steps that the work-mode change, the load, the unload and the removal of a shape have in common.

#include <functional>
#include <memory>
#include <unordered_map>

#include "platform/document/KIVReadAheadScope.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
class KIVDiaNoEngine;
class KIVNotification;
class KIVISpecObject;

/// Runs `work`, then `end`, also when `work` throws. For an end that may throw itself.
void PrdRunThen(const std::function<void()>& work, const std::function<void()>& end);

/// All documents that `work` opens share one end of open, which follows it.
void PrdAsOneOpen(const std::function<void()>& work);

/// For a walk that loads all documents below the product. Null for one whose own document is away:
/// what would be read ahead then are those beside it.
std::unique_ptr<const KIVReadAheadScope> PrdReadAheadBelow(const KIVIProduct_var& product);

/// Tells the user that the document has not been unloaded.
void PrdReportRefusedUnload(KIVDocument* document);

/// Whether an unload that nobody has asked for would lose work, or leave a window on the document
/// itself with nothing. If so, the user is told that the document stays.
bool PrdStaysForItsUser(KIVDocument* document);

/// The document that KIVPrdLoadServices::Unload takes for this product; may be null.
KIVDocument* PrdDocumentToUnload(const KIVIProduct_var& product);

/// Makes sure that the cache can draw the document once it has left.
void PrdKeepVisualizationFile(KIVDocument* document);

using PrdReferencesByShape = std::unordered_map<KIVDocument*, KIVListValKIVBaseUnknown_var>;

/// For each of these shape documents the references, in any document, that show it. One walk serves
/// them all, so ask for many at once.
PrdReferencesByShape PrdMapReferencesShowing(const KIVListPtrKIVDocument& shapes);
/// All of them, each once.
KIVListValKIVBaseUnknown_var PrdListReferencesShowing(const KIVListPtrKIVDocument& shapes);

/// Empties the undo and redo stacks, and tells the user when something was there.
void PrdEmptyUndo(KIVDiaNoEngine* engine);
/// Empties the undo and redo stacks of the editors whose documents use one of these, at any level.
void PrdEmptyUndoOfUsers(const KIVListPtrKIVDocument& documents);

/// Removes the product links to the document, and answers the documents that had one.
KIVListPtrKIVDocument PrdUnlinkUsers(KIVDocument* document);
/// Puts them back, after an unload that failed.
void PrdRelinkUsers(const KIVListPtrKIVDocument& users, KIVDocument* document);

/// Appends the representations that the product shows, be it the picture of a part that is loaded.
/// E_FAIL when it has no bag, or none is active.
HRESULT PrdListActiveRepresentations(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& representations);

/// Tells the father's views and the subscribers that a component came or went with its document.
/// Nothing is recorded for undo.
void PrdAnnounceLoadChange(const KIVIProductInSession_var& father, KIVNotification* notification);

// A document has come, has stayed against all expectation, or has left its visualization file.
// These draw what there is by now, and neither changes what a product has chosen to show.

/// Whether the component shows the visualization file of its part, and has chosen no other shape.
/// In "ProdMode" the part itself looks the same. So who loads it in that mode, or lets it go,
/// leaves such a component as it is: there may be a million. It turns to the part when that is
/// edited, when somebody asks what it shows, and when somebody picks on it.
bool PrdShowsPicture(const KIVIProduct_var& component);
/// The same, of a part that is loaded in "ProdMode".
bool PrdKeepsPicture(const KIVIProduct_var& component);

/// The subscribers hear all the same that it has come, or is about to leave.
void PrdTellOfKeptPicture(const KIVIProduct_var& component, bool hasCome);

/// For components of which it holds the reference. Their fathers' views and the subscribers hear
/// that they are there.
void PrdShowComponentsAnew(const KIVListValKIVBaseUnknown_var& components);

/// For products that show it as their shape, which nobody else need hear of.
void PrdShowShapesAnew(const KIVListValKIVBaseUnknown_var& products);
