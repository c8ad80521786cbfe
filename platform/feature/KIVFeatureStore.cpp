/*
 * Passes lookups, links and undo on to the functions of kiv_feature, and itself sees to the
 * containers, the joined histories and the end of a store. Closing runs in a fixed order: stop
 * recording and leave the histories, tell containers and features while they still work, end the
 * features, then take the store out of the World that all stores share. The destructor does the
 * same without telling anyone, unless the features have been ended before. `isEnding` is set as
 * Close begins, `isClosing` only when the features end.
 */
#include "platform/feature/KIVFeatureStore.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIOsmRemoveExits.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/feature/store/History.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/system/KIVLog.h"
#include "platform/system/LifeCycleObject.h"

using namespace kiv_feature;

namespace {

void TellOfClosing(Store& store) {
  // Counts by index because RemoveExits may lead to AddContainer, which still accepts containers
  // at this stage and would invalidate iterators.
  for (std::size_t i = 0; i < store.containers.size(); ++i) {
    KIVAttempt("RemoveExits", [&] {
      const KIVIOsmRemoveExits_var exits(store.containers[i].component);
      if (exits) (void)exits->RemoveExits();
    });
  }
  for (const Held& feature : AllFeaturesOf(store)) {
    // The call for an earlier feature may have ended this one, so the test belongs inside the
    // loop.
    if (!feature->IsAlive()) continue;
    KIVAttempt("The unloading of a feature", [&] { LifeCycleObject_var(feature)->remove(1); });
  }
}

void EndFeatures(Store& store) {
  // When a feature ends, the features of other documents that use it change, too. That must not
  // become a step of undo.
  const KIVSpecUpkeepScope noUndoStep;
  // From here on AddContainer refuses, and the destructor has nothing left to do.
  store.isClosing = true;
  store.keepsChanges = false;
  if (!store.users.empty()) Unbind(store, nullptr);
  // All features are told before the first one is purged, so that whatever reacts to the news
  // still finds the others in memory.
  for (const Held& feature : AllFeaturesOf(store)) {
    if (feature->life != Life::Gone) TellGone(*feature);
  }
  // Purges the latest feature first: instances before their references, and lists from their end.
  while (Feature* const last = store.members.Last()) Purge(*last, Cause::Unloading);
  DropLinks(store);
}

void BeginClosing(Store& store) {
  // Recording stops first, so that nothing done while closing becomes a step. Each PartHistory
  // below shortens the list that its loop tests, as it takes the pair out of both stores.
  store.isRecording = false;
  LeaveHistory(store);
  while (!store.joined.empty()) store.owner.PartHistory(*store.joined.back());
  while (!store.joinedTo.empty()) store.joinedTo.back()->PartHistory(store.owner);
}

void LeaveWorld(Store& store) {
  World& world = World::Get();
  // The World holds pointers to these containers under their identities, so its entries have to go
  // before the list is cleared.
  for (const Container& container : store.containers) {
    world.containers.erase(container.identity);
  }
  store.containers.clear();
  std::erase(world.newStores, &store);
  const auto known = world.stores.find(store.document);
  // The document may be registered with another store by now, whose entry must stay.
  if (known != world.stores.end() && known->second == &store) world.stores.erase(known);
  std::erase_if(world.looseLinks, [&](const auto& link) { return link.second.first == &store; });
  if (world.stores.empty()) world.latestStampTakenBack = 0;
}

}  // namespace

KIVFeatureStore::KIVFeatureStore(KIVFeatureHost& host)
    : m_state(std::make_unique<Store>(*this, host)) {
  // Enrolled without asking the host for its document; GetDocument does that at the first need.
  World::Get().newStores.push_back(m_state.get());
}

KIVFeatureStore::~KIVFeatureStore() {
  if (m_state->isClosing) return;
  std::erase(World::Get().newStores, m_state.get());
  // The host must not be called any more. GetDocument then gives what it has remembered, or null.
  m_state->host = nullptr;
  BeginClosing(*m_state);
  EndFeatures(*m_state);
  LeaveWorld(*m_state);
}

KIVFeatureStore* KIVFeatureStore::Of(const KIVDocument* document) {
  Store* const store = StoreOf(document);
  return store ? &store->owner : nullptr;
}

KIVDocument* KIVFeatureStore::GetDocument() const {
  if (!m_state->document && m_state->host) m_state->document = m_state->host->GetDocument();
  return m_state->document;
}

KIVDocument* KIVFeatureStore::DocumentOf(const KIVBaseUnknown* object) {
  const Feature* const feature = AsFeature(object);
  return feature && feature->container ? StoreOf(*feature)->owner.GetDocument() : nullptr;
}

KIVFeatureAddress KIVFeatureStore::AddressOf(const KIVBaseUnknown* object) {
  const Feature* const feature = AsFeature(object);
  return feature && feature->container ? kiv_feature::AddressOf(*feature) : KIVFeatureAddress();
}

void KIVFeatureStore::AddContainer(KIVIContainer* container) {
  // A container that is known already is not added twice.
  if (m_state->isClosing || AsContainer(container)) return;
  m_state->containers.push_back({*m_state, container, container->GetImpl(), {}});
  // The World keeps the address of the element, so `containers` must be of a kind that leaves its
  // elements in place when it grows.
  World::Get().containers[container->GetImpl()] = &m_state->containers.back();
}

// Merges the member lists of the kinds that can match, in ascending order of number: lists with 2,
// 7 and 3 give 2, 3, 7. Each round searches afresh from the number after the last feature, so
// `visit` may make or remove features.
void KIVFeatureStore::VisitMembers(const KIVIContainer* component, const char* interfaceName,
                                   const std::function<bool(KIVBaseUnknown*)>& visit) const {
  Container* const container = AsContainer(component);
  if (!container) return;
  const InterfaceFilter filter(interfaceName);
  std::vector<std::pair<const MemberList*, MemberList::Hint>> lists;
  for (const Container::Kind& kind : container->kinds) {
    if (filter.AcceptsSomeOf(*kind.lateType)) lists.push_back({&kind.members, {}});
  }
  const std::int64_t end = m_state->nextNumber;  // Features that `visit` makes are not visited.
  // `visit` may close the store, which empties `containers` and leaves the pointers in `lists`
  // dangling. The condition is therefore tested before they are used again.
  for (std::int64_t number = 0; !m_state->containers.empty();) {
    Feature* next = nullptr;
    for (auto& [list, hint] : lists) {
      Feature* const first = list->From(number, hint);
      if (first && (!next || first->id.number < next->id.number)) next = first;
    }
    if (!next || next->id.number >= end) return;
    // Counted in 64 bits, since one more than the highest 32-bit number would wrap to 0 and start
    // over. It moves on before the tests below, or a skipped feature would come up for ever.
    number = next->id.number + std::int64_t(1);
    if (!next->IsAlive() || !next->isStored || !filter.Accepts(*next)) continue;
    // The handle keeps the feature in memory during the call, even if `visit` removes it.
    if (!visit(Held(next))) return;
  }
}

KIVBaseUnknown* KIVFeatureStore::Find(const KIVFeatureAddress& address, int flavor) const {
  Feature* const found = FindFeature(*m_state, address, flavor);
  // The search can end at a feature that is no longer alive; callers get null for it.
  return found && found->IsAlive() ? found : nullptr;
}

void KIVFeatureStore::BindLinks(KIVPointedDocument* entry) {
  kiv_feature::BindLinks(*m_state, entry);
}

bool KIVFeatureStore::HasWaitingInstances(KIVPointedDocument* entry) const {
  const auto known = m_state->standIns.find(entry);
  return known != m_state->standIns.end() &&
         std::ranges::any_of(known->second, [](const auto& standIn) {
           const Instances* const instances = standIn.second->instances.get();
           return instances && !instances->alive.IsEmpty();
         });
}

void KIVFeatureStore::RedirectLinks(KIVPointedDocument* from, KIVPointedDocument* to) {
  kiv_feature::RedirectLinks(*m_state, from, to);
}

void KIVFeatureStore::SetRecording(bool isOn) {
  // Once Close has begun, recording can't be switched on again, even by code that is called on the
  // way.
  m_state->isRecording = isOn && !m_state->isEnding;
  if (isOn && !m_state->users.empty()) ReattachLostCopies();
}

void KIVFeatureStore::NoteLastingChange() { ++m_state->lastingCount; }

void KIVFeatureStore::JoinHistory(KIVFeatureStore& other) {
  // BeginClosing empties both lists once. A store joined after that would keep a pointer to one
  // that is gone.
  if (&other == this || m_state->isEnding || other.m_state->isEnding) return;
  // Returns when the two histories are joined already. Searches the shorter list: a part is used by
  // few documents, an assembly uses many.
  auto &joined = m_state->joined, &joinedTo = other.m_state->joinedTo;
  // Both lists are kept in step, so either gives the same answer: with 200 entries in `joined` and
  // 3 in `joinedTo`, the 3 are searched.
  if (joined.size() < joinedTo.size() ? std::ranges::count(joined, &other)
                                      : std::ranges::count(joinedTo, this)) {
    return;
  }
  joined.push_back(&other);
  joinedTo.push_back(this);
}

void KIVFeatureStore::PartHistory(KIVFeatureStore& other) {
  std::erase(m_state->joined, &other);
  std::erase(other.m_state->joinedTo, this);
}

const std::vector<KIVFeatureStore*>& KIVFeatureStore::GetJoinedHistories() const {
  return m_state->joined;
}

HRESULT KIVFeatureStore::Undo() { return kiv_feature::Undo(*m_state); }

HRESULT KIVFeatureStore::Redo() { return kiv_feature::Redo(*m_state); }

bool KIVFeatureStore::HasHistory() const { return HasSteps(*m_state); }

void KIVFeatureStore::EmptyUndo() { DropSteps(*m_state); }

void KIVFeatureStore::Close() {
  // Lets the first call through and turns back later ones, including those from objects that
  // TellOfClosing calls.
  if (std::exchange(m_state->isEnding, true)) return;
  BeginClosing(*m_state);
  TellOfClosing(*m_state);
  EndFeatures(*m_state);
  LeaveWorld(*m_state);
}
