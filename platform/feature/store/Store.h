#pragma once

// What a document holds, and the bookkeeping of what is stored in it.

#include <deque>
#include <functional>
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
  const KIVBaseUnknown* identity;  ///< The component's GetImpl(0), for when the component is gone.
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
  bool isClosing = false;  ///< Its features are being purged: none may be made or bound any more.

  std::deque<Container> containers;
  MemberList members;  ///< Every feature that has a number, whether it is stored just now or not.
  std::uint32_t nextNumber = 1;

  bool keepsChanges = false;
  std::vector<std::uint32_t> changed;
  /// Counts its saves, and the changes that a failed command does not take back.
  int lastingCount = 0;

  std::unordered_map<KIVPointedDocument*, StandIns> standIns;
  /// For each open document that this one links to: the object that stands for it in links, made by
  /// the host (KIVFeatureHost::GetEntry). `users` are the stores whose `entries` contain this one.
  std::unordered_map<Store*, KIVPointedDocument*> entries;
  std::vector<Store*> users;

  bool isRecording = false;
  std::vector<KIVFeatureStore*> joined;    ///< The documents that it uses: see JoinHistory.
  std::vector<KIVFeatureStore*> joinedTo;  ///< The documents that use it.
  int stepCount = 0;         ///< How many steps of the history concern it, the open one included.
  int stakesInOpenStep = 0;  ///< The KIVSpecStake bits that it has in the open step.
  std::uint64_t visit = 0;   ///< Set by StoreSet in History.cpp.
};

/// What the store knows across all documents. It is not kept in KIVSessionState: its entries go as
/// documents close, in whatever order a session ends.
struct World {
  static World& Get();

  std::unordered_map<const KIVBaseUnknown*, Container*> containers;  ///< By component.
  std::unordered_map<const KIVDocument*, Store*> stores;
  /// Stores that are not yet in `stores`, for their documents were still being made.
  std::vector<Store*> newStores;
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
  /// All features that are themselves marked as out of date or have a newer input, and some that no
  /// longer do: KIVSpecListOutOfDate looks only at these. By late type, so that a question about
  /// products does not visit a hundred thousand links; then by serial.
  std::unordered_map<const KIVMetaClass*, std::map<std::uint64_t, Feature*>> suspects;
  int featureInputCount = 0;
  /// The latest stamp that an undo or a program has replaced by an earlier one. NextStamp gives
  /// only later ones.
  std::int32_t latestStampTakenBack = 0;
};

/// The store that the feature lies in. Null for a start-up, a stand-in and a feature that is Gone.
inline Store* StoreOf(const Feature& feature) {
  return feature.container ? &feature.container->store : nullptr;
}
Store* StoreOf(const KIVDocument* document);
Container* AsContainer(const KIVBaseUnknown* object);

/// Every feature of the store in memory, fathers before their copies.
HeldList AllFeaturesOf(const Store& store);

/// Gives the feature a number, unless it has one; first its fathers get theirs.
void Number(Feature& feature);
/// Gives the feature that identity. If another feature of its document has that number, the other
/// one gets the former number of `feature`, with `birthOfOther` as its KIVFeatureId::birth.
void ExchangeIds(Feature& feature, KIVFeatureId id, std::uint32_t birthOfOther);
/// Enters a feature that has got its number into the lists of members, or takes it out.
void Enlist(Feature& feature);
void Unlist(Feature& feature);

/// Gives the feature another start-up. Its values go to the attributes of the same name and kind.
void Retype(Feature& feature, const StartUp& type);

/// The next save must write the record of the feature anew.
void NoteChanged(Feature& feature);
/// Decides anew whether the feature is stored, and counts its father, reference and pointers as
/// used or not (CountUse).
void Restate(Feature& feature);
/// Call this when a stored holder has got (1) or lost (-1) a father, reference or pointer that
/// leads to the target. A copy in the holder's document is stored as long as something stored leads
/// to it. Links to another document are counted by KIVFeatureHost::CountLinks.
void CountUse(const Feature& holder, Feature* target, int change);
/// Sets `isInUse` of a pointer, and counts its target as used or not.
void SetInUse(Pointer& pointer, bool isInUse);
void Retarget(Pointer& pointer, Feature* target);
/// Changes the reference of the feature, and the lists of instances of both references. The caller
/// sees to the copies below the feature.
void SetReference(Feature& feature, Feature* reference);
/// Sets `isNoted` on the feature, on those above it, and on what these are made from, as far as
/// they are copies: KIVSpecCopies::ListTelling then lists them. When one of them gets another
/// element later, SetReference calls this for that element.
void NoteTelling(Feature& feature);
/// Sets `isSingledOut` on the feature when it is a copy, and on all that it is made from. So a walk
/// over instances finds the few copies that matter to it, and need not look at a million others.
/// Also done for each copy that is numbered or noted. SetReference sees to later elements.
void SingleOut(Feature& feature);
/// Takes `isSingledOut` from those copies made from the feature that are neither numbered nor noted
/// and for which `isNeeded` is false, and from all that is then marked for no other copy. Answers
/// whether the feature itself still has it.
bool KeepSingledOut(Feature& feature, const std::function<bool(Feature&)>& isNeeded);
/// The list of instances in which its reference keeps the feature: `alive` or `others`.
InstanceList& ListAmongInstances(const Feature& feature);

/// The object that stands for the open document of `target` in the links of `holder`, made when
/// missing.
KIVPointedDocument* EntryFor(Store& holder, Store& target);

}  // namespace kiv_feature
