// One replace, as a transaction, under a father of few and of many components: the times must be
// alike. The component lies in the middle of the list.

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "bench/Must.h"
#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

constexpr int kReferences = 100;

KIVIProduct_var NewRoot(const std::string& name) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document, (name + ".KIVProduct").c_str()));
  return PrdGiveDocRootProduct(document);
}

void ReplaceOneComponent(benchmark::State& state) {
  {
    KIVApplication application("bench");
    const KIVIAProducts_var father = NewRoot("Line");
    std::vector<KIVIAProduct_var> references;
    for (int i = 0; i < kReferences; ++i) references.push_back(NewRoot("R" + std::to_string(i)));

    KIVIAProduct_var middle;
    for (long i = 0; i < state.range(0); ++i) {
      KIVIAProduct_var added;
      Must(father->AddComponent(references[i % kReferences], added.Out()));
      if (i == state.range(0) / 2) middle = added;  // an instance of the first reference
    }

    int turn = 0;
    for (auto _ : state) {
      KIVIAProduct_var successor;
      Must(application.Transaction([&] {
        Must(father->ReplaceProduct(middle, references[++turn % 2], 0, successor.Out()));
      }));
      middle = successor;
    }
  }
  KIVResetSession();
}
BENCHMARK(ReplaceOneComponent)
    ->Arg(1'000)
    ->Arg(100'000)
    ->Iterations(2'000)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
