#pragma once

// The few changes of which every write consists; callers have checked that they are allowed.
//
// A change holds the other state of what it concerns, and swaps it with the present one. Doing,
// undoing and redoing are the same swap, so there is no second piece of code that could disagree.

#include "platform/feature/store/History.h"

namespace kiv_feature {

/// Open this around changes that only follow from one elsewhere, as when pointers go on to what has
/// taken the place of their target. They are no edit of a document that a command has made and the
/// user has undone.
class FollowingChange {
 public:
  FollowingChange() { ++s_open; }
  ~FollowingChange() { --s_open; }
  FollowingChange(const FollowingChange&) = delete;

  static bool IsOpen() { return s_open > 0; }

 private:
  static inline int s_open = 0;
};

void RecordCreation(Feature& feature);
/// Removes the feature, or brings it back. Returns null when the history has recorded the change,
/// else the entry for it: a removed feature is purged when the caller deletes that entry.
std::unique_ptr<Entry> SetRemoved(Feature& feature, bool isRemoved);

/// A new slot without content. Its state has the bits given, and those of kDeclaration that the
/// feature has for the attribute already.
Slot NewSlot(const Feature& holder, const Key& key, std::uint8_t state);
/// Puts the slot in the place of the present one. It gets a new stamp, unless it has one: a clone
/// keeps that of the value that it copies. Of an owned attribute only the state changes.
void WriteSlot(Feature& holder, Slot slot);
/// Changes only the state of the slot, whatever the kind of the attribute.
void WriteState(Feature& holder, const Key& key, std::uint8_t state);

/// Change a list of pointers, which must be the holder's own.
void InsertPointer(Feature& holder, const Key& key, int index, Feature* target);
void ErasePointer(Feature& holder, const Key& key, int index);

/// Puts the element into an owned attribute. It must have no father, or stand in that very
/// attribute. A copy becomes an own element with the mark `isLeftOver`.
void PutIn(Feature& element, Feature& father, const Key& role, int index);
/// Makes the element a copy, below the father, of the feature that it was made from. An element
/// that was made from a start-up becomes a copy of a feature that is not loaded, and notes `origin`
/// as the identity of that feature.
void PutInAsCopy(Feature& element, Feature& father, const Key& role, KIVFeatureId origin);
/// The element loses its father, and is no copy any more.
void TakeOut(Feature& element);

/// Gives another reference to a feature that is no copy.
void WriteReference(Feature& feature, Feature* reference);

/// Gives the feature that identity. The feature that has it so far gets the one of `feature`.
void WriteId(Feature& feature, KIVFeatureId id);
void WriteName(Feature& feature, const KIVUnicodeString& name);
void WriteUpdateState(Feature& feature, Mark mark, std::int32_t updateStamp,
                      bool isFoundAgain = false);
void WriteTimeStamp(Feature& feature, std::int32_t stamp);

}  // namespace kiv_feature
