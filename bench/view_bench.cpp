// What views cost a model that has none, and what an event costs one that has.

#include <benchmark/benchmark.h>

#include <vector>

#include "bench/Allocations.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/tree/KIVRedrawObject.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"

namespace {

// A bare tree node whose public list of children is filled directly by Family. It implements only
// the navigation interface itself; the two extensions below, bound to it by the name
// "BenchViewed", add its model events and its redraw.
class BenchViewed final : public KIVINavigateObject {
  KIV_CLASS(BenchViewed)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override { return nullptr; }
  KIVListValKIVBaseUnknown_var* GetChildren() override {
    // A new copy for each call, which the caller must delete; changing it leaves the node's own
    // list alone.
    return new KIVListValKIVBaseUnknown_var(children);
  }

  KIVListValKIVBaseUnknown_var children;
};
KIV_DEFINE_CLASS(BenchViewed, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, BenchViewed)

class BenchViewedEvents final : public KIVExtIModelEvents {
  KIV_CLASS(BenchViewedEvents)
};
KIV_DEFINE_CLASS(BenchViewedEvents, KIVExtIModelEvents, KIVDataExtension, "BenchViewed")
KIV_TIE(KIVIModelEvents, BenchViewedEvents)

class BenchViewedRedraw final : public KIVRedrawObject {
  KIV_CLASS(BenchViewedRedraw)
};
KIV_DEFINE_CLASS(BenchViewedRedraw, KIVRedrawObject, KIVCodeExtension, "BenchViewed")
KIV_TIE(KIVIRedrawEvent, BenchViewedRedraw)

/// A father with that many children, each connected below it.
KIV_var<BenchViewed> Family(long children) {
  auto father = KIVNew<BenchViewed>();
  for (long i = 0; i < children; ++i) {
    father->children.Append(KIVNew<BenchViewed>());
    // The list counts from 1, so after Append its size is the index of the new child: in the first
    // turn Size() is 1 and children[1] gets connected.
    KIVIModelEvents_var(father)->ConnectTo(father->children[father->children.Size()]);
  }
  return father;
}

// The callback takes whatever arguments the dispatcher passes and only counts. It holds `calls` by
// reference, so that variable must live as long as events are dispatched.
void Subscribe(KIVEventSubscriber& subscriber, const KIVIModelEvents_var& events, long& calls) {
  KIVNotificationDispatcher* const dispatcher = events->GetDispatcher();
  AddCallback(&subscriber, dispatcher, dispatcher->GetConnexion(), [&](auto...) { ++calls; });
}

/// All that a change of one component asks when there is no scene, frame, tree or listener.
void ViewsAbsent(benchmark::State& state) {
  KIVResetSession();
  const auto father = Family(1);
  // A plain pointer is enough here, since the father's list keeps the child for the whole
  // benchmark.
  KIVBaseUnknown* const child = father->children[1];
  const auto ask = [&] {
    KIVITransientModelManager_var scene;
    benchmark::DoNotOptimize(KIVTransientModelServices::GetTransientModelManager(child, scene));
    benchmark::DoNotOptimize(KIVApplicationFrame::GetFrame());
    benchmark::DoNotOptimize(KIVFrmEditor::GetCurrentEditor());
    KIVIRedrawEvent_var(child)->Redraw();
    KIVIModelEvents_var(child)->Dispatch(KIVModify(child, IID_KIVBaseUnknown));
  };
  // One call ahead of the count, so that anything set up once on first use is not charged to the
  // loop.
  ask();
  std::size_t allocations = 0;
  const std::size_t blocks = KIVSlabs::BlocksTaken();
  for (auto _ : state) {
    // Counted around `ask` alone, which leaves out what the benchmark loop itself may allocate.
    // The sum is kept, so a single allocation in any iteration is enough to fail the run.
    const std::size_t before = AllocationCount();
    ask();
    allocations += AllocationCount() - before;
  }
  // Slab blocks are only reported, as an average: 5 blocks over 10 iterations give 0.5.
  state.counters["blocks each"] =
      double(KIVSlabs::BlocksTaken() - blocks) / double(state.iterations());
  if (allocations != 0) state.SkipWithError("absent views must cost no allocation");
}
BENCHMARK(ViewsAbsent);

// The listener sits on the father and the event starts at a child, so this times the way up, which
// must not depend on the number of siblings.
void EventAmongSiblings(benchmark::State& state) {
  const auto father = Family(state.range(0));
  KIVEventSubscriber subscriber;
  long calls = 0;
  Subscribe(subscriber, father, calls);
  const KIVIModelEvents_var child(father->children[1]);
  for (auto _ : state) child->Dispatch(KIVModify(child, IID_KIVBaseUnknown));
  // One call is due for each event, so a callback that runs twice fails here too.
  if (calls != state.iterations()) state.SkipWithError("an event was lost");
  state.SetComplexityN(state.range(0));
}
// Runs with 1, 1000 and 1000000 children. Complexity reports how well the times fit a constant; it
// fails nothing by itself.
BENCHMARK(EventAmongSiblings)->RangeMultiplier(1000)->Range(1, 1000000)->Complexity(benchmark::o1);

void EventToListeners(benchmark::State& state) {
  const auto father = Family(1);
  // Sized once and never grown, so the addresses handed to AddCallback stay valid.
  std::vector<KIVEventSubscriber> subscribers(state.range(0));
  long calls = 0;
  for (KIVEventSubscriber& subscriber : subscribers) Subscribe(subscriber, father, calls);
  const KIVIModelEvents_var child(father->children[1]);
  for (auto _ : state) child->Dispatch(KIVModify(child, IID_KIVBaseUnknown));
  // Calls are listeners times events: 100 listeners and 50 iterations make 5000 items, so the rate
  // is for each callback, not each event.
  state.SetItemsProcessed(calls);
  state.SetComplexityN(state.range(0));
}
BENCHMARK(EventToListeners)->RangeMultiplier(100)->Range(1, 10000)->Complexity(benchmark::oN);

void ReconnectAmongSiblings(benchmark::State& state) {
  const auto father = Family(state.range(0));
  const KIVIModelEvents_var events(father);
  KIVBaseUnknown* const child = father->children[1];
  for (auto _ : state) {
    // Disconnecting first and connecting again leaves the same number of connected children for
    // the next iteration.
    events->DeconnectFrom(child);
    events->ConnectTo(child);
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(ReconnectAmongSiblings)
    ->RangeMultiplier(1000)
    ->Range(1000, 1000000)
    ->Complexity(benchmark::o1);

void ReplaceChildOfBag(benchmark::State& state) {
  KIV3DBagRep bag;
  for (long i = 0; i < state.range(0); ++i) bag.AddChild(KIVNew<KIV3DBagRep>());
  // Taken from the middle, index 500 of 1000, where a search from either end has far to go in the
  // first iteration. The handle keeps the child while it is out of the bag.
  const KIVRep_var child(bag.GetChild(bag.GetNbChildren() / 2));
  for (auto _ : state) {
    bag.RemoveChild(child);
    bag.AddChild(child);
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(ReplaceChildOfBag)
    ->RangeMultiplier(1000)
    ->Range(1000, 1000000)
    ->Complexity(benchmark::o1);

void RedrawOneNodeOfTree(benchmark::State& state) {
  const auto father = Family(state.range(0));
  KIVNavigBox box;
  box.AddRoot(father);
  // The first update handles the whole new tree outside the timed loop, which leaves one node's
  // redraw and the update after it to be measured.
  box.Update();
  const KIVIRedrawEvent_var child(father->children[1]);
  for (auto _ : state) {
    child->Redraw();
    box.Update();
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(RedrawOneNodeOfTree)
    ->RangeMultiplier(100)
    ->Range(1000, 100000)
    ->Complexity(benchmark::o1);

}  // namespace
