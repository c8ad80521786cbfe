// What a walk pays for each component: a query, a copy of a handle or text, a session state.

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVSessionState.h"

namespace {

// Value has a body, so the classes below can tie an interface without overriding anything.
#define BENCH_INTERFACE(Interface)                  \
  KIV_INTERFACE(Interface, "")                      \
  class Interface : public virtual KIVBaseUnknown { \
   public:                                          \
    virtual int Value() { return 1; }               \
  };
// The four differ in who answers a query: the component itself, a code extension, a data
// extension, or nobody.
BENCH_INTERFACE(IBenchOwn)
BENCH_INTERFACE(IBenchCode)
BENCH_INTERFACE(IBenchData)
BENCH_INTERFACE(IBenchAbsent)

class BenchComponent final : public IBenchOwn {
  KIV_CLASS(BenchComponent)

 public:
  // The late type is chosen at run time, so this one C++ class can stand for component types with
  // few or many extensions.
  explicit BenchComponent(const char* lateType) { SetLateType(lateType); }
};
KIV_DEFINE_CLASS(BenchComponent, KIVBaseUnknown, KIVImplementation)
KIV_TIE(IBenchOwn, BenchComponent)

class BenchCode final : public IBenchCode {
  KIV_CLASS(BenchCode)
};
// Extends BenchBase, the base of each late type that ComponentAmong declares, so one registration
// serves all of them.
KIV_DEFINE_CLASS(BenchCode, KIVBaseUnknown, KIVCodeExtension, "BenchBase")
KIV_TIE(IBenchCode, BenchCode)

class BenchData final : public IBenchData {
  KIV_CLASS(BenchData)
};
KIV_DEFINE_CLASS(BenchData, KIVBaseUnknown, KIVDataExtension, "BenchBase")
KIV_TIE(IBenchData, BenchData)

/// A component whose late type has that many extension classes, each with an interface of its own,
/// besides those above. They are registered as the macros would, but at run time.
KIVBaseUnknown_var ComponentAmong(long classes) {
  const std::string lateType = "BenchAmong" + std::to_string(classes);
  // The name holds the number of classes, such as BenchAmong500, so each late type is registered
  // once, and later calls with the same number only make another component.
  if (!KIVMetaClass::Find(lateType.c_str())) {
    using namespace kiv_detail;
    KIVMetaClass::DeclareLateType(lateType.c_str(), "BenchBase");
    for (long i = 0; i < classes; ++i) {
      const std::string name = lateType + "Class" + std::to_string(i), interface = "I" + name;
      InterfaceKey key{interface.c_str(), MakeIID(interface, ""), nullptr};
      // Must come before AddTie, which dereferences key.meta; the key starts with a null pointer
      // there.
      Register(key);
      KIVMetaClass& meta = MetaClassOf(name.c_str(), MakeIID(name, ""));
      DefineClass(meta, typeid(name), *KIVMetaClass::Of<KIVBaseUnknown>(), KIVCodeExtension,
                  {lateType.c_str()}, {ClassAccess::MakeExtension<BenchCode>, sizeof(BenchCode)});
      // Each class borrows the factory and the cast of BenchCode but is tied to an interface of
      // its own. These classes therefore enlarge the late type without answering the queries that
      // are timed.
      AddTie(meta, *key.meta, false, Cast<IBenchCode, IBenchCode, BenchCode>, nullptr, {});
    }
  }
  return KIVNew<BenchComponent>(lateType.c_str());
}

template <class I>
void Query(benchmark::State& state) {
  const KIVBaseUnknown_var component = ComponentAmong(state.range(0));
  for (auto _ : state) {
    // The constructor of the handle makes the query and its destructor gives the result back, so
    // both are in the time.
    const KIV_var<I> handle(component);
    benchmark::DoNotOptimize(handle.Get());
  }
}
// Ten classes against 500 show whether a query grows dearer with the number of extensions.
BENCHMARK(Query<IBenchOwn>)->ArgName("classes")->Arg(10)->Arg(500);
BENCHMARK(Query<IBenchCode>)->ArgName("classes")->Arg(10)->Arg(500);
BENCHMARK(Query<IBenchData>)->ArgName("classes")->Arg(10)->Arg(500);
BENCHMARK(Query<IBenchAbsent>)->ArgName("classes")->Arg(10)->Arg(500);

void QueryByIdentifier(benchmark::State& state) {
  const KIVBaseUnknown_var component = ComponentAmong(state.range(0));
  for (auto _ : state) {
    IBenchData_var handle;
    // The handle takes the answer and releases it at the end of each turn.
    benchmark::DoNotOptimize(component->QueryInterface(IID_IBenchData, handle.OutVoid()));
  }
}
BENCHMARK(QueryByIdentifier)->ArgName("classes")->Arg(10)->Arg(500);

void QueryByName(benchmark::State& state) {
  const KIVBaseUnknown_var component = ComponentAmong(state.range(0));
  // The answer is a bare pointer that holds a reference, so it is released at once. There is no
  // check for null, because each late type inherits BenchData from BenchBase.
  for (auto _ : state) static_cast<IBenchData*>(component->QueryInterface("IBenchData"))->Release();
}
BENCHMARK(QueryByName)->ArgName("classes")->Arg(10)->Arg(500);

template <class T>
void Copy(benchmark::State& state, const T& original) {
  for (auto _ : state) {
    T copy = original;
    // Giving away the address and then clobbering memory forces the copy to be really written. Its
    // destruction counts as well.
    benchmark::DoNotOptimize(&copy);
    benchmark::ClobberMemory();
  }
}
// The temporary original lives until Copy returns, so a copy never holds the last reference.
void CopyHandle(benchmark::State& state) { Copy(state, IBenchCode_var(ComponentAmong(10))); }
BENCHMARK(CopyHandle);
void CopyText(benchmark::State& state) { Copy(state, KIVUnicodeString("Hexagon nut M8")); }
BENCHMARK(CopyText);

void SessionState(benchmark::State& state) {
  struct Switch {
    int value = 0;
  };
  // Asks for the state anew in each turn, so the lookup is timed and not just the read of the
  // value.
  for (auto _ : state) benchmark::DoNotOptimize(KIVSessionState<Switch>().value);
}
BENCHMARK(SessionState);

/// Three queries and calls on each component.
void WalkComponents(benchmark::State& state) {
  std::vector<KIVBaseUnknown_var> components;
  // All components share one late type with 500 classes, so the number of components is all that
  // varies.
  for (long i = 0; i < state.range(0); ++i) components.push_back(ComponentAmong(500));
  for (auto _ : state) {
    for (const KIVBaseUnknown_var& component : components) {
      const IBenchCode_var code(component);
      // The second and third queries start from the extension and not from the component. Each
      // turn adds up to 3: one from each Value, and one because the absent interface gives a null
      // handle.
      benchmark::DoNotOptimize(code->Value() + IBenchOwn_var(code)->Value() +
                               !IBenchAbsent_var(code));
    }
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(WalkComponents)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

/// Many subscribe to one publisher, hear one event, and leave.
void SubscribeAndLeave(benchmark::State& state) {
  KIVCallbackManager publisher;
  std::vector<KIVEventSubscriber> subscribers(state.range(0));
  for (auto _ : state) {
    // The callback does nothing, so the time is that of the bookkeeping and one dispatch.
    for (auto& subscriber : subscribers) AddCallback(&subscriber, &publisher, "E", [](auto...) {});
    publisher.DispatchCallbacks("E");
    // Leaves the publisher without subscribers, so that each iteration starts from the same state.
    for (auto& subscriber : subscribers) RemoveCallbacksOn(&subscriber, &publisher);
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(SubscribeAndLeave)
    ->Arg(1'000)
    ->Arg(100'000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

}  // namespace
