// A catalog of start-ups. Each of them is then made into a feature, saved and read again.

#include <sstream>

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVFiles.h"
#include "product/testing/TestAssembly.h"

namespace {

std::vector<std::string> Seeds() {
  std::vector<std::string> seeds;
  for (const auto& file : std::filesystem::directory_iterator(KIVGetDataFolder())) {
    if (file.path().extension() == ".feat") seeds.push_back(BytesOf(file));
  }
  return seeds;
}

/// Catalogs and their late types last as long as the process. Under a name of their own, those of
/// one input meet neither the next input nor the library's.
std::string WithOwnNames(std::string_view catalog, const std::string& prefix,
                         std::vector<std::string>& startUps) {
  std::istringstream lines{std::string(catalog)};
  std::string renamed;
  for (std::string line; std::getline(lines, line); renamed += line + "\n") {
    std::istringstream words(line.substr(0, line.find('#')));
    std::string word;
    if (!(words >> word) || word != "startup") continue;
    line = word;
    for (int place = 1; words >> word; ++place) {
      line += " " + (place % 2 ? prefix + word : word);
      if (place == 1) startUps.push_back(prefix + word);
    }
  }
  return renamed;
}

bool Read(std::string_view bytes) {
  static int inputs = 0;
  const std::string name = "Fuzz" + std::to_string(++inputs) + "_";
  std::vector<std::string> startUps;
  if (FAILED(KIVDefineCatalog(name.c_str(), WithOwnNames(bytes, name, startUps)))) return false;

  const TestAssembly holder("Holder");
  for (const std::string& startUp : startUps) {
    const KIVOsmSUHandler handler(startUp.c_str(), "", name.c_str());
    const KIVISpecObject_var feature = handler.Instanciate("Feature", holder.Container());
    if (feature) feature->Instanciate("Instance", nullptr)->Update();
  }
  Must(KIVDocumentServices::SaveAs(holder.Document(), "Holder.KIVProduct"));
  CloseAllDocuments();
  TestAssembly::Open("Holder.KIVProduct");
  return true;
}

const FuzzEntry entry("catalogs", {Seeds, Read});

}  // namespace
