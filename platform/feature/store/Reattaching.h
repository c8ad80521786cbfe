#pragma once

// Copies that have lost their element, and pointers that have lost their target: what the store
// remembers of them, and how they find it again.
//
// A user moves a bolt in one pump of Line.KIVProduct. That is stored there, in a copy whose element
// is the bolt in Pump.KIVProduct. Somebody deletes or replaces the bolt; Line is saved, closed and
// opened meanwhile; then an undo, a redo, a paste or a close of Pump without a save brings the bolt
// back. What the user did must be there again, and must not go to another bolt.
//
// A copy keeps the identity of its element as its origin. It searches for the feature with that
// identity when its father gets a reference, when ElementByOrigin is asked for that origin, and
// after each undo and redo.
//
// What is remembered meanwhile, and a test that fails without it:
//
//   mark               set by                                cleared by
//
//   of a copy:
//   lostElement        Reattach, when the father's new       Reattach, when it finds an element
//                      reference lacks the element
//     Clipboard.WhatPointsAtAComponentPointsAtWhatComesInItsPlace
//   wasAttachedByLoad  Reattach, when the copy gets another  TakeLoadedCopiesAlong
//                      element than `lostElement`, as after
//                      a load
//     Links.ACopyFollowsAnExchangeThatItMissed
//   isLeftOver         LeaveToFormer, PutInAsCopy, a load    Reattach, when it finds an element
//     Links.WhatWasSaidOfARemovedElementIsSavedAsLongAsThatCanComeBack
//
//   of an element that was removed:
//   isInFile           loading and saving                    the save that leaves it out
//     Histories.WhatAnUndoElsewhereBringsBackIsStillToBeSaved
//   isBuried           Bury, when no undo brings it back     never: the save that leaves the
//                                                            element out of the file purges it
//     Links.WhatWasSaidOfARemovedElementOutlivesTheUndoUntilItsFileIsSaved
//
//   of a pointer from another document, and of the stand-in that it leads to meanwhile:
//   wasBound           a link that finds its target          SpreadOrigin
//     Links.WrittenAgainAsTheyAreStayWithThePlaceThatTheyName
//   isDeleted          StandInFor, for a deleted target;     the close of the target's document
//                      FollowLooseLinks, when a link finds
//                      nothing in an open document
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
/// Whether another feature has taken over the identity of the copy's element, as when a component
/// is replaced. False when that element was merely removed.
bool HasExchangedElement(const Feature& copy);
/// Whether an undo, a paste or a close without a save may bring back the element of a copy that was
/// loaded without it.
bool MayElementComeBack(const Feature& copy);

/// The copy searches for its element at the end of the next undo or redo.
inline void AwaitElement(Feature& copy) { World::Get().lostCopies[copy.serial] = &copy; }
/// Call this when `father` has come back after a removal. Calls AwaitElement for each copy below
/// `father` for which HasExchangedElement holds, unless a newer copy has taken its place.
void AwaitExchangedElements(const Feature& father);

/// The copy gets this element, and the copies below it look for theirs.
void AttachCopy(Feature& copy, Feature& element);
/// The copy loses its element, and the copies below it lose what belongs to that element. A copy
/// that was never stored is purged.
void Detach(Feature& copy);
/// Call this when the reference of the father is unloaded: all copies below the father lose their
/// elements.
void DetachBelow(const Feature& father);
/// Call this after the feature's reference has changed: the copies below the feature, and below its
/// instances, look for their elements again.
void Reattach(Feature& feature);
/// Call this after one copy was put below its father. The copy looks for its element, and the
/// copies below the father's instances look for theirs, which may be this copy. Other copies below
/// the father do not search: often they are put there by the thousand.
void ReattachCopy(Feature& copy);
/// All copies in `lostCopies` look for their elements. Call this when an undo, a redo or the
/// start-up of a document may have brought elements back.
void ReattachLostCopies();
/// The copies in `lostCopies` that have one of these origins look for their elements. Call this
/// after other features have got these identities.
void ReattachCopiesThatAwait(const std::set<KIVFeatureId>& origins);

/// Call this before an element becomes a copy, or ceases to be one. It clears `wasAttachedByLoad`
/// of the element's copies: from now on they stay with the element when its identity changes, as if
/// they had been loaded all the time. That is recorded in the document of the element, so an undo
/// works even when the documents of the copies have been closed.
///
/// Plant.KIVProduct has moved the bolt in Pump.1 of Line.KIVProduct, and was closed and opened. Now
/// Pump.1 gets another version of the pump. The bolt has to stay where Plant has put it, also after
/// the undo (Replacing.WithARelatedReferenceKeepsWhatAssembliesAboveHadSaidWhenTheyWereOpened).
void TakeLoadedCopiesAlong(const Feature& element);
/// Call this when the element gives up its identity. Copies with `wasAttachedByLoad` have found the
/// element by that identity, so they lose it. At the end of the undo they look for the feature that
/// has the identity then.
///
/// Line.KIVProduct has moved the bolt in Pump.1, and then removed Pump.1. Meanwhile the bolt is
/// replaced in Pump.KIVProduct. Line's undo brings Pump.1 back, and the new bolt has the position.
/// An undo in Pump puts the former bolt back: that must have the position then
/// (Links.ACopyFollowsAnExchangeThatItMissed).
void ReleaseLoadedCopies(Feature& element);
/// Call this when an element was removed that had been a copy until its father got another
/// reference. If its document is closed without a save, the next open shows that copy again. So the
/// element's own copies in other documents lose it, and wait for an element with the identity that
/// it had as a copy.
///
/// In Pump.KIVProduct, Bolt.1 gets the reference of a nut, so the connector that it showed of the
/// bolt goes. Line.KIVProduct has a joint on that connector, and is saved. Then Pump is closed
/// without a save. Bolt.1 is a bolt again, and has to have its joint
/// (JointsAbove.AreBackWhenAReplacementThatTheyHaveSeenIsNeverSaved).
void LeaveToFormer(const Feature& element);
/// Call this after the origin of the element has changed: its copies get the same origin.
void SpreadOrigin(Feature& element);

/// Which pointers ReleaseForeignPointers releases: all, or only those that have found the element
/// through a stored link (`wasBound`).
enum class Release { All, Bound };
/// Call this before the element gives up its identity. Pointers from other documents at the element
/// or below it become links in `looseLinks`. Then call FollowLooseLinks: they find the feature that
/// has the identity by then.
void ReleaseForeignPointers(Feature& element, Release which = Release::All);
/// Each link in `looseLinks` looks for its target in the open documents. One that finds nothing
/// there stays in the list, and counts as a link to a deleted feature as long as IsLost says so
/// (Links.ToWhatAPartHasLostStayEmptyWhenTheComponentIsReplacedUntilTheUndoBringsItBack).
void FollowLooseLinks();

}  // namespace kiv_feature
