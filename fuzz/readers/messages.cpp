// One catalog of messages or resources, in a copy of the data folder.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVKeyFile.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/testing/ScopedEnv.h"
#include "product/model/KIVPrdSelectionServices.h"
#include "product/model/PrdLists.h"

namespace fs = std::filesystem;

namespace {

// An input names a catalog by its place here, and so does the test of findings, with 0 and 1.
// Another order would give existing inputs another meaning.
const fs::path kCatalogs[] = {
    "resources/KIVAsmBom.txt",      "resources/KIVPrdShapeFileExtractor.txt",
    "messages/KIVAsmBom.txt",       "messages/KIVPrdNavigNls.txt",
    "messages/ProductModelNLS.txt", "messages/KIVFMSaveLoadError.txt"};

std::vector<std::string> Seeds() {
  std::vector<std::string> seeds;
  for (const fs::path& catalog : kCatalogs) {
    seeds.push_back(WithChoice(seeds.size(), BytesOf(KIVGetDataFolder() / catalog)));
  }
  return seeds;
}

bool Read(std::string_view bytes) {
  const fs::path& chosen = kCatalogs[TakeChoice(bytes, std::size(kCatalogs))];
  const std::optional<KIVKeyFile> parsed = KIVKeyFile::Parse(bytes);
  if (!parsed) return false;

  // The copy is made once for each working folder; later inputs find it there.
  if (!fs::exists("data")) fs::copy(KIVGetDataFolder() / "", "data", fs::copy_options::recursive);
  // All catalogs are written each time, so that the one changed by the input before is whole
  // again.
  for (const fs::path& catalog : kCatalogs) {
    PutFile("data" / catalog, catalog == chosen ? bytes : BytesOf(KIVGetDataFolder() / catalog));
  }
  const ScopedEnv data("KIVDataPath", "data");
  const KIVUnicodeString parameters[] = {"one", "/P1"};
  // The texts are dropped; what counts is that each key of the input has its message built, with
  // two parameters.
  for (const KIVKeyFile::Entry& message : parsed->entries) {
    KIVMsgCatalog::BuildMessage(chosen.stem().c_str(), message.key.c_str(), parameters, 2);
  }
  KIVListValKIVUnicodeString* descriptions = nullptr;
  (void)KIVPrdSelectionServices::GetAllDescriptions(descriptions);
  TakeList(descriptions);

  KIVApplication application("fuzz");
  Show(OpenSample());
  return true;
}

const FuzzEntry entry("messages", {Seeds, Read});

}  // namespace
