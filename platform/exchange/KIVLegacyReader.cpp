/*
 * Keeps one legacy reader in the session state, where SetReader stores it and GetReader finds it,
 * and looks up model files on disk.
 */
#include "platform/exchange/KIVLegacyReader.h"

#include <filesystem>

#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct LegacyReading {
  KIVLegacyReader_var reader;
};

}  // namespace

KIVLegacyReader* KIVLegacyReader::GetReader() { return KIVSessionState<LegacyReading>().reader; }

void KIVLegacyReader::SetReader(KIVLegacyReader* reader) {
  KIVSessionState<LegacyReading>().reader = reader;
}

KIVListValKIVUnicodeString KIVQ8NamingFilter(const KIVUnicodeString& title) { return {title}; }

int FindDocumentPath(const KIVUnicodeString& directory, const KIVUnicodeString& file,
                     KIVUnicodeString& path) {
  const KIVUnicodeString candidate = KIVMakePath(directory, file);
  // With an error code, is_regular_file reports a failure as false instead of throwing, so the
  // result is 0. A directory of that name also gives 0.
  std::error_code ignored;
  if (!std::filesystem::is_regular_file(KIVToPath(candidate), ignored)) return 0;
  path = candidate;
  return 1;
}
