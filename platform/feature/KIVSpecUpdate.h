#pragma once

// Inputs and stamps. A new stamp is the present second, or the old stamp plus 1 when that is more.

#include <ctime>

#include "platform/feature/KIVISpecObject.h"

/// From now on a write of that attribute, on the holder or where it inherits it from, marks the
/// observer as out of date. For the session; twice is once.
HRESULT KIVSpecAddINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                              KIVISpecAttrKey* key, int = 0);
/// Nothing happens when there is no such input.
HRESULT KIVSpecRemoveINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                                 KIVISpecAttrKey* key);

/// Whether any feature of the session is marked, or has an input that was updated after it. Walks
/// no document, so it spares a search for such features when there are none.
bool KIVSpecIsAnythingOutOfDate();

/// As KIVISpecObject::GetTimeStamp, but a copy that has been written or stamped answers its own
/// stamp, also when its element has a later one.
int KIVSpecGetTimeStampWithoutSync(KIVISpecObject* feature);
HRESULT KIVSpecSetTimeStamp(KIVISpecObject* feature, time_t stamp, int = 0);

class KIVSpecNewEvents {
 public:
  /// Sent by a feature, without notification, when an update has given it a new stamp.
  static const char* UpdateStampEvent();
};
