// The user's settings, and the file of trace switches. The input stands for every repository at
// once; their keys differ.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVKeyFile.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/testing/ScopedEnv.h"
#include "product/errors/KIVAsmCout.h"

namespace fs = std::filesystem;

namespace {

std::vector<std::string> Seeds() {
  const ScopedEnv users("KIVSettingPath", "seed");
  // Values left by an earlier call would otherwise get into the first seed.
  fs::remove_all("seed");
  KIVSettingRepository* const settings = KIVSettingRepository::GetRepository("NodeCustomize");
  // Stores as many values as the vector has; `std::vector{0}` is one value, 0, and not an empty
  // list.
  const auto store = [&]<class T>(const char* key, const std::vector<T>& values) {
    settings->StoreSetting(key, values.data(), std::ssize(values));
  };
  using Texts = std::vector<KIVUnicodeString>;
  for (const char* key :
       {"defaultFormat", "InstRefLoadDisplay", "InstRefUnloadDisplay", "PrdRefDisplay", "TreeParm",
        "TreeRel", "TreeProductsNode", "TreeModelInBOM", "TreeInstDesc"}) {
    store(key, std::vector{0});
  }
  store("InstRefLoadFormat", Texts{"#IN#: #PN#/#RE# #@Mass@#"});
  store("PrdRefFormat", Texts{"#SN#|#EN#|\"#SD#\""});
  store("sizeeditorMultiList", std::vector{2});
  store("editorMultiList", Texts{"KIVPrdParametersProvider", "KIVAsmCstsProvider"});
  store("editorMultiListActivation", std::vector{1, 0});
  // Read before the other keys are stored, so that the first seed holds only those above and the
  // second one all.
  const std::string ofTheTree = BytesOf("seed/NodeCustomize.txt");

  for (const char* key : {"ActivationMode", "TimeFormat", "Activation", "DesignMode", "UpdDepth",
                          "LoadLinkStatus", "TreeGraphOnly", "TREE_FILTER_CRITERIA"}) {
    store(key, std::vector{1});
  }
  store("Directories", Texts{"sound", "."});
  store("VisuModeType", Texts{"PrdLocalCacheSimpleProcess"});
  return {ofTheTree, BytesOf("seed/NodeCustomize.txt"), "*tracetog 1 =\nLoad 2 =\n"};
}

bool Read(std::string_view bytes) {
  // The trace switches come before the parsing, so that they also meet bytes that are no key file.
  PutFile("traces", bytes);
  const ScopedEnv traces("CTRACE", "traces");
  KIVAsmCout::traceset();

  const std::optional<KIVKeyFile> parsed = KIVKeyFile::Parse(bytes);
  if (!parsed) return false;
  // Compares text with text: what is written must come out the same when it is read and written
  // again. `value` throws, too, when the written text cannot be read at all.
  if (KIVKeyFile::Parse(parsed->ToText()).value().ToText() != parsed->ToText()) {
    throw std::runtime_error("the settings are not read back as they are written");
  }

  const ScopedEnv users("KIVSettingPath", "settings");
  // Each file name in the shipped settings folder gets the same bytes, so that every repository
  // looks for its keys in the one input.
  for (const auto& shipped : fs::directory_iterator(KIVGetDataFolder() / "settings")) {
    PutFile("settings" / shipped.path().filename(), bytes);
  }
  PutFile("settings/preferences/FilterProductNodes.txt", bytes);
  KIVApplication application("fuzz");
  const KIVIProduct_var line = OpenSample();
  Show(line);
  Edit(line);
  return true;
}

const FuzzEntry entry("settings", {Seeds, Read});

}  // namespace
