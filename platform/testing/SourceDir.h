#pragma once

/// Root of the checkout that the tests were built from, for the cases that are kept as files.
extern const char* const KIV_SOURCE_DIR;
