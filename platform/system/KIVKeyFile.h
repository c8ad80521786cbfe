#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

/// The form of message catalogs, resource catalogs and settings: UTF-8, one entry a line.
///
///     # a comment
///     Title = Bill Of Material
///     Blank = " "              quotes keep blanks at the ends; inside them \" \\ and \n
///     Order = [2, 1, "three"]  an array
struct KIVKeyFile {
  struct Item {
    std::string text;
    bool quoted = false;
  };
  struct Entry {
    std::string key;
    std::vector<Item> items;  ///< exactly one, unless it is an array
    bool isArray = false;
  };

  /// Reads the entries of a text; nothing when one line is malformed, since half a file would be
  /// mistaken for a whole one.
  static std::optional<KIVKeyFile> Parse(std::string_view text);
  /// Reads the entries of a file; nothing when it cannot be read, or one line is malformed.
  static std::optional<KIVKeyFile> Read(const std::filesystem::path& path);
  std::string ToText() const;

  std::vector<Entry> entries;
};
