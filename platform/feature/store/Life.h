#pragma once

// How features come and go.
//
// When a feature is removed, all that it owns goes with it, and so do the copies in all documents.
// The history records only the removal of the feature itself; LifeAllowed derives the rest from
// that, also when an undo brings the feature back.
//
// A removed feature stays in memory as long as an undo or, see Bury, a close without a save may
// bring it back. So MayElementComeBack has only to look whether it is there.
//
// The states of a copy, and who leads there:
//
//   state             life     marks       by
//   shown             Alive                CopyOf makes it; Refresh, when all it depends on is back
//   asleep            Dormant              Refresh, after Detach: its element, or that of a feature
//                                          above it, is not loaded. Reattach finds it again
//   away elsewhere    Absent               Refresh: its element was removed in another document.
//                                          It stays in the file, which may outlive that removal
//   away with others  Removed              Refresh: its father or its element was removed, or the
//                                          attribute is shared, or unset or frozen there
//   removed itself    Removed  isRemoved   Delete. An undo or a synchronization brings it back
//   gone              Gone                 Purge, for good: one without a number as soon as its
//                                          element goes, any other with its document, or when
//                                          nothing brings its element back
//
// While the state changes, `fate` has the new life already and `life` still the old one. So the
// copy itself still answers, while what depends on it changes.
//
//   isInLifeCycle     while Remove runs its LifeCycleObject, which may lead to Remove again
//   knowsItIsGone     from TellGone, which tells its extensions once, to Purge
//
// Two marks tell where a feature comes from:
//
//   isLeftOver        it was a copy until Plug gave its father another reference. Now it is an own
//                     element, till the next synchronization makes it a copy again or removes it
//   goesWithItsStep   it was made in a step that is recorded, and whose undo removes it
//
// Reattaching.h lists the marks of copies whose element may come back.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// A new feature without father; undoable. With null as `reference` it inherits nothing, like a
/// reference product.
Feature& Create(const StartUp& type, Feature* reference, Container& container,
                const KIVUnicodeString& name);
/// A new feature made from `reference`, a live feature or start-up. Null when that or the container
/// does not allow it.
Feature* Instantiate(Feature& reference, Container* container, const KIVUnicodeString& name);

/// The copy, in whatever state, of an element that belongs to the father's reference.
Feature* ExistingCopy(const Feature& father, const Feature& element);
/// The live copy of an element that belongs to the father's reference, made when missing; null when
/// the father does not show the element.
///
///   Pump            Line                      Plant
///   └ inlet         └ Pump.1                  └ Line.1
///                     └ inlet'                  └ Pump.1'
///                                                 └ inlet"
///
/// With Pump.1 made from Pump and Line.1 from Line, CopyOf(Pump.1, inlet) is inlet'. A copy is made
/// from what its father's reference shows, so inlet" is CopyOf(Pump.1', inlet').
Feature* CopyOf(Feature& father, Feature& element);

/// The best state that the feature can have, given the states of its father and, for a copy, of its
/// element.
Life LifeAllowed(const Feature& feature);
/// Gives the feature the state that LifeAllowed tells. Then does the same for all that depends on
/// it: what lies below it, its copies, and the copies without an element that lie below its
/// instances.
void Refresh(Feature& feature);

/// Puts a feature without father into the father's list for `role`, at the index. A copy goes into
/// the father's table of copies instead.
void JoinFather(Feature& feature, Feature& father, const Key& role, int index);
/// Takes the feature out of its father's list or table of copies. Like JoinFather, it leaves the
/// father's `anchors` to the caller.
void LeaveFather(Feature& feature);
/// Call ForgetRemovedCopy before a change of `isRemoved`, and NoteRemovedCopy after it: they keep
/// the father's `removedCopies` right.
void ForgetRemovedCopy(Feature& feature);
void NoteRemovedCopy(Feature& feature);

/// Deletes the feature, with what lies below it and its copies. Every `remove(0)` ends here.
void Delete(Feature& feature);
/// Deletes it through its LifeCycleObject. False when that refuses.
bool Remove(Feature& feature);

enum class Cause {
  Deletion,  ///< Nothing brings it back, so its copies end with it, with all that they have.
  Unloading
};
/// Tells the feature's extensions that it will never come back, unless they were told already.
void TellGone(Feature& feature);
/// Makes the feature Gone, with what lies below it. Pointers at it from other documents then lead
/// to a stand-in, those of its own document to nothing.
void Purge(Feature& feature, Cause cause);
/// Call this for a removed feature that no undo can bring back any more. If its file does not have
/// it, it is purged. Otherwise a close without a save would bring it back, so it stays, with what
/// other documents have stored for copies of it, until a save has left it out of the file.
///
/// Line.KIVProduct has moved the bolt in Pump.1. The bolt is removed in Pump.KIVProduct, and
/// KIVDocument::EmptyUndo ends its undo. Line is saved, and Pump is closed without a save: the bolt
/// is back, and has to be where Line has put it
/// (Links.WhatWasSaidOfARemovedElementOutlivesTheUndoUntilItsFileIsSaved).
void Bury(Feature& removed);
/// Whether no undo concerns the feature any more: it is Gone, or Bury was called for it or for a
/// feature above it.
bool HasEnded(const Feature& feature);

}  // namespace kiv_feature
