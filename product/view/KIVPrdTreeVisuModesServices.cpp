/*
 * Decides which products the tree shows, from a criterion kept in the preferences and cached in
 * the session. The setter translates a name, compares it with the criterion in force, stores it
 * and drops the cached value, so that the next query reads it again. Visibility queries first
 * check that the filter is offered, then combine the criterion with the product's status. Apart
 * from this state, a separate walk through the references gathers broken components and those
 * without a reference.
 */
#include "product/view/KIVPrdTreeVisuModesServices.h"

#include <string_view>
#include <unordered_set>
#include <vector>

#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "product/interfaces/KIVIPrdTreeVisuModes.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

namespace {

constexpr char kCriterionKey[] = "TREE_FILTER_CRITERIA";

// One copy serves the session. The criterion is valid as a cache of the preferences only while
// isRead is set; before that it is the default, which shows everything.
struct TreeFilter {
  bool isOffered = false;
  int criterion = PrdTreeShowAll;
  bool isRead = false;
  bool isRepeating = false;
};

TreeFilter& Filter() { return KIVSessionState<TreeFilter>(); }

KIVSettingRepository* Preferences() {
  return KIVSettingRepository::GetPreferenceRepository("FilterProductNodes");
}

// The comparison is exact, including case.
PrdTreeFilter CriterionNamed(std::string_view name) {
  if (name == "Resolved_and_non_opened_nodes") return PrdTreeResolvedAndNonOpened;
  if (name == "Resolved_and_broken_nodes") return PrdTreeResolvedAndBroken;
  return name == "Resolved_nodes" ? PrdTreeResolved : PrdTreeShowAll;
}

}  // namespace

unsigned char KIVPrdTreeVisuModesServices::GetCommandHeaderVisibility() {
  return Filter().isOffered;
}

void KIVPrdTreeVisuModesServices::SetCommandHeaderVisibility(unsigned char on) {
  Filter().isOffered = on;
}

unsigned char EnableTreeVisuModesCommands_PS() { return Filter().isOffered; }

int KIVPrdTreeVisuModesServices::GetPrefSettingForTreeVisuModes() {
  TreeFilter& filter = Filter();
  // If the repository is not available, isRead stays false and the next call tries again.
  if (const KIVSettingRepository* preferences = filter.isRead ? nullptr : Preferences()) {
    preferences->ReadSetting(kCriterionKey, &filter.criterion);
    filter.isRead = true;
  }
  return filter.criterion;
}

void KIVPrdTreeVisuModesServices::SetPrefSettingForTreeVisuModes(const char* text) {
  const int criterion = CriterionNamed(text ? text : "");
  TreeFilter& filter = Filter();
  // Must come before the store below, since it compares with the criterion still in force.
  filter.isRepeating = criterion == GetPrefSettingForTreeVisuModes();
  if (!filter.isRepeating) filter.isRead = false;
  if (KIVSettingRepository* const preferences = Preferences()) {
    preferences->StoreSetting(kCriterionKey, &criterion);
    (void)preferences->SaveRepository();  // if this fails, the choice holds for this session
  }
}

unsigned char KIVPrdTreeVisuModesServices::IsRepeating() { return Filter().isRepeating; }

unsigned char KIVPrdTreeVisuModesServices::HideBrokenLinksPanel() {
  if (!Filter().isOffered) return 0;
  const int criterion = GetPrefSettingForTreeVisuModes();
  return criterion == PrdTreeResolvedAndNonOpened || criterion == PrdTreeResolved;
}

unsigned char KIVPrdTreeVisuModesServices::GetVisuStatus(KIVIProduct_var product) {
  if (!Filter().isOffered) return 1;
  const int criterion = GetPrefSettingForTreeVisuModes();
  // Relies on the order of PrdTreeFilter, in which the three hiding criteria lie between these two
  // bounds.
  if (criterion < PrdTreeResolvedAndNonOpened || criterion > PrdTreeResolved) return 1;
  const KIVIPrdTreeVisuModes_var modes(product);
  if (!modes) return 1;
  // A product outside the filter has no status to judge, so it is hidden only if broken, and not
  // even then when broken ones are wanted.
  if (!modes->IsInFilter()) return criterion == PrdTreeResolvedAndBroken || !IsBroken(product);

  unsigned char status = 0;
  // A known status of 1 passes all three criteria. A known 0 passes only
  // PrdTreeResolvedAndNonOpened, and an unknown status only PrdTreeResolvedAndBroken.
  const bool isKnown = modes->GetStatus(status) == S_OK;
  if (criterion == PrdTreeResolvedAndNonOpened) return isKnown;
  if (criterion == PrdTreeResolvedAndBroken) return !isKnown || status != 0;
  return isKnown && status == 1;
}

unsigned char KIVPrdTreeVisuModesServices::IsBroken(KIVIProduct_var product) {
  return KIVPrdIsABrokenProduct(product);
}

void PrdCollectBrokenChildren(KIVIProduct_var product, KIVListValKIVBaseUnknown_var& broken,
                              KIVListValKIVBaseUnknown_var& withoutReference,
                              KIVListValKIVBaseUnknown_var& referencesMet) {
  if (!product || product->GetReferenceProduct() != product) return;
  std::unordered_set<const KIVBaseUnknown*> met(referencesMet.begin(), referencesMet.end());
  // The start is walked even if an earlier call has met it; other references in the caller's list
  // are not entered again.
  met.erase(product.GetComponent());

  for (std::vector<KIVIProduct_var> waiting{product}; !waiting.empty();) {
    const KIVIProduct_var reference = std::move(waiting.back());
    waiting.pop_back();
    // Each reference is expanded once, however many instances it has, which also ends the walk if
    // references form a cycle.
    if (!met.insert(reference.GetComponent()).second) continue;
    referencesMet.Append(reference);

    const auto children = TakeList(reference->GetChildren("KIVISpecObject"));
    // Going backwards leaves the first child's reference on top of the stack. With children A, B,
    // C, the reference of A is expanded first.
    for (int position = children.Size(); position >= 1; --position) {
      const KIVBaseUnknown_var& child = children[position];
      if (child->IsAKindOf("KIVSpecObject_Broken")) {
        broken.Append(child);
      } else if (const KIVIProduct_var instance = child) {
        if (KIVIProduct_var below = instance->GetReferenceProduct()) {
          waiting.push_back(std::move(below));
        } else {
          withoutReference.Append(child);
        }
      }
    }
  }
}
