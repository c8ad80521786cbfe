// A plant of nearly a million parts, and what it makes people wait for. All its cells consist of
// the same units with the same parts, as those of real plants do.
//
// Each counter is a step of the user, in seconds of processor time.

#include <time.h>

#include <optional>

#include "bench/Machine.h"
#include "examples/Conveyor.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/model/PrdWalks.h"

namespace {

constexpr int kPartsOfAUnit = 10, kUnits = 25, kCells = 60, kCellsOfAKind = 3, kHalls = 22;

/// Each hall has all cells, each cell has all units, and each unit has parts of its own.
class Plant : public Machine {
 public:
  explicit Plant(int halls) {
    std::vector<KIVIProduct_var> units, cells;
    for (int i = 0; i < kUnits; ++i) units.push_back(NewAssembly("Unit", i, NewUnitParts(i), 1));
    for (int i = 0; i < kCells; ++i) cells.push_back(NewAssembly("Cell", i, units, 1));
    for (int i = 0; i < halls; ++i) Place(Root(), NewAssembly("Hall", i, cells, kCellsOfAKind));
    SaveReferences();
    Save();
  }

  /// In a new session. The visualization files are there.
  void OpenAgain(bool withCache) {
    Close();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(withCache);
    Open();
  }

 private:
  std::vector<KIVIProduct_var> NewUnitParts(int unit) {
    std::vector<KIVIProduct_var> parts;
    for (int i = unit * kPartsOfAUnit; i < (unit + 1) * kPartsOfAUnit; ++i) {
      parts.push_back(NewReference("KIVPart", "Part" + std::to_string(i)));
      ShapeLikeConveyorPart(parts.back(), i % kConveyorParts);
    }
    return parts;
  }

  KIVIProduct_var NewAssembly(const char* name, int number,
                              const std::vector<KIVIProduct_var>& references, int ofAKind) {
    const KIVIProduct_var assembly = NewReference("KIVProduct", name + std::to_string(number));
    Do([&] {
      for (int i = 0; i < ofAKind; ++i) {
        for (const KIVIProduct_var& each : references) Place(assembly, each);
      }
    });
    return assembly;
  }
};

/// The root on view, as in a window.
class View {
 public:
  explicit View(const KIVIProduct_var& root) : m_root(root) {
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(root));
    KIVPathElement path(root);
    Must(KIVVisManager::GetVisManager()->AttachTo(&path, &m_viewpoint));
  }
  ~View() {
    KIVVisManager::GetVisManager()->Detach(&m_viewpoint);
    (void)KIVPrdServicesUI::RemoveRootVisualizedProduct(m_root);
  }

 private:
  const KIVIProduct_var m_root;
  KIV3DViewpoint m_viewpoint;
};

/// The library's further threads only save the user some waiting.
double Seconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

void MakeBill(const KIVIAsmBom_var& product) {
  if (product->ComputeBom(nullptr) != BomComputed) throw std::runtime_error("there is no bill");
}

void PlantDay(benchmark::State& state) {
  const bool withCache = state.range(1);
  for (auto _ : state) {
    Plant plant(static_cast<int>(state.range(0)));
    const auto time = [&](const char* step, const std::function<void()>& work) {
      const double start = Seconds();
      work();
      state.counters[step] = Seconds() - start;
    };
    plant.OpenAgain(withCache);  // makes the visualization files

    plant.OpenAgain(withCache);
    time("bill", [&] { MakeBill(plant.Root()); });

    plant.OpenAgain(withCache);
    std::optional<View> view;
    time("view", [&] { view.emplace(plant.Root()); });
    KIVIProduct_var cell = PrdListChildren(PrdListChildren(plant.Root()).front()).front();
    time("load cell", [&] { Must(KIVPrdLoadServices::Load(cell)); });
    const auto change = [&](const char* mode) {
      Must(KIVIPrdWorkMode_var(cell)->ChangeWorkMode(mode));
    };
    time("let go", [&] { change(kPrdVisuMode); });
    time("edit cell", [&] { change(kPrdEditMode); });
    time("and back", [&] { change(kPrdVisuMode); });
    time("bill on view", [&] { MakeBill(plant.Root()); });
    time("text", [&] {
      Must(KIVDocumentServices::SaveAs(plant.Document(), (plant.Folder() / "Plant.txt").c_str(),
                                       "txt"));
    });
    time("close", [&] {
      view.reset();
      Must(KIVDocumentServices::Remove(plant.Document()));
    });
  }
}
BENCHMARK(PlantDay)
    ->ArgNames({"halls", "cache"})
    ->ArgsProduct({{2, kHalls}, {0, 1}})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

}  // namespace
