#pragma once

// How features come and go.
//
// Only the removal of the topmost feature is a change that the history knows of. That what it owns,
// and its copies in all documents, go and come back with it follows from LifeAllowed.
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
//   removed here      Removed  isRemoved   Delete. Undone by its undo, and by a synchronization
//   gone              Gone                 Purge, for good: one without a number as soon as its
//                                          element goes, any other with its document, or when
//                                          nothing brings its element back
//
// On the way, `fate` is the life that comes next: what depends on the copy goes by that, while it
// still answers itself.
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

/// A new feature without father; undoable. Without a reference it is a start-up of its own.
Feature& Create(const StartUp& type, Feature* reference, Container& container,
                const KIVUnicodeString& name);
/// The same from a live feature or start-up. Null when one of them does not allow it.
Feature* Instantiate(Feature& reference, Container* container, const KIVUnicodeString& name);

/// The copy, in whatever state, of an element that belongs to the father's reference.
Feature* ExistingCopy(const Feature& father, const Feature& element);
/// The live copy of such an element, made when missing; null when the father does not show it.
///
///   Pump            Line                      Plant
///   └ inlet         └ Pump.1                  └ Line.1
///                     └ inlet'                  └ Pump.1'
///                                                 └ inlet"
///
/// With Pump.1 made from Pump and Line.1 from Line, CopyOf(Pump.1, inlet) is inlet'. A copy is made
/// from what its father's reference shows, so inlet" is CopyOf(Pump.1', inlet').
Feature* CopyOf(Feature& father, Feature& element);

/// The best life that its father and, for a copy, its element leave to it.
Life LifeAllowed(const Feature& feature);
/// Brings its life, and that of all that depends on it, in line with what is allowed.
void Refresh(Feature& feature);

/// Puts a feature without father into its father's list at the index or, as a copy, into the table.
void JoinFather(Feature& feature, Feature& father, const Key& role, int index);
/// The reverse. Neither counts the father's anchors.
void LeaveFather(Feature& feature);
/// Call these around a change of `isRemoved`.
void ForgetRemovedCopy(Feature& feature);
void NoteRemovedCopy(Feature& feature);

/// The deletion in which every `remove(0)` ends.
void Delete(Feature& feature);
/// Deletes it through its LifeCycleObject. False when that refuses.
bool Remove(Feature& feature);

enum class Cause {
  Deletion,  ///< Nothing brings it back, so its copies end with it, with all that they have.
  Unloading
};
/// Tells its extensions that it goes for good, unless they know.
void TellGone(Feature& feature);
/// Makes it Gone, with what lies below it. Pointers at it from other documents lead to a stand-in
/// then, those of its own document to nothing.
void Purge(Feature& feature, Cause cause);
/// For a removed feature that no undo brings back. While its file has it, a close without a save
/// would, so the feature stays, and with it what other documents have stored for copies of it. The
/// save that leaves it out of the file ends it.
void Bury(Feature& removed);
/// Gone, or buried with what lies above it: no undo concerns it any more.
bool HasEnded(const Feature& feature);

}  // namespace kiv_feature
