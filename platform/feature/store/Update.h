#pragma once

// Marks, update stamps, and who goes out of date with whom.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// Whether the feature is marked as out of date. A copy without a mark of its own has the mark of
/// the feature that it is a copy of.
bool IsMarked(const Feature& feature);
/// The stamp of the feature's last update. A copy changes with its element, so a later update of
/// the element counts.
std::int32_t UpdateStampOf(const Feature& feature);
/// Whether an input was updated after the feature, or lost by an undo an update that it has seen.
bool HasChangedInput(const Feature& feature);

/// Makes KIVSpecListOutOfDate look at the feature, since it was marked as out of date or an input
/// has a new stamp. ClearSuspicion takes that back, and answers whether there was anything to take
/// back.
void Suspect(Feature& feature);
bool ClearSuspicion(const Feature& feature);
/// Call this when the mark or the update stamp of the feature was written: by a change, its undo,
/// or a load. It calls Suspect for the features that may be out of date now.
void NoteUpdateState(Feature& feature, bool hasNewStamp);

/// For `isFoundAgain`, see KIVSpecMarkAsFound.
void MarkOutOfDate(Feature& feature, bool isFoundAgain = false);
void ClearMark(Feature& feature, bool isFoundAgain = false);
/// Clears the mark, gives a new stamp and announces it.
void FinishUpdate(Feature& feature);
/// For a clone: it is as up to date as what it was made from, and goes out of date with the same
/// inputs. An instance is left as it is: whoever links one with its reference links its clone, too.
void TakeUpdateState(const Feature& from, Feature& to);
/// Marks the features that have this input, or this attribute as input, as out of date. Call it
/// when the input went out of date, or when the attribute was written.
void MarkObserversOf(Feature& input);
void MarkObserversOf(Feature& holder, const Key& key);

/// A null key stands for the input as a whole.
void AddDependency(Feature& observer, Feature& input, const Key* key);
void RemoveDependency(Feature& observer, Feature& input, const Key* key);
void DropDependencies(Feature& feature);
/// The features that have this input, in the order in which they were made. Also removed ones: an
/// undo may bring them back, and they have to know what they have missed.
std::vector<Feature*> ObserversOf(const Feature& input, const Key* key);

}  // namespace kiv_feature
