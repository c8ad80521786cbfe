// A chain of components, each joined to the next, every other one through a publication. A change
// of geometry must take the same time however long the chain is; opening may grow with its length.

#include <benchmark/benchmark.h>

#include "bench/Machine.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"

namespace {

constexpr int kParts = 100;
/// The first components of the chain, so many, are instances of the part that changes.
constexpr int kTouched = 10;

struct Part {
  KIVIProduct_var root;
  KIVISpecObject_var face;
};

Part WithFace(const KIVIProduct_var& root, bool isPublished) {
  const double size[] = {1, 1, 1};
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(KIVISpecObject_var(root)->GetFeatContainer(), "Box", size, box));
  const KIVIProductRep_var bag(root);
  KIVILinkableObject_var shape(box);
  Must(bag->AddShape(shape, "", "", bag->GetDefaultName(), /*force=*/1));

  const Part part{root, KIVShapeServices::FindElement(box, "Face.1")};
  const KIVIConnector_var connector = root->AddConnector(part.face, nullptr);
  if (isPublished) KIVIPrdObjectPublisher_var(root)->Publish("Seat", connector);
  return part;
}

/// Answers the face of the part that changes.
KIVISpecObject_var BuildChain(Machine& machine, long connections) {
  std::vector<Part> parts;
  for (const KIVIProduct_var& root : machine.NewParts(kParts + 1)) {
    parts.push_back(WithFace(root, parts.size() % 2 == 1));
  }
  const KIVIPrdDiscipline_var discipline = machine.Root()->GetDiscipline("ASMGEOMETRY", true);
  KIVIConnector_var previous;
  for (long i = 0; i <= connections; ++i) {
    const Part& part = i < kTouched ? parts.back() : parts[i % kParts];
    const KIVIConnector_var next =
        machine.Place(machine.Root(), part.root)->AddConnector(part.face, nullptr);
    if (previous) {
      const KIVIConnection_var connection = discipline->CreateConnection("", nullptr, nullptr);
      connection->AddConnector(previous, "First");
      connection->AddConnector(next, "Second");
    }
    previous = next;
  }
  return parts.back().face;
}

void ConnectionsBuild(benchmark::State& state) {
  TimeOnFreshMachine(
      state, [](Machine&) {}, [&](Machine& machine) { BuildChain(machine, state.range(0)); });
}

void ConnectionsOpen(benchmark::State& state) {
  const auto prepare = [&](Machine& machine) {
    BuildChain(machine, state.range(0));
    machine.SaveReferences();
    machine.Save();
    machine.Close();
  };
  TimeOnFreshMachine(state, prepare, &Machine::Open);
}

void ConnectionsChangeGeometry(benchmark::State& state) {
  Machine machine;
  const KIVISpecObject_var face = BuildChain(machine, state.range(0));
  double shift = 1;
  for (auto _ : state) {
    const double corners[] = {++shift, 0, 0, 0, 1, 0, 0, 0, 1};
    machine.Do([&] { Must(KIVShapeServices::SetTriangles(face, corners)); });
  }
}

/// Each addition first looks whether the product has a connector on that object already.
void ConnectorsOnOneProduct(benchmark::State& state) {
  std::vector<KIVIProduct_var> targets;
  const auto prepare = [&](Machine& machine) {
    const KIVIProduct_var part = machine.NewParts(1).front();
    while (std::ssize(targets) < state.range(0)) {
      targets.push_back(machine.Place(machine.Root(), part));
    }
  };
  TimeOnFreshMachine(state, prepare, [&](Machine& machine) {
    for (const KIVIProduct_var& target : std::exchange(targets, {})) {
      machine.Root()->AddConnector(target, nullptr);
    }
  });
}

void OncePerLength(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(5'000)->Arg(50'000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(ConnectionsBuild)->Apply(OncePerLength);
BENCHMARK(ConnectorsOnOneProduct)->Apply(OncePerLength);
BENCHMARK(ConnectionsOpen)->Apply(OncePerLength);
BENCHMARK(ConnectionsChangeGeometry)
    ->Arg(5'000)
    ->Arg(50'000)
    ->Iterations(1'000)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
