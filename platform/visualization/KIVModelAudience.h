#pragma once

/// How many dispatchers of model events and graphic representations of objects exist. While it is
/// 0 nobody can hear a notification. It counts objects, so it needs no reset with the session.
inline int KIVModelAudience = 0;
