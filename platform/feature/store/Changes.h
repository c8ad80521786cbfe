#pragma once

// The few changes of which every write consists; callers have checked that they are allowed.
//
// A change holds the other state of what it concerns, and swaps it with the present one. Doing,
// undoing and redoing are the same swap, so there is no second piece of code that could disagree.

#include "platform/feature/store/History.h"

namespace kiv_feature {

void RecordCreation(Feature& feature);
/// Returns the entry when nothing is recorded. A removed feature is purged when the caller deletes
/// that entry.
std::unique_ptr<Entry> SetRemoved(Feature& feature, bool isRemoved);

/// A slot without content, with what the feature has declared for the attribute and these bits.
Slot NewSlot(const Feature& holder, const Key& key, std::uint8_t state);
/// Puts the slot in the place of the present one, with a new stamp. Of an owned attribute only the
/// state changes.
void WriteSlot(Feature& holder, Slot slot);
/// Changes the state alone, whatever the kind.
void WriteState(Feature& holder, const Key& key, std::uint8_t state);

/// These two need a list that is the holder's own.
void InsertPointer(Feature& holder, const Key& key, int index, Feature* target);
void ErasePointer(Feature& holder, const Key& key, int index);

/// The element has no father, or stands in this very attribute. A copy becomes a left-over element.
void PutIn(Feature& element, Feature& father, const Key& role, int index);
/// The same, but the element becomes a copy below the father: of the feature that it was made from.
/// An element that was made from a start-up becomes a copy of a feature that is not loaded, and
/// notes `origin` as the identity of that feature.
void PutInAsCopy(Feature& element, Feature& father, const Key& role, KIVFeatureId origin);
/// The element loses its father, and is no copy any more.
void TakeOut(Feature& element);

/// For a feature that is no copy.
void WriteReference(Feature& feature, Feature* reference);

/// The feature gets that identity, and the one that has it just now gets the other.
void WriteId(Feature& feature, KIVFeatureId id);
void WriteName(Feature& feature, const KIVUnicodeString& name);
void WriteUpdateState(Feature& feature, Mark mark, std::int32_t updateStamp,
                      bool isFoundAgain = false);
void WriteTimeStamp(Feature& feature, std::int32_t stamp);

}  // namespace kiv_feature
