// A bracket with many inputs on its neighbour: one more costs the same however many there are.

#include <benchmark/benchmark.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

// A line with two products, the bracket as context and the pump as its neighbour, and what is
// needed to link one to the other.
struct Bracket {
  Bracket() {
    KIVDocument* document = nullptr;
    KIV_ASSERT(KIVDocumentServices::New("KIVProduct", document, "Line.KIVProduct") == S_OK);
    const KIVIAProducts_var line(PrdGiveDocRootProduct(document));
    KIV_ASSERT(line->AddNewProduct("Bracket", context.Out()) == S_OK);
    KIV_ASSERT(line->AddNewProduct("Pump", neighbour.Out()) == S_OK);
    // The inputs are managed by the reference of the bracket, while the path in AddInput names the
    // instances.
    manager = KIVIProduct_var(context)->GetReferenceProduct();

    const KIVIProduct_var pump = KIVIProduct_var(neighbour)->GetReferenceProduct();
    // The pump publishes a connector on itself, and does so on its reference.
    KIV_ASSERT(
        KIVIPrdObjectPublisher_var(pump)->Publish("Body", pump->AddConnector(pump, nullptr)));
    // Read back through the instance in the line, so the target belongs to this occurrence of the
    // pump. Adopt takes over the pointer that the call returns.
    target = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Body"));
  }

  KIVBaseUnknown_var AddInput() const {
    KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    KIV_ASSERT(manager->CreateInput(&path, target, input.Out()) == S_OK);
    return input;
  }

  KIVIAProduct_var context, neighbour;
  KIVIContextualLinkManager_var manager;
  KIVBaseUnknown_var target;
};

/// Makes the n-th input of a context and removes it again.
void AddAndRemoveNthInput(benchmark::State& state) {
  {
    // Lives in a block of its own, so that its handles are released before the session is reset.
    const Bracket bracket;
    // Starts at 1 to leave room for the timed input: with an argument of 10, nine stay and the
    // tenth is made and removed in each turn.
    for (int i = 1; i < state.range(0); ++i) bracket.AddInput();
    for (auto _ : state) KIV_ASSERT(bracket.manager->RemoveInput(bracket.AddInput()) == S_OK);
  }
  state.SetComplexityN(state.range(0));
  KIVResetSession();
}
BENCHMARK(AddAndRemoveNthInput)->RangeMultiplier(10)->Range(10, 10000)->Complexity(benchmark::o1);

}  // namespace
