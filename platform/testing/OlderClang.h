#pragma once

// The test builders use std::source_location, which the standard library hides from clang 14.

#include <source_location>

#ifndef __cpp_lib_source_location
#include <experimental/source_location>

namespace std {
using experimental::source_location;
}
#endif
