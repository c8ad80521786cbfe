// Hands the reader that KIV_FUZZ_READER names to libFuzzer. Works in the current folder, and writes
// the reader's seeds to corpus/ there.

#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "fuzz/Reader.h"

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t room);

namespace {

const FuzzReader* chosen = nullptr;

void MutateBytes(std::string& bytes) {
  const std::size_t size = bytes.size(), room = size + 64;
  bytes.resize(room);
  bytes.resize(LLVMFuzzerMutate(reinterpret_cast<std::uint8_t*>(bytes.data()), size, room));
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  const char* const name = std::getenv("KIV_FUZZ_READER");
  const auto found = FuzzReader::All().find(name ? name : "");
  if (found == FuzzReader::All().end()) {
    std::fputs("KIV_FUZZ_READER must name a source of fuzz/readers/\n", stderr);
    std::exit(2);
  }
  chosen = &found->second;
  int number = 0;
  for (const std::string& seed : chosen->Seeds()) {
    PutFile("corpus/seed-" + std::to_string(++number), seed);
  }
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  chosen->Feed({reinterpret_cast<const char*>(data), size});
  return 0;
}

/// One change in four ignores the form, so that the checks of the form get their share.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size,
                                               std::size_t room, unsigned seed) {
  std::string bytes(data, data + size);
  if (!chosen->mutate || seed % 4 == 0 || !chosen->mutate(bytes, seed, MutateBytes)) {
    return LLVMFuzzerMutate(data, size, room);
  }
  return bytes.copy(reinterpret_cast<char*>(data), room);
}
