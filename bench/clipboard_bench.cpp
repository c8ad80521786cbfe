// Copying components and pasting them, in one transaction each. The time grows with the number of
// components, 10,000 take half a second, but not with that of their occurrences.

#include <benchmark/benchmark.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

KIVIProduct_var NewRoot(const char* type, const char* name) {
  KIVDocument* document = nullptr;
  (void)KIVDocumentServices::New(type, document, name);
  return PrdGiveDocRootProduct(document);
}

void CopyAndPasteComponents(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    {
      // The scope around this ends before the session is reset, so the handles, the lists and the
      // application are gone by then, and all of that happens with the timer stopped.
      KIVApplication application("bench");
      const KIVIProduct_var bolt = NewRoot("KIVPart", "Bolt.KIVPart");
      const KIVIProduct_var source = NewRoot("KIVProduct", "Source.KIVProduct");
      const KIVIProduct_var target = NewRoot("KIVProduct", "Target.KIVProduct");
      KIVListValKIVBaseUnknown_var selection, pasted;
      for (int i = 0; i < state.range(0); ++i) selection.Append(source->AddProduct(bolt, nullptr));

      state.ResumeTiming();
      // Paste runs only when Copy has succeeded.
      const bool isDone = SUCCEEDED(KIVSpecClipboard::Copy(selection)) &&
                          SUCCEEDED(KIVSpecClipboard::Paste(target, nullptr, pasted));
      state.PauseTiming();
      if (!isDone || pasted.Size() != selection.Size()) state.SkipWithError("not all were pasted");
    }
    KIVResetSession();
    // The timer must be running again when the loop decides on the next iteration.
    state.ResumeTiming();
  }
  state.SetComplexityN(state.range(0));
}
// Runs 100, 1,000 and 10,000 components and fits the times to a straight line.
BENCHMARK(CopyAndPasteComponents)
    ->RangeMultiplier(10)
    ->Range(100, 10'000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

/// As new references, a cell that shows one row of a hundred bolts again and again.
void CopyAndPasteACell(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    {
      KIVApplication application("bench");
      const KIVIProduct_var bolt = NewRoot("KIVPart", "Bolt.KIVPart");
      const KIVIProduct_var line = NewRoot("KIVProduct", "Line.KIVProduct");
      const KIVIProduct_var cell = line->AddProduct("Cell", nullptr);
      // Rows go into the reference of the cell, and bolts into that of the row, so that each
      // further instance shows them without being filled itself.
      const KIVIProduct_var design = cell->GetReferenceProduct();
      const KIVIProduct_var row = design->AddProduct("Row", nullptr)->GetReferenceProduct();
      for (int i = 0; i < 100; ++i) row->AddProduct(bolt, nullptr);
      // Starts at 1 because the first row exists already. With an argument of 100 the cell shows
      // 100 rows of 100 bolts, 10,000 in all, though only 100 bolts were added.
      for (int i = 1; i < state.range(0); ++i) design->AddProduct(row, nullptr);

      state.ResumeTiming();
      KIVListValKIVBaseUnknown_var pasted;
      // The target is the same product that already holds the copied cell.
      const bool isDone = SUCCEEDED(KIVSpecClipboard::Copy({cell})) &&
                          SUCCEEDED(KIVSpecClipboard::Paste(line, "KIVSpecBreakLink", pasted));
      state.PauseTiming();
      if (!isDone) state.SkipWithError("nothing was pasted");
    }
    KIVResetSession();
    state.ResumeTiming();
  }
}
BENCHMARK(CopyAndPasteACell)->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
