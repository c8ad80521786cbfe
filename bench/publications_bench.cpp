// Many publications: a sub-assembly publishes every name of its component again.

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublisher.h"

namespace {

// Builds a root with one component and the same names published on both. Each upper publication is
// then tied to the lower one of its name, so upper "Face3" leads to "Face3" of the component.
struct Republished {
  explicit Republished(int count) {
    KIVDocument* document = nullptr;
    KIV_ASSERT(KIVDocumentServices::New("KIVProduct", document, "Pump.KIVProduct") == S_OK);
    upper = PrdGiveDocRootProduct(document);
    KIVIAProduct_var component;
    KIV_ASSERT(KIVIAProducts_var(upper)->AddNewProduct("Bolt", component.Out()) == S_OK);
    lower = component;

    // The names go on the reference product of the component, while the links below are made
    // through lower, the component itself.
    const KIVIPrdObjectPublisher_var reference = KIVIProduct_var(lower)->GetReferenceProduct();
    for (int i = 0; i < count; ++i) {
      names.emplace_back("Face" + std::to_string(i));
      CreatePublication(reference, names.back())->Release();
      CreatePublication(upper, names.back())->Release();
    }
    // This is a loop of its own, so that all names exist on both sides before the first link is
    // made.
    for (const KIVUnicodeString& name : names) {
      KIV_ASSERT(upper->PublishLowerPublication(name, lower, name) == 1);
    }
  }

  std::vector<KIVUnicodeString> names;
  KIVIPrdObjectPublisher_var upper, lower;
};

// The hint is handed on by reference, so the caller decides whether one search may go on where the
// last one ended.
KIVISpecObject_var Find(const KIVIPrdObjectPublisher_var& product, const KIVUnicodeString& name,
                        int& hint) {
  KIVISpecObject_var publication;
  product->GetPublication(name, publication.Out(), hint);
  KIV_ASSERT(!!publication);
  return publication;
}

// Comes after the block that holds the products, so their handles are gone before the session is
// reset.
void Finish(benchmark::State& state) {
  state.SetItemsProcessed(state.iterations() * state.range(0));
  state.SetComplexityN(state.range(0));
  KIVResetSession();
}

void LookUpPublicationsInOrder(benchmark::State& state) {
  {
    const Republished pump(static_cast<int>(state.range(0)));
    for (auto _ : state) {
      // Each round starts again from 0 and asks for the names in the order in which they were
      // created.
      int hint = 0;
      for (const KIVUnicodeString& name : pump.names) Find(pump.upper, name, hint);
    }
  }
  Finish(state);
}
BENCHMARK(LookUpPublicationsInOrder)->Arg(100)->Arg(1000)->Arg(10000)->Complexity(benchmark::oN);

/// Each call has to learn that its name is free.
void PublishNames(benchmark::State& state) {
  for (auto _ : state) {
    // With a count of 0 both loops of the constructor are skipped, so no name is taken yet.
    // Building this product is part of the measured time.
    const Republished pump(0);
    for (int i = 0; i < state.range(0); ++i) {
      KIV_ASSERT(pump.upper->Publish(KIVUnicodeString("Face" + std::to_string(i)), nullptr) == 1);
    }
    KIVResetSession();
  }
  Finish(state);
}
BENCHMARK(PublishNames)->Arg(100)->Arg(1000)->Arg(10000)->Complexity(benchmark::oN);

/// What an open does for publications, on inverse links that are emptied before each round.
void RebuildInverseLinksOfPublications(benchmark::State& state) {
  {
    const Republished pump(static_cast<int>(state.range(0)));
    for (auto _ : state) {
      // Emptying the links looks up each name too, which must not count as rebuilding.
      state.PauseTiming();
      int hint = 0;
      for (const KIVUnicodeString& name : pump.names) {
        (void)KIVIPrdInverseLink_var(Find(pump.lower, name, hint))->RemoveAllInverseLinks();
      }
      state.ResumeTiming();
      PrdInitPublicationLinks(pump.upper, 0);
    }
    // Checks after the last round that the rebuild did its work: the last name must have inverse
    // links again.
    int hint = 0;
    KIV_ASSERT(PrdGetInverseLinks(Find(pump.lower, pump.names.back(), hint), nullptr) == S_OK);
  }
  Finish(state);
}
BENCHMARK(RebuildInverseLinksOfPublications)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->Complexity(benchmark::oN);

}  // namespace
