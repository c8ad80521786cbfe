#include "platform/feature/KIVSpecIterator.h"

#include "platform/feature/store/Feature.h"

using namespace kiv_feature;

namespace {

enum class Depth { Direct, All, AllStored, AllSingledOut };

/// Notes for each level the serial of the last feature that it gave. So the walk can go on after
/// any change of the lists of instances.
class InstanceIterator final : public KIVSpecIterator, public KIVSlabAllocated {
 public:
  InstanceIterator(Feature& feature, Depth depth) : m_top{&feature, 0, {}}, m_depth(depth) {}

  HRESULT Next(KIVBaseUnknown_var& object) override {
    Feature* next = Step();
    while (next && !IsWanted(*next)) next = Step();
    object = next;
    return next ? S_OK : E_FAIL;
  }

 private:
  struct Level {
    Held feature;
    std::int64_t nextSerial;
    InstanceList::Hint hint;
  };

  /// Passes over what has nothing to do with the walk: mostly a million copies of one component.
  Feature* NextOf(Level& level) const {
    const Feature* const feature = level.feature;
    if (!feature || !feature->IsAlive() || !feature->instances) return nullptr;
    const InstanceList& instances = feature->instances->alive;
    while (Feature* const next = instances.From(level.nextSerial, level.hint)) {
      level.nextSerial = next->serial + 1;
      if (IsWanted(*next) || MayHaveWanted(*next)) return next;
    }
    return nullptr;
  }

  bool IsWanted(const Feature& feature) const {
    if (m_depth == Depth::AllStored) return feature.isStored;
    return m_depth != Depth::AllSingledOut || !feature.isCopy || feature.isSingledOut;
  }

  /// Whether instances of the feature can belong to the walk. A view may show a million copies of
  /// which none was ever stored.
  bool MayHaveWanted(const Feature& feature) const {
    return m_depth == Depth::All || feature.isSingledOut;
  }

  Feature* Step() {
    // The instances of the feature given last are looked at only now: the caller may have made some
    // since.
    if (m_last && m_last->instances && MayHaveWanted(*m_last)) m_below.push_back({m_last, 0, {}});
    Feature* next = nullptr;
    while (!(next = NextOf(m_below.empty() ? m_top : m_below.back())) && !m_below.empty()) {
      m_below.pop_back();
    }
    if (!next) m_top.feature = nullptr;
    if (m_depth != Depth::Direct) m_last = next;
    if (next && next->instances) Prefetch(next->instances.get());
    return next;
  }

  Level m_top;
  std::vector<Level> m_below;
  Held m_last;
  const Depth m_depth;
};

KIVSpecIterator* NewIterator(KIVISpecObject* object, Depth depth) {
  Feature* const feature = AsFeature(object);
  return feature ? new InstanceIterator(*feature, depth) : nullptr;
}

}  // namespace

KIVSpecIterator* KIVSpecListInstances(KIVISpecObject* feature) {
  return NewIterator(feature, Depth::Direct);
}

KIVSpecIterator* KIVSpecListAllInstances(KIVISpecObject* feature) {
  return NewIterator(feature, Depth::All);
}

KIVSpecIterator* KIVSpecListAllConcreteInstances(KIVISpecObject* feature) {
  return NewIterator(feature, Depth::AllStored);
}

KIVSpecIterator* KIVSpecListAllSingledOut(KIVISpecObject* feature) {
  return NewIterator(feature, Depth::AllSingledOut);
}
