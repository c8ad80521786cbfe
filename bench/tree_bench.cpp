// What the specification tree costs in a large assembly. The argument is the number of
// sub-assemblies under the root, each of 100 parts: 10,000 of them are 1,010,000 occurrences.

#include <memory>

#include "bench/Machine.h"
#include "platform/tree/KIVINavigateObject.h"

namespace {

using Objects = std::unique_ptr<KIVListValKIVBaseUnknown_var>;

Objects ChildrenOf(const KIVINavigateObject_var& object) { return Objects(object->GetChildren()); }

void Fill(Machine& machine, const benchmark::State& state) {
  machine.Fill(machine.NewSubAssemblies(), static_cast<int>(state.range(0)));
}

/// Reports the time for each child, and fails when the listing opened a document.
void List(benchmark::State& state, const KIVINavigateObject_var& object) {
  const auto documents = [] { return KIVSession::GetPtrSession()->GetDocuments().size(); };
  const auto before = documents();
  int children = 0;
  for (auto _ : state) children = ChildrenOf(object)->Size();
  state.counters["children"] = children;
  state.counters["each"] = benchmark::Counter(
      children, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  if (documents() != before) state.SkipWithError("the listing loaded a document");
}

/// Must grow with the argument, and no faster.
void ChildrenOfRoot(benchmark::State& state) {
  Machine machine;
  Fill(machine, state);
  List(state, machine.Root());
}

/// Must not grow.
void ChildrenOfSubAssembly(benchmark::State& state) {
  Machine machine;
  Fill(machine, state);
  List(state, (*ChildrenOf(machine.Root()))[1]);
}

/// The root and its components, with texts, icons and masks.
void FirstLevel(benchmark::State& state) {
  TimeOnFreshMachine(
      state, [&](Machine& machine) { Fill(machine, state); },
      [](Machine& machine) {
        KIVNavigBox box;
        box.AddRoot(machine.Root());
        box.Update();
      });
}

void Sizes(benchmark::internal::Benchmark* run) {
  run->Arg(10)->Arg(10'000)->Unit(benchmark::kMicrosecond);
}

BENCHMARK(ChildrenOfRoot)->Name("Tree/Children/Root")->Apply(Sizes)->Iterations(100);
BENCHMARK(ChildrenOfSubAssembly)->Name("Tree/Children/SubAssembly")->Apply(Sizes)->Iterations(1000);
BENCHMARK(FirstLevel)->Name("Tree/FirstLevel")->Apply(Sizes)->Iterations(1)->UseManualTime();

}  // namespace
