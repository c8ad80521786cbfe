#pragma once

// Cloning features with all that they have of their own, in two rounds: a Cloner makes the clones,
// whose pointers keep their targets, and ReaimOwnPointers then aims these pointers at the clones.
//
// The copies below a feature are not cloned. The clone shows copies itself, and each gets what the
// corresponding one has stored. That is found by the identity of the element's clone, else by the
// origin, else by the name.

#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// Makes the feature own all that it showed, elements cloned, and takes its reference away.
void BecomeStartUp(Feature& feature);

/// Whether the feature is neither removed in its own document nor Gone. A copy counts even while
/// nobody sees it, because its element is not loaded, or was removed in another document.
bool IsPresent(const Feature& feature);
/// Whether the feature is present, but not shown: Dormant or Absent.
bool IsUnseen(const Feature& feature);

using Replace = std::function<Feature*(Feature&)>;
/// As KIVSpecReaim, but not for the extensions of the feature.
void ReaimOwnPointers(Feature& feature, const Replace& replace);

/// A feature and its references, up to a given one.
using Levels = std::vector<Feature*>;

/// Makes clones, and finds in them what corresponds to a feature of the original.
class Cloner {
 public:
  Cloner() = default;
  /// Clones get no value in the attributes `left`.
  explicit Cloner(const KIVListValKIVISpecAttrKey_var& left);

  /// A feature made from `reference`, with all that the source and its references up to `base`,
  /// which is left out, have of their own.
  Feature& Clone(Feature& source, const Feature* base, Feature* reference, Container& container);
  /// Copies to `to` what `from` and its references up to `base` have of their own. When `to` is
  /// `from` itself, the feature gets what it inherits as its own.
  void CopyData(Feature& from, const Feature* base, Feature& to);

  /// From now on, Clone takes along all that copies in documents other than `changed` have stored,
  /// even for elements that the successor lacks. Nobody sees such data for now. But when the user
  /// closes `changed` without a save, the former elements are back at the next open, and need what
  /// was stored for them
  /// (Links.AClosedExchangeThatWasNotSavedLeavesWhatWasSaidOfTheFormerElementAlone).
  void KeepAllOutside(const Store& changed) { m_changed = &changed; }

  const std::vector<std::pair<Held, Held>>& Pairs() const { return m_pairs; }

  /// Call this when `to` is made from a clone of the reference of `from`. For a copy of an element
  /// below `from`, the function `Same` then finds the copy of that element's clone below `to`.
  void MatchReferences(const Feature& from, const Feature& to);
  /// The same for a reference and its clone. In nested assemblies each reference is matched for
  /// itself, so this leaves out what lies in the references below until somebody asks for it.
  void MatchOwnElements(Feature& original, Feature& clone);
  /// For a reference whose clone was cloned again: pairs of the identity of an element and that of
  /// its clone's clone. This cloner knows the first clone, and `next` the second.
  std::vector<std::pair<KIVFeatureId, KIVFeatureId>> MatchesWith(const Cloner& next) const;

  /// The feature below `father` that corresponds to `shown`, a feature below another father.
  Feature* Same(Feature& father, const Feature& shown) const;
  /// The feature in `clone`, a clone of `source`, that corresponds to `below`, which is `source` or
  /// lies below it.
  Feature* SameInClone(Feature& clone, const Feature& source, const Feature& below) const;

  /// Whether clones get no value of the holder in this attribute.
  bool StaysBehind(const Key& key, const Feature& holder) const;
  /// Whether the element is not cloned, since its attribute is in `left`. One that is unseen is
  /// always cloned: the caller cannot see it, and so cannot replace it.
  bool StaysBehind(const Feature& element) const;

 private:
  using Heirs = std::unordered_map<std::uint64_t, KIVFeatureId>;
  struct Matches;
  struct LatestMatches;

  bool KeepsAllOf(const Feature& feature) const;
  Feature* SameByOrigin(Feature& father, const Feature& shown) const;
  /// The attributes that have a value in one of `levels`, a feature and its references. Properties
  /// and the store's own attributes are not inherited: they come from the feature alone or, if that
  /// is a copy, also from the elements that it is a copy of.
  std::vector<const Key*> KeysToCopy(const Levels& levels) const;
  void CopyValues(const Levels& levels, Feature& to) const;
  void CloneOwnElements(Feature& from, Feature& level, Feature& to,
                        std::unordered_map<const Key*, int>& counts);
  void CopyDataOfCopies(const Levels& levels, Feature& to);
  void CopyDataOfCopy(Feature& shown, const Feature* element, Feature& to);
  /// Fills `heirs` with the identity of each element below `from`, and of its clone below `to`:
  /// both lists have the same order. Features without father that were cloned too are found through
  /// pointers: where the original points at such a feature, the clone points at its clone.
  static void Match(const Feature& from, const Feature& to, Heirs& heirs,
                    bool entersReferences = true);
  /// The identity of the element's clone; its number is 0 when there is none.
  KIVFeatureId HeirOf(KIVFeatureId element) const;

  std::unordered_set<const Key*> m_left;
  const Store* m_changed = nullptr;  ///< See KeepAllOutside.
  std::vector<std::pair<Held, Held>> m_pairs;
  /// Elements that were cloned because of KeepAllOutside, with the identities of their clones.
  Heirs m_heirs;
  std::shared_ptr<const Matches> m_matches;
};

}  // namespace kiv_feature
