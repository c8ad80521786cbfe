// What it costs to load the parts of a machine that was opened without them, and to unload them.

#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/Allocations.h"
#include "bench/Machine.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/PrdRoots.h"

namespace {

// Builds a machine of box-shaped parts, saves it, and opens it again with the cache on, which
// leaves the parts unloaded. One benchmark times that opening, one the change to design mode, and
// one switches to and fro and watches the heap. The cache is turned on between closing and
// opening, so the order of these calls matters. The first two take their time by hand through
// SecondsOf, because building the machine would otherwise swamp it.
constexpr int kUsesOfAPart = 50;

/// Builds and saves the machine, and answers the files of its parts.
std::vector<KIVUnicodeString> SaveMachine(Machine& machine, int partCount) {
  const std::vector<KIVIProduct_var> parts = machine.NewParts(partCount);
  for (const KIVIProduct_var& part : parts) {
    const double size[] = {1, 2, 3};
    KIVISpecObject_var box;
    Must(KIVShapeServices::MakeBox(KIVISpecObject_var(part)->GetFeatContainer(), "Box", size, box));
    const KIVIProductRep_var bag(part);
    KIVILinkableObject_var shape(box);
    Must(bag->AddShape(shape, "", "", bag->GetDefaultName(), /*force=*/1));
  }
  // 200 parts make a machine of 10,000 components, 2,000 parts one of 100,000.
  machine.Fill(parts, partCount * kUsesOfAPart);
  machine.SaveReferences();
  machine.Save();
  std::vector<KIVUnicodeString> files;
  // The names are read after the saves, when the documents have their files.
  for (const KIVIProduct_var& part : parts) files.push_back(PrdDocumentOf(part)->StorageName());
  return files;
}

void CloseAndTurnCacheOn(Machine& machine) {
  machine.Close();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
}

void OpenWithoutParts(Machine& machine) {
  CloseAndTurnCacheOn(machine);
  machine.Open();
}

void Switch(Machine& machine, const char* mode) {
  machine.Do([&] { Must(KIVIPrdWorkMode_var(machine.Root())->ChangeWorkMode(mode)); });
}

double SecondsOf(const std::function<void()>& work) {
  // A steady clock does not jump when the system time is set. If the work throws, no time is
  // answered.
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void OpenWithCache(benchmark::State& state) {
  for (auto _ : state) {
    Machine machine;
    SaveMachine(machine, state.range(0));
    // Without this first opening, the timed one would also pay for making those files.
    OpenWithoutParts(machine);  // makes the visualization files
    CloseAndTurnCacheOn(machine);
    state.SetIterationTime(SecondsOf([&] { machine.Open(); }));
  }
}
BENCHMARK(OpenWithCache)
    ->Arg(200)
    ->Arg(2'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

/// "vs_open" compares the change with opening the same files alone. "visits" counts how often the
/// change asks whether it may load a reference: once for each.
void SwitchToDesignMode(benchmark::State& state) {
  // Static, so that the lambda can count without a capture. The comma expression raises the count
  // and answers 1, which lets the reference be loaded.
  static int visits;
  const auto countVisit = [](const KIVIProduct_var&) -> unsigned char { return ++visits, 1; };
  for (auto _ : state) {
    Machine machine;
    const std::vector<KIVUnicodeString> files = SaveMachine(machine, state.range(0));
    machine.Close();
    // The yardstick: the part files opened one after the other, with the machine closed.
    const double open = SecondsOf([&] {
      KIVDocument* document = nullptr;
      for (const KIVUnicodeString& file : files) {
        Must(KIVDocumentServices::Open(file, document));
      }
    });

    OpenWithoutParts(machine);
    // The counter outlives the benchmark function, so the run with 2,000 parts would otherwise
    // start from the count of the run with 200.
    visits = 0;
    const double change = SecondsOf([&] {
      machine.Do([&] {
        Must(KIVPrdNewWorkModeServices::SelectivelyChangeWorkModeWithMemoryControl(
            "EditMode", machine.Root(), countVisit));
      });
    });
    state.SetIterationTime(change);
    // A change of 3 seconds against 2 seconds for the files gives 1.5.
    state.counters["vs_open"] = change / open;
    state.counters["visits"] = visits;
  }
}
BENCHMARK(SwitchToDesignMode)
    ->Arg(200)
    ->Arg(2'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

/// "growth" is the heap that one round leaves behind, in bytes for each part.
void LoadAndUnload(benchmark::State& state) {
  Machine machine;
  SaveMachine(machine, state.range(0));
  OpenWithoutParts(machine);
  const auto round = [&] {
    Switch(machine, "EditMode");
    Switch(machine, "VisuMode");
  };
  // What is allocated once in the first rounds and then kept would look like growth, so three
  // rounds pass before the heap is read.
  for (int warmUp = 0; warmUp < 3; ++warmUp) round();
  const double before = HeapBytes();
  for (auto _ : state) round();
  // If the heap is 4,000 bytes larger after 100 rounds with 20 parts, the growth is 2.
  state.counters["growth"] = (HeapBytes() - before) / state.iterations() / state.range(0);
}
BENCHMARK(LoadAndUnload)->Arg(20)->Iterations(100)->Unit(benchmark::kMillisecond);

}  // namespace
