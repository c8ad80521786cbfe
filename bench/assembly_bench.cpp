// What an engineer does all day, through the public interfaces, on two machines. The argument is
// the number of components under the root.
//
//   Flat: components of 100 parts, each part in a document of its own.
//   Deep: instances of ten sub-assemblies of those parts; 10,000 of them are 1,010,000 occurrences.

#include <chrono>
#include <memory>

#include "bench/Allocations.h"
#include "bench/Machine.h"

namespace {

using References = std::vector<KIVIProduct_var>;
using Recipe = References (*)(Machine&);

References Flat(Machine& machine) { return machine.NewParts(100); }
References Deep(Machine& machine) { return machine.NewSubAssemblies(); }

int Size(const benchmark::State& state) { return static_cast<int>(state.range(0)); }

/// Asks every occurrence for its reference, and counts them.
long Walk(const KIVIProduct_var& father) {
  // The list is owned here and freed once the children are counted.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> children(father->GetChildren("KIVIProduct"));
  if (!children) return 0;
  long count = 0;
  for (const KIVIProduct_var child : *children) {
    // Adds one for a child that has a reference, then whatever lies below it. For 1,000 instances
    // of sub-assemblies with 100 parts each, that gives 1,000 + 100,000 = 101,000.
    count += (child->GetReferenceProduct() != nullptr) + Walk(child);
  }
  return count;
}

template <Recipe recipe>
void Build(benchmark::State& state) {
  // Carries the handles from the untimed step to the timed one.
  References references;
  TimeOnFreshMachine(
      state, [&](Machine& machine) { references = recipe(machine); },
      [&](Machine& machine) {
        // The handles move into a temporary that dies with this statement, so none of them
        // outlives the machine's session, and they are gone before the memory is measured.
        machine.Fill(std::exchange(references, {}), Size(state));
        // Covers the whole process, in millions of bytes. Each iteration overwrites the value, so
        // the last one is reported.
        state.counters["MB"] = static_cast<double>(HeapBytes()) / 1e6;
      });
}

template <Recipe recipe, bool again = false>
void WalkAll(benchmark::State& state) {
  const auto prepare = [&](Machine& machine) {
    machine.Fill(recipe(machine), Size(state));
    // A first walk without timing, so that the timed one finds the occurrences already made.
    if (again) Walk(machine.Root());
  };
  TimeOnFreshMachine(state, prepare, [&](Machine& machine) {
    state.counters["occurrences"] = static_cast<double>(Walk(machine.Root()));
  });
}

template <Recipe recipe>
void FirstSave(benchmark::State& state) {
  const auto prepare = [&](Machine& machine) {
    machine.Fill(recipe(machine), Size(state));
    // The references are on disk before the clock starts, so that only the call for the machine's
    // own document is timed.
    machine.SaveReferences();
  };
  TimeOnFreshMachine(state, prepare, &Machine::Save);
}

template <Recipe recipe>
void Open(benchmark::State& state) {
  const auto prepare = [&](Machine& machine) {
    machine.Fill(recipe(machine), Size(state));
    machine.SaveReferences();
    machine.Save();
    // Opening must start from the files, so the session ends here, after both saves. The folder
    // stays until the machine is destroyed.
    machine.Close();
  };
  TimeOnFreshMachine(state, prepare, &Machine::Open);
}

/// Adds a component to `father` and undoes that, and times one of the two.
void AddAndUndo(benchmark::State& state, Machine& machine, const KIVIProduct_var& father,
                const KIVIProduct_var& reference, bool timesUndo) {
  using Clock = std::chrono::steady_clock;
  // The undo returns the father to its former size, so each iteration adds to the same number of
  // components.
  for (auto _ : state) {
    const Clock::time_point start = Clock::now();
    machine.Do([&] { machine.Place(father, reference); });
    const Clock::time_point added = Clock::now();
    Must(machine.Document()->Undo());
    // With the start at 0, the addition done at 3 ms and the undo at 10 ms, this gives 3 ms for
    // the addition or 7 ms for the undo.
    const Clock::duration time = timesUndo ? Clock::now() - added : added - start;
    state.SetIterationTime(std::chrono::duration<double>(time).count());
  }
}

template <bool timesUndo>
void OneMoreComponent(benchmark::State& state) {
  Machine machine;
  // Declared after the machine, so the handles are released before its destructor ends the
  // session.
  const References parts = Flat(machine);
  machine.Fill(parts, Size(state));
  AddAndUndo(state, machine, machine.Root(), parts[0], timesUndo);
}

/// After a walk, so that every occurrence of the sub-assembly exists.
template <bool timesUndo>
void OneMorePartInSubAssembly(benchmark::State& state) {
  Machine machine;
  const References units = Deep(machine);
  machine.Fill(units, Size(state));
  Walk(machine.Root());
  KIVIAProduct_var part;
  Must(KIVIAProducts_var(units[0])->Item("Part1.1", part.Out()));
  // The first unit is every tenth component: among 10,000 there are 1,000 instances of it, so one
  // more part in it means 1,000 more occurrences.
  AddAndUndo(state, machine, units[0], part, timesUndo);
}

void FindByName(benchmark::State& state) {
  Machine machine;
  machine.Fill(Flat(machine), Size(state));
  const KIVIAProducts_var components = machine.Root();
  // Made once, outside the loop, so that only the search is timed. Part77 comes up once in each
  // hundred components, so its seventh is the 677th placed, which both sizes reach.
  const KIVVariant name("Part77.7");
  for (auto _ : state) {
    KIVIAProduct_var found;
    Must(components->Item(name, found.Out()));
  }
}

void PrintBill(Machine& machine) {
  const KIVIAsmBom_var bom = machine.Root();
  bom->ComputeBom(nullptr);
  bom->ConvertToTxt();
}

void BillOfDeep(benchmark::State& state) {
  TimeOnFreshMachine(
      state, [&](Machine& machine) { machine.Fill(Deep(machine), Size(state)); }, PrintBill);
}

/// Ten components of each part; the parts lie in the machine's own document.
void BillOfManyParts(benchmark::State& state) {
  const auto prepare = [&](Machine& machine) {
    References parts;
    // Each new product is itself the first component of its part. For 100,000 components, 10,000
    // are made here and Fill adds the other 90,000, nine more of each.
    for (int i = 0; i < Size(state) / 10; ++i) {
      KIVIAProduct_var first;
      const std::string number = "Part" + std::to_string(i);
      Must(KIVIAProducts_var(machine.Root())->AddNewProduct(number.c_str(), first.Out()));
      parts.push_back(first);
    }
    machine.Fill(parts, Size(state) - Size(state) / 10);
  };
  TimeOnFreshMachine(state, prepare, PrintBill);
}

// Runs a tenth of the largest size and then the largest, so 10,000 and 100,000 for Sizes<100'000>.
// Manual time is needed because these benchmarks report their own through SetIterationTime. The
// fixed number of iterations keeps the library from repeating the costly preparation to find one.
template <int largest, int iterations = 3>
void Sizes(benchmark::internal::Benchmark* b) {
  b->Arg(largest / 10)->Arg(largest)->Iterations(iterations)->UseManualTime();
  b->Unit(benchmark::kMillisecond);
}

BENCHMARK(Build<Flat>)->Name("Assembly/Flat/Build")->Apply(Sizes<100'000>);
BENCHMARK(WalkAll<Flat>)->Name("Assembly/Flat/Walk")->Apply(Sizes<100'000>);
BENCHMARK(FirstSave<Flat>)->Name("Assembly/Flat/FirstSave")->Apply(Sizes<100'000>);
BENCHMARK(Open<Flat>)->Name("Assembly/Flat/Open")->Apply(Sizes<100'000>);
BENCHMARK(OneMoreComponent<false>)->Name("Assembly/Flat/AddOne")->Apply(Sizes<100'000, 200>);
BENCHMARK(OneMoreComponent<true>)->Name("Assembly/Flat/UndoOne")->Apply(Sizes<100'000, 200>);
// The library takes the time here, so Sizes, which asks for manual time, does not fit.
BENCHMARK(FindByName)
    ->Name("Assembly/Flat/FindByName")
    ->Arg(10'000)
    ->Arg(100'000)
    ->Iterations(100'000);
BENCHMARK(BillOfManyParts)->Name("Assembly/Flat/Bill")->Apply(Sizes<100'000>);

// The deep sizes are a tenth of the flat ones, as each component here stands for 101 occurrences.
BENCHMARK(Build<Deep>)->Name("Assembly/Deep/Build")->Apply(Sizes<10'000>);
BENCHMARK(WalkAll<Deep>)->Name("Assembly/Deep/Walk")->Apply(Sizes<10'000>);
BENCHMARK(WalkAll<Deep, true>)->Name("Assembly/Deep/WalkAgain")->Apply(Sizes<10'000>);
BENCHMARK(FirstSave<Deep>)->Name("Assembly/Deep/FirstSave")->Apply(Sizes<10'000>);
BENCHMARK(Open<Deep>)->Name("Assembly/Deep/Open")->Apply(Sizes<10'000>);
BENCHMARK(OneMorePartInSubAssembly<false>)->Name("Assembly/Deep/AddOne")->Apply(Sizes<10'000, 50>);
BENCHMARK(OneMorePartInSubAssembly<true>)->Name("Assembly/Deep/UndoOne")->Apply(Sizes<10'000, 50>);
BENCHMARK(BillOfDeep)->Name("Assembly/Deep/Bill")->Apply(Sizes<10'000>);

}  // namespace
