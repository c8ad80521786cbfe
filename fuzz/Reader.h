#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// Changes some bytes at random, in place; their number may change.
using ByteMutator = std::function<void(std::string&)>;

/// The entry point of one reader of outside bytes. Its functions run in a new session, and in a
/// working folder that holds the sample assembly (Sample.h).
struct FuzzReader {
  /// Sound inputs, from the library's own writers where it has one.
  std::vector<std::string> (*seeds)();
  /// Reads the bytes and uses what they gave. False when they were refused; an exception is a
  /// finding.
  bool (*read)(std::string_view bytes);
  /// Optional: changes an input in a way that knows its form. False when it has not that form.
  bool (*mutate)(std::string& bytes, unsigned seed, const ByteMutator& mutateBytes) = nullptr;

  std::vector<std::string> Seeds() const;
  bool Feed(std::string_view bytes) const;

  /// By name.
  static std::map<std::string, FuzzReader>& All();
};

/// A static object of this type enters a reader in FuzzReader::All.
struct FuzzEntry {
  FuzzEntry(const char* name, FuzzReader reader) { FuzzReader::All()[name] = reader; }
};

/// All bytes of a file that must exist.
std::string BytesOf(const std::filesystem::path& file);
/// Makes or replaces a file, and the folders above it.
void PutFile(const std::filesystem::path& file, std::string_view bytes);
/// Takes the first byte off the input and makes it a number below `count`.
std::size_t TakeChoice(std::string_view& bytes, std::size_t count);
/// The input that begins with this choice.
std::string WithChoice(std::size_t choice, std::string_view bytes);
