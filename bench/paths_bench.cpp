// Resolving a path, which every up-to-date test of a link does: the time follows the depth of the
// path, and not the number of brothers on its way.

#include <benchmark/benchmark.h>

#include <string>

#include "platform/document/KIVDocumentServices.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdRoots.h"

namespace {

KIVIProduct_var NewRoot(int level) {
  KIVDocument* document = nullptr;
  const std::string name = "Level" + std::to_string(level) + ".KIVProduct";
  (void)KIVDocumentServices::New("KIVProduct", document, name.c_str());
  return PrdGiveDocRootProduct(document);
}

/// Builds `depth` levels of `brothers` components each. The path takes the last one at each level.
KIVIProduct_var BuildLevels(int depth, int brothers, KIVUnicodeString& path) {
  KIVIProduct_var below = NewRoot(0);
  for (int level = 1; level <= depth; ++level) {
    const KIVIProduct_var father = NewRoot(level);
    KIVIProduct_var last;
    for (int i = 0; i < brothers; ++i) last = father->AddProduct(below, nullptr);
    KIVUnicodeString name;
    (void)last->GetPrdInstanceName(name);
    path = "Components:" + name + "!" + path;
    below = father;
  }
  return below;
}

void ResolveComponentPath(benchmark::State& state) {
  {
    KIVUnicodeString path;
    const KIVITechnoLinkableComponents_var top = BuildLevels(state.range(0), state.range(1), path);
    for (auto _ : state) {
      KIVBaseUnknown_var found;
      if (FAILED(top->GetObject(path.ConvertToWChar(), IID_KIVIProduct, &found.Out()))) {
        state.SkipWithError("not resolved");
      }
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
  KIVResetSession();
}
BENCHMARK(ResolveComponentPath)
    ->ArgNames({"depth", "brothers"})
    ->ArgsProduct({{2}, {10, 1000, 100000}})
    ->ArgsProduct({{8, 32}, {10}})
    ->Iterations(100000);

}  // namespace
