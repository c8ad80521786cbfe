#pragma once

// Copies that have lost their element, and pointers that have lost their target: what the store
// remembers of them, and how they find it again.
//
// A user moves a bolt in one pump of Line.KIVProduct. That is stored there, in a copy whose element
// is the bolt in Pump.KIVProduct. Somebody deletes or replaces the bolt; Line is saved, closed and
// opened meanwhile; then an undo, a redo, a paste or a close of Pump without a save brings the bolt
// back. What the user did must be there again, and must not go to another bolt.
//
// A copy keeps the identity of its element as its origin. By that it searches whenever its father
// gets a reference, when an element with that origin is asked for, and after each undo and redo.
//
// What is remembered meanwhile, and a test that fails without it:
//
//   mark               set by                                cleared by
//
//   of a copy:
//   lostElement        Reattach, when the father's new       Reattach, when it finds an element
//                      reference lacks the element
//     Histories.ARedoPlacesAComponentAgainWhoseFormerReferenceHadItsPlaceBackMeanwhile
//   wasAttachedByLoad  Reattach, when it finds an element    TakeLoadedCopiesAlong
//                      that has come without the copy
//     Links.ACopyFollowsAnExchangeThatItMissed
//   isLeftOver         LeaveToFormer, PutInAsCopy, a load    Reattach, when it finds an element
//     Links.WhatWasSaidOfARemovedElementIsSavedAsLongAsThatCanComeBack
//
//   of an element that was removed:
//   isInFile           loading and saving                    the save that leaves it out
//     Histories.WhatAnUndoElsewhereBringsBackIsStillToBeSaved
//   isBuried           Bury, when no undo brings it back     never: that save ends the element
//     Links.ASavedCopyOfAFileEndsNothingThatWasSaidOfElementsInTheOriginal
//
//   of a pointer from another document, and of the stand-in that it leads to meanwhile:
//   wasBound           a link that finds its target          SpreadOrigin
//     Links.WrittenAgainAsTheyAreStayWithThePlaceThatTheyName
//   isDeleted          StandInFor, for a deleted target      the close of the target's document
//     Links.ToAFeatureThatNothingBringsBackAreEmpty
//
//   list in World      filled by                             emptied by
//
//   lostCopies         AwaitElement                          ReattachLostCopies, after a replay
//     Links.ACopyLoadedWhileItsElementIsRemovedStaysStoredAndComesBackWithTheUndo
//   looseLinks         ReleaseForeignPointers, StandInFor    FollowLooseLinks, after a replay
//     Links.FromOtherDocumentsLeadToWhateverTakesThePlaceOfTheirTarget
//   idsInClipboard     KIVSpecSuccession::Keep, after a cut  the end of that succession
//     Clipboard.AnAssemblyThatIsClosedDuringThePasteStillHasWhatItSaidOfThePart

#include <set>

#include "platform/feature/store/Life.h"
#include "platform/feature/store/Store.h"

namespace kiv_feature {

/// A copy that has lost its element.
inline bool IsDetached(const Feature& copy) { return !copy.reference; }
/// Whether the copy's element has lost its identity to another one, rather than being merely
/// removed.
bool HasExchangedElement(const Feature& copy);
/// Whether an undo, a paste or a close without a save may bring back the element of a copy that was
/// loaded without it.
bool MayElementComeBack(const Feature& copy);

/// The copy searches for its element at the end of the next undo or redo.
inline void AwaitElement(Feature& copy) { World::Get().lostCopies[copy.serial] = &copy; }
/// For a feature that has come back: the same for those copies below it whose elements were
/// exchanged meanwhile. A copy that was there at the exchange has a successor.
void AwaitExchangedElements(const Feature& father);

/// The copy gets this element, and the copies below it look for theirs.
void AttachCopy(Feature& copy, Feature& element);
/// The copy loses its element, and so do the copies below it. A copy that was never stored is
/// purged.
void Detach(Feature& copy);
void DetachBelow(const Feature& father);
/// After its reference has changed: the copies below it and below its instances look for their
/// elements again.
void Reattach(Feature& feature);
/// The same for one copy that was just put below its father, and for copies in other assemblies
/// that may have waited for it. Its neighbours are left alone: often they are put there by the
/// thousand.
void ReattachCopy(Feature& copy);
/// All copies in `lostCopies` look for their elements: an undo, a redo or the start-up of a
/// document may have brought them back.
void ReattachLostCopies();
/// The same for copies with these origins only, after other elements have got these identities.
void ReattachCopiesThatAwait(const std::set<KIVFeatureId>& origins);

/// Call this before an element becomes a copy, or ceases to be one. Copies that have found the
/// element when they were loaded go along with it from now on, as if they had always been there.
/// The document of the element records that, and can undo it also when the documents of the copies
/// have been closed.
void TakeLoadedCopiesAlong(const Feature& element);
/// The element gives up an identity by which copies have found it when they were loaded. At the end
/// of the undo, these copies look for the feature that has that identity then.
void ReleaseLoadedCopies(Feature& element);
/// For an element that was a copy until its father got another reference, and has been removed
/// since. When its document is closed without a save, it is that copy again. So copies of it in
/// other documents wait for an element with the identity that it had as a copy.
void LeaveToFormer(const Feature& element);
/// The origin of the element has changed, and so does that of its copies.
void SpreadOrigin(Feature& element);

/// Which pointers are released: all, or only those that a link has led there.
enum class Release { All, Bound };
/// Pointers from other documents lead to whichever feature has the identity that their file names.
/// Call this before the element gives its own up, and FollowLooseLinks when all is in place again.
void ReleaseForeignPointers(Feature& element, Release which = Release::All);
/// The pointers in `looseLinks` look for their targets.
void FollowLooseLinks();

}  // namespace kiv_feature
