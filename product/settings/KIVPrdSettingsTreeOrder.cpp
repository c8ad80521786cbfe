// The order in which the providers of the tree show their nodes below a product.

#include <algorithm>
#include <vector>

#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"

namespace {

constexpr char kRepository[] = "TreeCustomize";
constexpr char kCountKey[] = "sizeeditorMultiList";
constexpr char kNamesKey[] = "editorMultiList";
constexpr char kStatesKey[] = "editorMultiListActivation";

/// The number of providers in the default order. With fewer providers, nothing is sorted.
constexpr int kDefaultProviderCount = 7;

// These numbers are written to the repository with the order, so changing one would give a new
// meaning to orders already stored.
enum State { kHidden = 0, kShown = 1, kAlwaysShown = 2, kWithoutPlace = 3 };

// Positions count from 1 in both lists. `changed` starts at 1 so that the first question builds
// the order, and that build raises `stamp` from 0 to 1.
struct TreeOrder {
  KIVListValKIVString names;
  KIVRawCollint states;  // One for each name.
  unsigned char changed = 1;
  int stamp = 0;

  void Insert(int position, const KIVString& name, int state) {
    names.Insert(position, name);
    states.Insert(position, state);
  }
  void Append(const KIVString& name, int state) { Insert(names.Size() + 1, name, state); }

  /// Moves a provider to a position. Does nothing for a provider that is not registered.
  void Place(const KIVString& name, int position, State state) {
    const int from = names.Locate(name);
    if (!from) return;
    // Both lists must move alike, or the states would belong to other names.
    names.Move(from, position);
    states.Move(from, position);
    states[position] = state;
  }

  /// The position for providers that are not in the stored order: behind the last provider without
  /// a place or, when each has one, at the end.
  int PositionForNewcomers() const {
    // Searching from the end finds the last such provider: the states 1, 3, 0 give position 3, the
    // states 1, 0 also give 3, and an empty list gives 1.
    for (int position = states.Size(); position >= 1; --position) {
      if (states[position] == kWithoutPlace) return position + 1;
    }
    return states.Size() + 1;
  }
};

TreeOrder& Order() { return KIVSessionState<TreeOrder>(); }

State ShownIf(bool option) { return option ? kShown : kHidden; }

bool HasDisplayName(const KIVString& provider) {
  return !KIVMsgCatalog::BuildMessage("KIVTreeCustomizeSettings", provider.c_str()).IsEmpty();
}

}  // namespace

// Only sets the flag. The work waits for the next question, so several changes in a row cost one
// build.
void KIVPrdSettings::ChangeOrder(unsigned char changed) { Order().changed = changed; }

unsigned char KIVPrdSettings::OrderHasChanged() { return Order().changed; }

void KIVPrdSettings::GetActivationState(const KIVString& provider, int& state) {
  if (OrderHasChanged()) SetCustomizedOrder();
  // Locate gives 0 for an unknown name; `state` is then left alone, which lets IsProviderShown
  // pass in a preset.
  if (const int position = Order().names.Locate(provider)) state = Order().states[position];
}

void KIVPrdSettings::GetCustomizedOrder(KIVListValKIVString& names, KIVRawCollint& states) {
  if (OrderHasChanged()) SetCustomizedOrder();
  names = Order().names;
  states = Order().states;
}

int KIVPrdSettings::GetPlaceInOrder(const KIVString& provider) {
  if (OrderHasChanged()) SetCustomizedOrder();
  return Order().names.Locate(provider);
}

int KIVPrdSettings::GetOrderStamp() {
  // A pending change must be built first, or the caller would get the old stamp and miss it.
  if (OrderHasChanged()) SetCustomizedOrder();
  return Order().stamp;
}

void KIVPrdSettings::SetCustomizedOrder() {
  TreeOrder& order = Order();
  // Clears `changed` before anything else, so that the build counts as done even when it returns
  // early below. The stamp grows with each build, even if the same order comes out.
  order = {.names = {}, .states = {}, .changed = 0, .stamp = order.stamp + 1};
  const KIVListValKIVString providers = KIVMetaClass::ListOfSupportedClass("KIVINavigateProvider");
  // The order stays empty and nothing is stored, which leaves the user's stored choice untouched.
  if (providers.Size() < kDefaultProviderCount) return;

  KIVListValKIVString chosen;
  KIVRawCollint chosenStates;
  int count = 0;
  // On failure both lists are still empty, so the loop below adds nothing.
  const bool hasChoice = SUCCEEDED(GetListsOfTreeCustomizedSetting(chosen, chosenStates, count));
  for (int i = 1; i <= chosen.Size(); ++i) {
    // Drops providers that are no longer registered, and repeated names, of which the first entry
    // counts.
    if (providers.Locate(chosen[i]) && !order.names.Locate(chosen[i])) {
      order.Append(chosen[i], chosenStates[i]);
    }
  }
  int position = order.PositionForNewcomers();
  for (const KIVString& provider : providers) {
    // Counting up the position keeps newcomers in the sequence in which they are registered. Their
    // state 3 is stored too, so later newcomers join them.
    if (!order.names.Locate(provider)) order.Insert(position++, provider, kWithoutPlace);
  }
  // Must follow the loops above, because Place only moves names that are already in the list.
  if (!hasChoice) SetDefaultOrder();
  // Storing turns a default order into a choice for the next build, after which the older options
  // no longer affect it.
  SetListsInTreeCustomizedSetting();
}

void KIVPrdSettings::SetDefaultOrder() {
  TreeOrder& order = Order();
  // At least seven here, as SetCustomizedOrder returns earlier with fewer, so the fixed positions
  // below exist.
  const int last = order.names.Size();
  order.Place("KIVProductsNodeProvider", 1, kAlwaysShown);
  order.Place("KIVPrdRepsNavigProvider", 2, kAlwaysShown);
  order.Place("KIVPrdMaterialProvider", 3, kShown);
  // Asks the option and not ParametersNode, which would come back to the very order being built.
  order.Place("KIVPrdParametersProvider", 4, ShownIf(ParametersOption()));
  order.Place("KIVPrdRelationsProvider", 5, ShownIf(RelationsOption()));
  order.Place("KIVAsmCstsProvider", 6, ShownIf(ConstraintsOption()));
  order.Place("KIVGOWNavigateProvider", last, kShown);

  // Of the providers between KIVAsmCstsProvider and KIVGOWNavigateProvider, the ones with a name
  // that the user can see come first.
  for (int position = kDefaultProviderCount, free = position; position < last; ++position) {
    // A copy, because Place moves the entry while it still uses the name.
    const KIVString provider = order.names[position];
    if (!HasDisplayName(provider)) continue;
    order.Place(provider, free++, provider == "KIVPrdPublicProvider" ? kAlwaysShown : kShown);
  }
}

HRESULT KIVPrdSettings::GetListsOfTreeCustomizedSetting(KIVListValKIVString& names,
                                                        KIVRawCollint& states, int& count) {
  count = 0;
  const KIVSettingRepository* const settings = KIVSettingRepository::GetRepository(kRepository);
  KIVString type;
  if (!settings || !settings->HasSetting(kNamesKey, type) || type != "KIVString**") return E_FAIL;

  // The count is a setting of its own and may promise more than the two arrays hold.
  constexpr int kMostEntries = 10'000;
  // The clamp limits the memory for the buffers: a stored 2,000,000,000 becomes 10,000, a negative
  // number 0.
  const int promised = std::clamp(PrdReadSetting(kRepository, kCountKey, 0), 0, kMostEntries);
  std::vector<KIVUnicodeString> storedNames(promised);
  std::vector<int> storedStates(promised);
  // The smaller number counts, so that each name taken over has a state: nine names and eight
  // states give eight entries.
  count =
      static_cast<int>(std::min(settings->ReadSetting(kNamesKey, storedNames.data(), promised),
                                settings->ReadSetting(kStatesKey, storedStates.data(), promised)));
  // Comes before the first Append, so a failure leaves the caller's lists as they were, though
  // `count` is already set.
  if (count < kDefaultProviderCount) return E_FAIL;
  for (int i = 0; i < count; ++i) {
    names.Append(storedNames[i].ConvertToChar());
    states.Append(storedStates[i]);
  }
  return S_OK;
}

void KIVPrdSettings::SetListsInTreeCustomizedSetting() {
  const TreeOrder& order = Order();
  KIVSettingRepository* const settings = KIVSettingRepository::GetRepository(kRepository);
  // An empty order must not overwrite what the user has stored.
  if (!settings || order.names.IsEmpty()) return;
  const int count = order.names.Size();
  // GetListsOfTreeCustomizedSetting reads the names back as KIVUnicodeString, so they are
  // converted to an array of that type first.
  const std::vector<KIVUnicodeString> names(order.names.begin(), order.names.end());
  settings->StoreSetting(kCountKey, &count);
  settings->StoreSetting(kNamesKey, names.data(), count);
  settings->StoreSetting(kStatesKey, order.states.begin(), count);
}
