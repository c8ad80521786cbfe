#include "product/pointing/PrdMissingNames.h"

#include <bit>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdPointingList.h"

namespace {

using Keepers = std::unordered_set<KIVBaseUnknown_var>;

/// For each instance name that does not exist: the objects whose paths contain it. Known for this
/// session only.
struct MissedNames {
  struct Misses {
    Keepers keepers;
    /// False when a path was walked without a PrdPathWalk: its object is then not in `keepers`.
    bool areAllKnown = true;
  };
  std::unordered_map<KIVUnicodeString, Misses> byName;
  struct Renamed {
    int records = 0;
    /// The objects whose paths lead through the component since it was renamed.
    PrdPointingList keepers;
  };
  /// The components that an undo or redo can give another name.
  std::unordered_map<KIVBaseUnknown_var, Renamed> byRenamed;
  KIVBaseUnknown_var following;
};

/// Adds an object to the list. Each time the list has doubled, deleted objects are removed.
void Remember(PrdPointingList& keepers, const KIVBaseUnknown_var& keeper) {
  if (keepers.Find(keeper)) return;
  keepers.Append(keeper, 0);
  if (!std::has_single_bit(static_cast<unsigned>(keepers.Size()))) return;
  for (const KIVBaseUnknown_var& each : TakeList(keepers.NewListOfObjects())) {
    if (each->IsNull()) keepers.Remove(each);
  }
}

/// There are two ways to find the `keepers` at a product, with the same result. A single line may
/// have 4,000 links, of which few have missed the name: it is asked for each of the few. When 4,000
/// assemblies have a link each, which have all missed it, the links of each assembly are searched
/// for keepers. Nobody knows the number of links beforehand, so these limits are rough.
constexpr int kManyPlaces = 10;
constexpr std::size_t kManyKeepers = 100;

/// Makes those of the `keepers` follow their paths that are registered at the product or wait there
/// for a name, in the order in which they were registered.
void FollowThoseAt(const KIVBaseUnknown_var& product, const Keepers& keepers, bool isOneOfMany) {
  const auto pointing = KIVIPrdInverseLink_var::Existing(product);
  if (!pointing) return;
  if (isOneOfMany && keepers.size() > kManyKeepers) {
    for (const auto& here : {PrdListPointing(product), PrdListWaiting(product)}) {
      for (const KIVBaseUnknown_var& object : here) {
        if (keepers.contains(object)) PrdFollowPath(object);
      }
    }
    return;
  }
  const KIVIPrdTempoInverseLink_var waiting(pointing);
  std::map<std::pair<bool, int>, KIVBaseUnknown_var> present;
  for (const KIVBaseUnknown_var& keeper : keepers) {
    const int position = pointing->FindInverseLink(keeper);
    const int place = position ? position : waiting->IsTempoInverseLink(keeper);
    if (place) present.emplace(std::pair(position == 0, place), keeper);
  }
  for (const auto& [place, keeper] : present) PrdFollowPath(keeper);
}

}  // namespace

PrdPathWalk::PrdPathWalk(const KIVBaseUnknown_var& object)
    : m_walker(KIVSessionState<MissedNames>().following, object) {}

void PrdFollowPathsAt(const KIVBaseUnknown* product) {
  if (!KIVIPrdInverseLink_var::Existing(product)) return;
  for (const KIVBaseUnknown_var& object : PrdListPointing(product)) PrdFollowPath(object);
  for (const KIVBaseUnknown_var& object : PrdListWaiting(product)) PrdFollowPath(object);
}

void PrdNoteMissingComponent(const KIVUnicodeString& instanceName) {
  auto& [byName, byRenamed, following] = KIVSessionState<MissedNames>();
  auto& [keepers, areAllKnown] = byName[instanceName];
  if (!following) {
    areAllKnown = false;
  } else if (keepers.insert(following).second && std::has_single_bit(keepers.size())) {
    std::erase_if(keepers, [](const auto& each) { return each->IsNull(); });
  }
}

void PrdNotePassedComponent(const KIVBaseUnknown* component) {
  auto& [byName, byRenamed, following] = KIVSessionState<MissedNames>();
  if (!following || byRenamed.empty()) return;
  for (; component; component = KIVSpecStructure::ReferenceOf(component)) {
    const auto renamed = byRenamed.find(component);
    if (renamed == byRenamed.end()) continue;
    return Remember(renamed->second.keepers, following);
  }
}

PrdLaterPaths::PrdLaterPaths(const KIVBaseUnknown_var& component) : m_component(component) {
  MissedNames::Renamed& renamed = KIVSessionState<MissedNames>().byRenamed[component];
  ++renamed.records;
  renamed.keepers.Clear();
}

PrdLaterPaths::~PrdLaterPaths() {
  auto& byRenamed = KIVSessionState<MissedNames>().byRenamed;
  const auto renamed = byRenamed.find(m_component);
  if (renamed != byRenamed.end() && --renamed->second.records == 0) byRenamed.erase(renamed);
}

void PrdLaterPaths::Follow() const {
  PrdPointingList& keepers = KIVSessionState<MissedNames>().byRenamed[m_component].keepers;
  const KIVListValKIVBaseUnknown_var all = TakeList(keepers.NewListOfObjects());
  keepers.Clear();
  for (const KIVBaseUnknown_var& keeper : all) PrdFollowPathWhenReplayed(keeper);
}

void PrdFollowPathsThatMiss(const KIVListValKIVBaseUnknown_var& components) {
  const auto& byName = KIVSessionState<MissedNames>().byName;
  if (byName.empty()) return;
  KIVIProduct_var father;
  Keepers keepers;
  bool areAllKnown = true;
  for (const KIVIProduct_var component : components) {
    if (!component || component->IsNull()) continue;
    const auto missed = byName.find(PrdInstanceNameOf(component));
    if (missed == byName.end()) continue;
    if (!father) father = component->GetFatherProduct();
    keepers.insert(missed->second.keepers.begin(), missed->second.keepers.end());
    areAllKnown &= missed->second.areAllKnown;
  }
  if (!father) return;
  const KIVIProduct_var reference = father->GetReferenceProduct();
  int places = 0;
  PrdForEachInstance(reference ? reference : father, [&](const KIVBaseUnknown_var& each) {
    areAllKnown ? FollowThoseAt(each, keepers, ++places > kManyPlaces) : PrdFollowPathsAt(each);
  });
}
