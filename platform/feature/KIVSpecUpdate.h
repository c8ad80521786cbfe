#pragma once

// Inputs and stamps. A new stamp is the present second, or the old stamp plus 1 when that is more.
// A stamp that an undo has taken back is not given out again.

#include <ctime>

#include "platform/feature/KIVISpecObject.h"

/// From now on, a write of that attribute marks the observer as out of date: a write on the holder,
/// or on a feature from which the holder inherits the value. For the session. A second call changes
/// nothing.
HRESULT KIVSpecAddINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                              KIVISpecAttrKey* key, int = 0);
/// Takes KIVSpecAddINAttribute back. Nothing happens when there is no such input.
HRESULT KIVSpecRemoveINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                                 KIVISpecAttrKey* key);
/// Marks as out of date the features that have `input` as an input (KIVISpecObject::AddINObject),
/// as a mark on `input` itself would.
void KIVSpecMarkObservers(KIVISpecObject* input);
/// Call it when a value of the feature was written, to have it up to date at once. Does what
/// SetUpToDate(0) and then Update do, but stores no mark for the time between the two.
void KIVSpecUpdateAnew(KIVISpecObject* feature);
/// The features that the observer has as inputs (KIVISpecObject::AddINObject).
KIVListValKIVISpecObject_var KIVSpecListInputs(KIVISpecObject* observer);
/// Removes all inputs of the observer, features and attributes alike.
void KIVSpecRemoveAllINs(KIVISpecObject* observer);

/// The features of the session that answer the interface and are marked as out of date, or have an
/// input that was updated after them; the oldest first. A copy that only shows its element's mark
/// is left out. Walks no document: the cost is that of the features that are out of date.
KIVListValKIVISpecObject_var KIVSpecListOutOfDate(const char* interfaceName);

/// Stamps are seconds since 1970 in 32 bits, and 0 means none. They wrap, so only this function
/// compares them: by their difference, which holds while they lie less than 68 years apart.
inline bool KIVSpecIsLater(int stamp, int other) {
  return stamp != 0 && (other == 0 || int(unsigned(stamp) - unsigned(other)) > 0);
}

/// As KIVISpecObject::GetTimeStamp, but a copy that has been written or stamped answers its own
/// stamp, also when its element has a later one.
int KIVSpecGetTimeStampWithoutSync(KIVISpecObject* feature);
HRESULT KIVSpecSetTimeStamp(KIVISpecObject* feature, time_t stamp, int = 0);

/// How often the attribute has been written, on any feature; undo and redo count too. As long as
/// the number is the same, values that a program has read from the attribute are still right,
/// unless documents were opened or closed.
std::uint64_t KIVSpecCountChanges(KIVISpecAttrKey* key);
/// How often an undo, a redo or the taking back of a command has ended.
std::uint64_t KIVSpecCountReplays();

class KIVSpecNewEvents {
 public:
  /// Sent by a feature, without notification, when an update has given it a new stamp.
  static const char* UpdateStampEvent();
};
