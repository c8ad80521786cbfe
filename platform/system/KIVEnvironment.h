#pragma once

/// Null when the variable is not defined. An empty value counts as set.
const char* KIVGetEnv(const char* name);
/// 0 when it is defined; `*copy` is then its value, to be freed with `delete[]`, else null.
int KIVGetEnvValue(const char* name, char** copy);
/// Sets the variable for this process; null undefines it. 0 when done.
int KIVPutEnv(const char* name, const char* value);

/// Whether the variable is defined, whatever its value.
inline bool KIVIsEnvSet(const char* name) { return KIVGetEnv(name) != nullptr; }
/// The same for a switch that is read once: the first answer holds for the session.
bool KIVIsEnvSetOnce(const char* name);
