// Being up to date, and the listener that checks it. The argument is the number of components under
// the root; they are instances of 100 parts.

#include "bench/Machine.h"
#include "product/update/KIVPrdUpdateListener.h"

namespace {

struct FilledMachine : Machine {
  explicit FilledMachine(const benchmark::State& state) : parts(NewParts(100)) {
    Fill(parts, static_cast<int>(state.range(0)));
  }

  const std::vector<KIVIProduct_var> parts;
  const KIVPrdUpdateListener_var listener =
      KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
};

/// Must not grow with the others.
void IsAComponentUpToDate(benchmark::State& state) {
  FilledMachine machine(state);
  const KIVISpecObject_var component = machine.Place(machine.Root(), machine.parts[0]);
  for (auto _ : state) benchmark::DoNotOptimize(component->IsUpToDate());
}

/// Linear in the components.
void CheckTheRoot(benchmark::State& state) {
  FilledMachine machine(state);
  const KIVISpecObject_var root = machine.Root();
  for (auto _ : state) benchmark::DoNotOptimize(machine.listener->CheckUpdate(root));
}

/// With one part out of date; linear in the components.
void UpdateTheRoot(benchmark::State& state) {
  FilledMachine machine(state);
  const KIVISpecObject_var root = machine.Root(), part = machine.parts[0];
  for (auto _ : state) {
    part->SetUpToDate(0);
    root->Update();
  }
}

/// One more component as a transaction. Must not grow with the others, also while a part waits for
/// its update.
void AddWhileListening(benchmark::State& state, bool isPartWaiting) {
  FilledMachine machine(state);
  machine.listener->PutCBOnProductEvents();
  if (isPartWaiting) {
    KIVISpecObject_var(machine.parts[1])->SetUpToDate(0);
    machine.listener->LockRefForUpdate(machine.parts[1]);
  }
  for (auto _ : state) machine.Do([&] { machine.Place(machine.Root(), machine.parts[0]); });
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(1'000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);
}

BENCHMARK(IsAComponentUpToDate)->Apply(Sizes)->Iterations(100'000);
BENCHMARK(CheckTheRoot)->Apply(Sizes)->Iterations(10);
BENCHMARK(UpdateTheRoot)->Apply(Sizes)->Iterations(10);
BENCHMARK_CAPTURE(AddWhileListening, UpToDate, false)->Apply(Sizes)->Iterations(100);
BENCHMARK_CAPTURE(AddWhileListening, APartWaits, true)->Apply(Sizes)->Iterations(100);

}  // namespace
