// What the 3D view of a large assembly costs to build, and to keep up.

#include <benchmark/benchmark.h>

#include <vector>

#include "bench/Allocations.h"
#include "bench/Must.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

// Component i shows part i % 100, so 10,000 components show each part 100 times.
constexpr int kParts = 100;

void Place(const KIVIMovable_var& component, double x) {
  Must(component->SetPosition(KIVMathTransformation({}, KIVMathVector(x, 0, 0)), nullptr));
}

/// Components of a hundred parts, each part a box, in a row below one root.
class Machine {
 public:
  // The parts come first, since the components take them in turn. Component i stands at x = i, and
  // the one added last is kept for SceneMove.
  explicit Machine(int size) {
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::New("KIVProduct", document, "Machine.KIVProduct"));
    m_root = PrdGiveDocRootProduct(document);
    std::vector<KIVIProduct_var> parts;
    for (int i = 0; i < kParts; ++i) parts.push_back(NewPart(i));
    for (int i = 0; i < size; ++i) {
      m_last = m_root->AddProduct(parts[i % kParts], nullptr);
      Place(m_last, i);
    }
  }

  // The root is registered as a visualized product before its path is attached to the viewpoint.
  void Show(KIV3DViewpoint& viewpoint) const {
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(m_root));
    KIVPathElement path(m_root);
    Must(KIVVisManager::GetVisManager()->AttachTo(&path, &viewpoint));
  }

  const KIVIProduct_var& LastComponent() const { return m_last; }
  /// How many components show the one copy of a part's triangles.
  int SharersOfOneShape() const { return KIVI3DGeoVisu_var(m_box)->GiveRep()->GetNbParents(); }

 private:
  // Each part gets a document and a box of its own. The box goes to m_box, so after the
  // constructor that is the box of the last part, number 99.
  KIVIProduct_var NewPart(int number) {
    const std::string name = "Part" + std::to_string(number) + ".KIVPart";
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::New("KIVPart", document, name.c_str()));
    const KIVIProduct_var part = PrdGiveDocRootProduct(document);
    const double size[] = {1, 2, 3};
    Must(KIVShapeServices::MakeBox(KIVISpecObject_var(part)->GetFeatContainer(), "Box", size,
                                   m_box));
    const KIVIProductRep_var bag(part);
    KIVILinkableObject_var shape(m_box);
    Must(bag->AddShape(shape, "", "", bag->GetDefaultName(), /*force=*/1));
    return part;
  }

  KIVIProduct_var m_root, m_last;
  // Overwritten by each NewPart. SharersOfOneShape asks this one box, which stands for the others
  // because the sizes in use are multiples of kParts.
  KIVISpecObject_var m_box;
};

void SceneBuild(benchmark::State& state) {
  {
    const Machine machine(state.range(0));
    KIV3DViewpoint viewpoint;
    // Taken when the assembly and the viewpoint exist already, so the difference holds only what
    // showing them adds.
    const std::size_t before = HeapBytes();
    for (auto _ : state) machine.Show(viewpoint);
    const auto added = static_cast<double>(HeapBytes() - before);
    state.counters["bytes each"] = added / static_cast<double>(state.range(0));
    state.counters["sharers"] = machine.SharersOfOneShape();
  }
  KIVResetSession();
}
// One iteration, because a second Show would attach the same root to a viewpoint that has it
// already, and the bytes are divided by the components of one scene.
BENCHMARK(SceneBuild)->Arg(10'000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

// Moves one component while the rest stand still. The two sizes show whether the time depends on
// the number of the others.
void SceneMove(benchmark::State& state) {
  {
    const Machine machine(state.range(0));
    KIV3DViewpoint viewpoint;
    machine.Show(viewpoint);
    double x = 0;
    // x grows with each round, so no move puts the component where it already is.
    for (auto _ : state) Place(machine.LastComponent(), ++x);
  }
  KIVResetSession();
}
BENCHMARK(SceneMove)->Arg(1'000)->Arg(100'000)->Iterations(10'000)->Unit(benchmark::kMicrosecond);

}  // namespace
