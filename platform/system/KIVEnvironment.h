#pragma once

/// The value of an environment variable; null when it is not defined. An empty value counts as
/// defined.
const char* KIVGetEnv(const char* name);
/// Copies the value of a variable: `*copy` is to be freed with `delete[]`. Returns 0 when the
/// variable is defined; else `*copy` is null.
int KIVGetEnvValue(const char* name, char** copy);
/// Sets the variable for this process; null undefines it. 0 when done.
int KIVPutEnv(const char* name, const char* value);

/// Whether the variable is defined, whatever its value.
inline bool KIVIsEnvSet(const char* name) { return KIVGetEnv(name) != nullptr; }
/// Whether the variable was defined at the first call for it in this session. Later changes to the
/// variable have no effect.
bool KIVIsEnvSetOnce(const char* name);
