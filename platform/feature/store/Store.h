#pragma once

// What a document holds, and the bookkeeping of what is stored in it.

#include <deque>
#include <set>
#include <unordered_map>

#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/store/Feature.h"

namespace kiv_feature {

struct Container {
  /// The features of one late type that have a number.
  struct Kind {
    const KIVMetaClass* lateType;
    MemberList members;
  };

  MemberList& MembersLike(const Feature& feature);

  Store& store;
  KIVIContainer* component;
  const KIVBaseUnknown* identity;  ///< Its GetImpl(0), for when it cannot be asked any more.
  std::deque<Kind> kinds;
};

/// The stand-ins for the objects of one document, by a text made from their link.
using StandIns = std::unordered_map<std::string, Held>;

struct Store {
  Store(KIVFeatureStore& owner, KIVFeatureHost& host) : owner(owner), host(&host) {}

  KIVFeatureStore& owner;
  KIVFeatureHost* host;  ///< Null once it must not be called any more.
  KIVDocument* document = nullptr;
  bool isEnding = false;   ///< Close has begun.
  bool isClosing = false;  ///< Its features are going: none may be made or bound any more.

  std::deque<Container> containers;
  MemberList members;  ///< Every feature that has a number, whether it is stored just now or not.
  std::uint32_t nextNumber = 1;

  bool keepsChanges = false;
  std::vector<std::uint32_t> changed;
  int lastingCount = 0;  ///< Its saves, and the changes that a failed command does not take back.

  std::unordered_map<KIVPointedDocument*, StandIns> standIns;
  /// The entries under which its bound links are counted, and the stores that have one for it.
  std::unordered_map<Store*, KIVPointedDocument*> entries;
  std::vector<Store*> users;

  bool isRecording = false;
  std::vector<KIVFeatureStore*> joined;    ///< Those that it uses: see JoinHistory.
  std::vector<KIVFeatureStore*> joinedTo;  ///< Those that use it.
  int stepCount = 0;         ///< The steps of the history with a share here, the open one included.
  int stakesInOpenStep = 0;  ///< Of KIVSpecStake.
  std::uint64_t visit = 0;   ///< Marks it in the latest walk over stores.
};

/// What concerns all documents. It empties itself as they close, in whatever order a session ends,
/// so it is no session state.
struct World {
  static World& Get();

  std::unordered_map<const KIVBaseUnknown*, Container*> containers;  ///< By component.
  std::unordered_map<const KIVDocument*, Store*> stores;
  std::vector<Store*> newStores;  ///< Their documents were still being made when we last looked.
  /// By serial: the features that may have a frozen attribute or a removed copy.
  std::map<std::uint64_t, Feature*> unsettled;
  /// The copies that search for their element after the next undo or redo, by serial. See
  /// Reattaching.h.
  std::map<std::uint64_t, Feature*> lostCopies;
  /// By serial: stand-ins, with their holders, for features that were deleted or gave up their
  /// identity. Another feature may have got it, or an undo brings the former one back.
  std::map<std::uint64_t, std::pair<Store*, Held>> looseLinks;
  /// The identities of features that the user has cut: a paste may bring them back.
  std::multiset<KIVFeatureId> idsInClipboard;
  InstanceList flavored;  ///< The features whose flavor is not the default one.
  /// Every feature that is out of date by itself is here, among some that were. By late type, so
  /// that a question about products does not meet a hundred thousand links, and serial.
  std::unordered_map<const KIVMetaClass*, std::map<std::uint64_t, Feature*>> suspects;
  int featureInputCount = 0;
  std::int32_t latestStampTakenBack = 0;  ///< By an undo or by a program, while documents are open.
};

/// Null for a start-up, a stand-in and a feature that is Gone.
inline Store* StoreOf(const Feature& feature) {
  return feature.container ? &feature.container->store : nullptr;
}
Store* StoreOf(const KIVDocument* document);
Container* AsContainer(const KIVBaseUnknown* object);

/// Every feature in memory, fathers before their copies.
HeldList AllFeaturesOf(const Store& store);

/// Gives it a number, unless it has one; its fathers first.
void Number(Feature& feature);
/// Gives the feature that identity. The feature of its document that has had this number so far
/// gets the former number of `feature`, with that birth.
void ExchangeIds(Feature& feature, KIVFeatureId id, std::uint32_t birthOfOther);
/// Enters a feature that has got its number into the lists of members, or takes it out.
void Enlist(Feature& feature);
void Unlist(Feature& feature);

/// Gives it another start-up. Its values go to the attributes of the same name and kind.
void Retype(Feature& feature, const StartUp& type);

/// Its record must be written by the next save.
void NoteChanged(Feature& feature);
/// Decides anew whether it is stored, and counts what it points at accordingly.
void Restate(Feature& feature);
/// A stored holder has got (1) or lost (-1) a father, reference or pointer that leads to the
/// target. This keeps copies of its own document stored, and tells the host of links to others.
void CountUse(const Feature& holder, Feature* target, int change);
/// Puts a pointer into use or out of it.
void SetInUse(Pointer& pointer, bool isInUse);
void Retarget(Pointer& pointer, Feature* target);
/// Changes the reference and keeps the lists of instances; what is below it is left to the caller.
void SetReference(Feature& feature, Feature* reference);
/// The list of its reference that the feature stands in.
InstanceList& ListAmongInstances(const Feature& feature);

/// The host's entry for another open document.
KIVPointedDocument* EntryFor(Store& holder, Store& target);

}  // namespace kiv_feature
