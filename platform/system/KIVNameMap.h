#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

struct KIVNameHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view name) const {
    return std::hash<std::string_view>()(name);
  }
};

/// A map by name that is searched with any narrow text, without building a key from it.
template <class T>
using KIVNameMap = std::unordered_map<std::string, T, KIVNameHash, std::equal_to<>>;
