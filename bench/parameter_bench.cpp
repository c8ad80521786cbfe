// What an open pays for each product, a bill of materials for each cell, and a link for each test.

#include <benchmark/benchmark.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/techno/KIVTechnoRootExt.h"

// Times three small operations that share no state: walking a path of many steps, making a
// volatile text parameter, and binding and watching one parameter on each of many features. The
// walk uses a test object that answers every name with itself, so its cost depends on the number
// of steps alone. The last benchmark needs a document and a container, and resets the session when
// it is done.
KIV_INTERFACE(KIVITechnoLinkableBench, "", KIVITechnoLinkable)
class KIVITechnoLinkableBench : public virtual KIVITechnoLinkable {};

namespace {

/// Every name leads back to the object itself, so that only the walk is measured.
class BenchStep final : public KIVTechnoRootExt, public KIVITechnoLinkableBench {
  KIV_CLASS(BenchStep)

 public:
  HRESULT GetName(IUnknown*, KIVWChar**) override { return E_NOTIMPL; }
  HRESULT GetNamedObject(const KIVWChar*, GUID iid, IUnknown** object) override {
    // The name is not looked at. The object hands out the interface asked for on itself, and the
    // next step starts from there.
    return HandOut(this, iid, object);
  }
};
// ResolvePath creates its origin under this same name, and so gets an object with this extension.
KIV_DEFINE_CLASS(BenchStep, KIVTechnoRootExt, KIVCodeExtension, "BenchStation")
KIV_TIE(KIVITechnoLinkableBench, BenchStep)

void ResolvePath(benchmark::State& state) {
  const KIVITechnoLinkableBench_var origin = KIVNew<KIVObject>("BenchStation");
  std::u16string path;
  // Five steps give the same piece five times over. The path is built before the loop and is not
  // timed.
  for (int step = 0; step < state.range(0); ++step) path += u"Bench:Housing.12!";
  for (auto _ : state) {
    KIVBaseUnknown_var object;
    if (FAILED(origin->GetObject(path.c_str(), IID_IUnknown, &object.Out()))) {
      state.SkipWithError("not resolved");
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ResolvePath)->Arg(5)->Arg(500);

void MakeVolatileParameter(benchmark::State& state) {
  const KIVUnicodeString name = "PartNumber", text = "Pump";
  for (auto _ : state) {
    // Keeps the compiler from dropping a result that nothing reads.
    benchmark::DoNotOptimize(
        KIVParmDictionary::GetVolatileFactory()->CreateString(name, text)->AsString());
  }
}
BENCHMARK(MakeVolatileParameter);

void WatchBoundParameters(benchmark::State& state) {
  KIVDocument* document = nullptr;
  if (FAILED(KIVDocumentServices::New("KIVShape", document))) {
    return state.SkipWithError("no document");
  }
  {
    // The block ends before the session is reset, so that the container and the features are
    // released first.
    const KIVIContainer_var container =
        KIVCreateApplicativeContainer(document, "BenchCont", "KIVFeatCont", "Bench");
    const KIVOsmSUHandler startUp("KIVOleSite", "", "Literals.feat");
    std::vector<KIVISpecAttrAccess_var> features(state.range(0));
    for (auto& feature : features) feature = startUp.Instanciate("", container);
    // One key, taken from the first feature, serves them all, as they come from the same start-up.
    // There must be at least one feature.
    const KIVISpecAttrKey_var key = features[0]->GetAttrKey("Path");

    for (auto _ : state) {
      // Made anew in every round, so each round subscribes from nothing, and the end of the
      // subscriber is timed too.
      KIVEventSubscriber subscriber;
      for (const KIVISpecAttrAccess_var& feature : features) {
        const KIVIParmEvents_var events = KIVCke::GetParm(feature, key);
        AddCallback(&subscriber, events->GetPublisher(), events->GetValueChangedEvent(),
                    [](auto...) {});
      }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
  }
  KIVResetSession();
}
BENCHMARK(WatchBoundParameters)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
