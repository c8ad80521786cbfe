/*
 * Runs a reader between two fixed steps: the sample files are restored before it, and the session
 * is reset after it, even when it throws. Readers are kept by name in one map, which FuzzEntry
 * objects fill before main. The helpers move whole files and the leading choice byte of an input.
 */
#include "fuzz/Reader.h"

#include <fstream>

#include "fuzz/Sample.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"

namespace {

/// Nothing that one input did is left for the next.
struct FreshStart {
  FreshStart() { RestoreSample(); }
  ~FreshStart() { KIVResetSession(); }
};

}  // namespace

std::vector<std::string> FuzzReader::Seeds() const {
  const FreshStart start;
  return seeds();
}

bool FuzzReader::Feed(std::string_view bytes) const {
  const FreshStart start;
  return read(bytes);
}

std::map<std::string, FuzzReader>& FuzzReader::All() {
  // A local static is built on first use, so it is ready for entries in other files, whatever
  // order their static objects start in.
  static std::map<std::string, FuzzReader> readers;
  return readers;
}

std::string BytesOf(const std::filesystem::path& file) { return KIVReadFile(file).value(); }

void PutFile(const std::filesystem::path& file, std::string_view bytes) {
  if (file.has_parent_path()) std::filesystem::create_directories(file.parent_path());
  std::ofstream(file, std::ios::binary) << bytes;
}

std::size_t TakeChoice(std::string_view& bytes, std::size_t count) {
  if (bytes.empty()) return 0;
  const unsigned char choice = bytes.front();
  bytes.remove_prefix(1);
  // Byte 10 with a count of 8 gives 2. The count must not be 0.
  return choice % count;
}

std::string WithChoice(std::size_t choice, std::string_view bytes) {
  return std::string(1, static_cast<char>(choice)).append(bytes);
}
