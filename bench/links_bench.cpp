// Many links to one target: making and removing them must grow no faster than their number.

#include <benchmark/benchmark.h>

#include <vector>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

/// An assembly with one component.
class OneTarget {
 public:
  // The links will point at the component Pump, not at the root of the document.
  OneTarget() {
    KIV_ASSERT(KIVDocumentServices::New("KIVProduct", m_document, "Line.KIVProduct") == S_OK);
    const KIVIAProducts_var components(PrdGiveDocRootProduct(m_document));
    KIVIAProduct_var pump;
    KIV_ASSERT(components->AddNewProduct("Pump", pump.Out()) == S_OK);
    m_target = pump;
  }

  ~OneTarget() { (void)KIVDocumentServices::Remove(m_document); }

  KIVDocument* Document() const { return m_document; }

  // To be called once for each OneTarget, with a count above zero. The check at the end expects
  // the last link at position count, which holds if the target had no links before: 1,000 links
  // put the last one at 1,000.
  void MakeLinks(int count) {
    const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(m_target)->GetFeatContainer());
    for (int i = 0; i < count; ++i) {
      m_links.push_back(factory->CreatePrdLink(""));
      KIV_ASSERT(KIVIPrdLink_var(m_links.back())->SetProductValue(m_target) == S_OK);
    }
    KIV_ASSERT(PositionOfLastLink() == count);
  }

  /// The oldest first, which is the worst order for a plain list.
  void RemoveLinks() {
    // The handles stay in m_links after the removal, so that the last link can still be looked up.
    // Position 0 means that the target no longer knows it.
    for (const KIVISpecObject_var& link : m_links) link->remove(0);
    KIV_ASSERT(PositionOfLastLink() == 0);
  }

  // Needs at least one link in m_links, since back() of an empty vector is undefined.
  int PositionOfLastLink() const {
    return KIVIPrdInverseLink_var(m_target)->FindInverseLink(m_links.back());
  }

 private:
  KIVDocument* m_document = nullptr;
  KIVIProduct_var m_target;
  std::vector<KIVISpecObject_var> m_links;
};

void MakeAndRemoveLinksToOneTarget(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  for (auto _ : state) {
    // Every round needs a fresh target for the check in MakeLinks. Making and removing its
    // document is therefore part of the time, a fixed share beside the links.
    OneTarget line;
    line.MakeLinks(count);
    line.RemoveLinks();
  }
  state.SetComplexityN(count);
  state.SetItemsProcessed(state.iterations() * count);
}

/// After the redo each link finds its target again by itself.
void MakeUndoAndRedoLinksToOneTarget(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  KIVApplication application("bench");
  for (auto _ : state) {
    OneTarget line;
    // All links are made in one transaction, so that a single Undo takes them all back and a
    // single Redo restores them.
    KIV_ASSERT(application.Transaction([&] { line.MakeLinks(count); }) == S_OK);
    KIV_ASSERT(line.Document()->Undo() == S_OK && line.Document()->Redo() == S_OK);
    // The handle dates from before the undo. It must lead to the restored link, at its old
    // position.
    KIV_ASSERT(line.PositionOfLastLink() == count);
  }
  state.SetComplexityN(count);
  state.SetItemsProcessed(state.iterations() * count);
}

void UpToOneHundredThousand(benchmark::internal::Benchmark* benchmark) {
  // Gives 1,000, 10,000 and 100,000 links. The linear fit is made over these sizes, from the
  // number each benchmark passes to SetComplexityN.
  benchmark->RangeMultiplier(10)->Range(1'000, 100'000);
  benchmark->Unit(benchmark::kMillisecond)->Complexity(benchmark::oN);
}

BENCHMARK(MakeAndRemoveLinksToOneTarget)->Apply(UpToOneHundredThousand);
BENCHMARK(MakeUndoAndRedoLinksToOneTarget)->Apply(UpToOneHundredThousand);

}  // namespace
