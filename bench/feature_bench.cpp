// The feature modeler and the file beneath the product module: placed instances under one father.
// Each size is run so that the growth shows.

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <memory>
#include <random>

#include "bench/Allocations.h"
#include "bench/Must.h"
#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVSessionState.h"

namespace {

// The attributes of a product that count here, under types that the module does not extend.
constexpr char kCatalog[] = R"(
startup BenchProduct
  self       pointing self
  components list owned
  bags       list owned kept
  name       text
startup BenchBag
  position   list double
)";

// Defines the catalog on each call, so that callers need no preparation and it is there again
// after a session was reset.
KIVISpecObject_var StartUp(const char* name) {
  Must(KIVDefineCatalog("Bench.feat", kCatalog));
  return KIVOsmSUHandler(name, "", "Bench.feat").RetrieveSU();
}

KIVISpecAttrKey* Key(const char* startUp, const char* name) {
  return KIVISpecAttrAccess_var(StartUp(startUp))->GetAttrKey(name);
}

/// A father in one document, and the part that it uses in another.
class Machine {
 public:
  // The keys and the folder path are initialised with the members, before this body runs;
  // NewReference and PathOf rely on that.
  Machine() {
    std::filesystem::create_directories(m_folder);
    KIVDocument* partDocument = nullptr;
    Must(KIVDocumentServices::New("KIVShape", partDocument, PathOf("Part")));
    Must(KIVDocumentServices::New("KIVShape", document, PathOf("Machine")));
    part = NewReference(partDocument);
    father = NewReference(document);
    m_container = document->GetRootContainer("KIVIContainer");
    // The benchmarks save only the machine's document, and FeatureOpen reads the part back in a
    // new session, so the part must be on file from here on.
    Must(KIVDocumentServices::Save(partDocument));
  }
  ~Machine() {
    KIVResetSession();
    std::filesystem::remove_all(m_folder);
  }

  KIVUnicodeString PathOf(const char* name) const {
    return (m_folder / name).string() + ".KIVShape";
  }

  KIVISpecAttrAccess_var NewReference(KIVDocument* in) const {
    const KIVIContainer_var container = in->GetRootContainer("KIVIContainer");
    const KIVISpecAttrAccess_var made = StartUp("BenchProduct")->Instanciate("", container);
    // An instance inherits this value, so reading self on it leads to the reference.
    // FeatureReadValues depends on that.
    Must(made->SetSpecObject(Key("BenchProduct", "self"), made));
    // The reference gets one bag, which is why Move and FeatureReadValues find a bag at position 1
    // of each instance.
    Must(made->AppendSpecObject(bags, StartUp("BenchBag")->Instanciate("8QWZ", container)));
    return made;
  }

  void Place(const KIVISpecAttrAccess_var& under, const KIVISpecObject_var& reference) {
    // The instance goes into the machine's document, even when its reference lies in that of the
    // part.
    const KIVISpecAttrAccess_var instance = reference->Instanciate("", m_container);
    Must(under->AppendSpecObject(components, instance));
    // The count runs over the whole machine and not over one father, so names do not repeat
    // between assemblies. It also gives the position: the third instance is Part.3 at x = 3.
    Must(instance->SetString(name, "Part." + std::to_string(++m_count)));
    Move(instance, m_count);
  }
  void PlaceParts(int count) {
    while (count-- > 0) Place(father, part);
  }
  void Move(const KIVISpecAttrAccess_var& instance, double x) const {
    // Nine numbers of an identity matrix, followed by a shift along x.
    const double matrix[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, x, 0, 0};
    // Positions in a list count from 1.
    Must(KIVISpecAttrAccess_var(instance->GetSpecObject(bags, 1))
             ->SetDoubleList(position, matrix, 12));
  }

  KIVDocument* document = nullptr;
  KIVISpecObject_var part;
  KIVISpecAttrAccess_var father;
  KIVISpecAttrKey* const components = Key("BenchProduct", "components");
  KIVISpecAttrKey* const bags = Key("BenchProduct", "bags");
  KIVISpecAttrKey* const name = Key("BenchProduct", "name");
  KIVISpecAttrKey* const position = Key("BenchBag", "position");

 private:
  // Named after the process, so that runs at the same time do not share files. It is also the same
  // for each machine of one process, so these must follow one another.
  const std::filesystem::path m_folder =
      std::filesystem::temp_directory_path() / ("kiv_bench_" + std::to_string(getpid()));
  KIVIContainer_var m_container;
  int m_count = 0;
};

/// Times `work` alone, on a machine that `prepare` has readied anew each time.
void TimeOnNewMachine(benchmark::State& state, const std::function<void(Machine&)>& prepare,
                      const std::function<void(Machine&)>& work) {
  for (auto _ : state) {
    state.PauseTiming();
    // Held by a pointer so that it can be destroyed at a chosen point, while the timer is stopped.
    auto machine = std::make_unique<Machine>();
    prepare(*machine);
    state.ResumeTiming();
    work(*machine);
    state.PauseTiming();
    // Ends the session and deletes the files, neither of which belongs to the work.
    machine.reset();
    state.ResumeTiming();
  }
}

/// The memory of features is kept for later ones, so this is true only as the first benchmark of a
/// process: --benchmark_filter=FeatureMemory.
void FeatureMemory(benchmark::State& state) {
  Machine machine;
  // Taken after the machine is built, so that its documents, catalog and first features are left
  // out.
  const std::size_t before = HeapBytes();
  for (auto _ : state) machine.PlaceParts(int(state.range(0)));
  // Divides by the instances of a single pass, which is why the benchmark is held to one
  // iteration. If 100,000 instances added 50,000,000 bytes, this would show 500.
  state.counters["bytes each"] = double(HeapBytes() - before) / double(state.range(0));
}
BENCHMARK(FeatureMemory)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

// Gives 10,000, 100,000 and 1,000,000 instances. Real time is used because processor time would
// leave out the waiting for files.
void Sizes(benchmark::internal::Benchmark* run) {
  run->RangeMultiplier(10)->Range(10'000, 1'000'000)->Iterations(2);
  run->Unit(benchmark::kMillisecond)->UseRealTime();
}

void FeaturePlaceInOneTransaction(benchmark::State& state) {
  // Made outside the iterations, so it outlives each machine and its session.
  KIVApplication application("bench");
  TimeOnNewMachine(
      state, [](Machine&) {},
      [&](Machine& machine) {
        Must(application.Transaction([&] { machine.PlaceParts(int(state.range(0))); }));
      });
}
BENCHMARK(FeaturePlaceInOneTransaction)->Apply(Sizes);

void FeatureFirstSave(benchmark::State& state) {
  TimeOnNewMachine(
      state, [&](Machine& machine) { machine.PlaceParts(int(state.range(0))); },
      [](Machine& machine) { Must(KIVDocumentServices::Save(machine.document)); });
}
BENCHMARK(FeatureFirstSave)->Apply(Sizes);

/// With the read that loads the part and binds all instances to it.
void FeatureOpen(benchmark::State& state) {
  const auto saveAndClose = [&](Machine& machine) {
    machine.PlaceParts(int(state.range(0)));
    Must(KIVDocumentServices::Save(machine.document));
    // The handles of the machine belong to the ended session. The timed step therefore starts from
    // the path and opens the document afresh.
    KIVResetSession();
  };
  TimeOnNewMachine(state, saveAndClose, [](Machine& machine) {
    Must(KIVDocumentServices::Open(machine.PathOf("Machine"), machine.document));
    const KIVIContainer_var container = machine.document->GetRootContainer("KIVIContainer");
    container->VisitMembers("KIVISpecObject", [&](KIVBaseUnknown* father) {
      // Asking the first instance for its reference is what forces the part to be loaded.
      KIV_ASSERT(
          KIVISpecAttrAccess_var(father)->GetSpecObject(machine.components, 1)->GetReference());
      // Ends the visit after the first member, taken to be the father, which the constructor makes
      // before any other feature of that document.
      return false;
    });
  });
}
BENCHMARK(FeatureOpen)->Apply(Sizes);

void FeatureClose(benchmark::State& state) {
  TimeOnNewMachine(
      state, [&](Machine& machine) { machine.PlaceParts(int(state.range(0))); },
      [](Machine& machine) { Must(KIVDocumentServices::Remove(machine.document)); });
}
BENCHMARK(FeatureClose)->Apply(Sizes);

/// One more instance, which changes the father's list as well.
void FeatureSaveAfterOneChange(benchmark::State& state) {
  Machine machine;
  machine.PlaceParts(int(state.range(0)));
  // A full save first, so that the timed ones meet a document that is already on file.
  Must(KIVDocumentServices::Save(machine.document));
  for (auto _ : state) {
    // Placing is part of the time, and the list grows by one in each iteration, which hardly
    // matters with two iterations on at least 10,000 instances.
    machine.PlaceParts(1);
    Must(KIVDocumentServices::Save(machine.document));
  }
}
BENCHMARK(FeatureSaveAfterOneChange)->Apply(Sizes);

// Two sizes far apart, with the same number of iterations, so that any dependence on the length of
// the list stands out.
void ListSizes(benchmark::internal::Benchmark* run) {
  run->Arg(1'000)->Arg(1'000'000)->Iterations(20'000)->Unit(benchmark::kMicrosecond);
}

void FeatureAppendAndUndo(benchmark::State& state) {
  KIVApplication application("bench");
  Machine machine;
  machine.PlaceParts(int(state.range(0)));
  for (auto _ : state) {
    Must(application.Transaction([&] { machine.PlaceParts(1); }));
    // Keeps the list at its size. Without it, 20,000 iterations would turn a list of 1,000 into
    // one of 21,000.
    Must(machine.document->Undo());
  }
}
BENCHMARK(FeatureAppendAndUndo)->Apply(ListSizes);

/// In the middle, or anywhere: a long list then adds its cache misses.
void FeatureRemoveAndUndo(benchmark::State& state, bool isAnywhere) {
  KIVApplication application("bench");
  Machine machine;
  const int size = int(state.range(0));
  machine.PlaceParts(size);
  // Starts from the default seed, so each run removes at the same positions.
  std::minstd_rand random;
  for (auto _ : state) {
    // The remainder lies between 0 and size - 1, and adding 1 makes it a position from 1 to size.
    // The other case takes position 500 of 1,000.
    const int position = isAnywhere ? 1 + int(random() % size) : size / 2;
    Must(application.Transaction(
        [&] { Must(machine.father->RemoveElement(machine.components, position)); }));
    // Puts the element back, so the positions stay valid for the next turn.
    Must(machine.document->Undo());
  }
}
BENCHMARK_CAPTURE(FeatureRemoveAndUndo, middle, false)->Apply(ListSizes);
BENCHMARK_CAPTURE(FeatureRemoveAndUndo, anywhere, true)->Apply(ListSizes);

/// The name, the reference and the position of one instance after the other.
void FeatureReadValues(benchmark::State& state) {
  constexpr int kCount = 100'000;
  Machine machine;
  machine.PlaceParts(kCount);
  KIVISpecAttrKey* const self = Key("BenchProduct", "self");
  // Read after the machine is built, so that only what the loop itself asks for is counted.
  const std::size_t before = AllocationCount(), blocks = KIVSlabs::BlocksTaken();
  int next = 0;
  for (auto _ : state) {
    // Goes round the list: next at 0 gives position 1, at 99,999 position 100,000, and at 100,000
    // position 1 again. The 2,000,000 iterations make twenty rounds.
    const KIVISpecAttrAccess_var instance =
        machine.father->GetObject(machine.components, 1 + next++ % kCount);
    double matrix[12];
    benchmark::DoNotOptimize(instance->GetString(machine.name));
    benchmark::DoNotOptimize(instance->GetSpecObject(self));
    KIVISpecAttrAccess_var(instance->GetObject(machine.bags, 1))
        ->GetDoubles(machine.position, matrix, 12);
  }
  // A total of 4,000,000 new requests over 2,000,000 iterations would show as 2.
  state.counters["allocations each"] =
      double(AllocationCount() - before) / double(state.iterations());
  state.counters["blocks each"] =
      double(KIVSlabs::BlocksTaken() - blocks) / double(state.iterations());
}
BENCHMARK(FeatureReadValues)->Iterations(2'000'000);

/// The first walk, which makes the copies: instances of a sub-assembly of 100 parts.
void FeatureWalkOccurrences(benchmark::State& state) {
  const auto build = [&](Machine& machine) {
    // The sub-assembly lies in the machine's own document and holds the 100 parts itself.
    const KIVISpecAttrAccess_var assembly = machine.NewReference(machine.document);
    for (int i = 0; i < 100; ++i) machine.Place(assembly, machine.part);
    // An argument of 10,000 gives 100 instances of the sub-assembly, and so 10,000 occurrences of
    // parts.
    for (int i = 0; i < state.range(0) / 100; ++i) machine.Place(machine.father, assembly);
  };
  TimeOnNewMachine(state, build, [](Machine& machine) {
    using List = std::unique_ptr<KIVListValKIVBaseUnknown_var>;
    // Each list is owned by a unique_ptr; the inner ones are freed in the same turn.
    const List instances(machine.father->ListValues(machine.components));
    for (const KIVBaseUnknown_var& instance : *instances) {
      // Listing the components of an instance is what makes its copies. A machine that had been
      // walked before would not show this cost, so each iteration needs a new one.
      benchmark::DoNotOptimize(
          List(KIVISpecAttrAccess_var(instance)->ListValues(machine.components)));
    }
  });
}
BENCHMARK(FeatureWalkOccurrences)->Apply(Sizes);

}  // namespace
