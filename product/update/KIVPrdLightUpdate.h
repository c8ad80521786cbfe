#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// One check of a structure. A product that is out of date although its components, shapes and
/// constraints are not has nothing to compute: it gets a *light update*, which only renews its
/// stamp. Each reference is checked once, and no copy is made.
class KIVPrdLightUpdate {
 public:
  using References = std::unordered_set<KIVIProduct_var>;

  /// References in `locked` get no light update. With `isForced`, an instance that is drawn from
  /// the cache counts as up to date.
  KIVPrdLightUpdate(References& locked, bool isForced) : m_locked(locked), m_isForced(isForced) {}

  /// Renews the stamps of the feature and of what lies below it, where nothing has to be computed
  /// (a light update). Answers whether the feature is up to date afterwards.
  bool CheckUpdate(const KIVISpecObject_var& feature);

  /// The references that are out of date, or have a component that is, and for which a light update
  /// may be enough. When there are none, CheckUpdate would change nothing. The time depends on the
  /// number of features that are out of date, and not on the size of the structure.
  std::vector<KIVIProduct_var> ListPlacesWithWork() const;

  /// Whether the feature itself is up to date by its mark and stamps. Tests that its class adds are
  /// left out.
  static bool IsItselfUpToDate(const KIVISpecObject_var& feature);

 private:
  bool IsLocked(const KIVIProduct_var& reference) const;
  bool CheckReference(const KIVIProduct_var& reference);
  bool CheckChildrenUpdate(const KIVIProduct_var& reference);
  bool CheckRefUpdate(const KIVISpecObject_var& instance);
  bool CheckItself(const KIVISpecObject_var& feature, const KIVIProduct_var& product);
  void UpdateConnectors(const KIVIProduct_var& product);

  References& m_locked;
  const bool m_isForced;
  std::unordered_map<KIVIProduct_var, bool> m_answers;
};
