#pragma once

#include <unordered_map>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIProduct.h"

/// Counts the parts below products, by reference and in the order of their first appearance.
///
/// It does not visit every occurrence. An instance with nothing of its own below it holds what its
/// reference holds, so that is counted once and multiplied.
class PrdPartCounter {
 public:
  struct Part {
    KIVIProduct_var reference;  ///< Empty when it is out of reach; such parts are never grouped.
    KIVISpecObject_var first;   ///< Its first occurrence below the product that was counted.
    long long count;
  };

  /// Adds the parts below the product; the product itself when it has no components.
  void Add(const KIVIProduct_var& product);
  const std::vector<Part>& Parts() const { return m_total.parts; }

 private:
  struct Tally {
    /// `occurrence` shows what was counted in `other`, and stands for `times` like it.
    void Add(const Tally& other, const KIVISpecObject_var& occurrence, long long times);
    void Add(const KIVISpecObject_var& part, long long times);

    std::vector<Part> parts;
    std::unordered_map<KIVIProduct_var, std::size_t> placeOf;
    bool hasComponents = false;
    bool isRetrievable = true;
  };

  /// Of a reference, or of an instance that differs from what it was made from.
  const Tally& Below(const KIVISpecObject_var& model);

  std::unordered_map<KIVISpecObject_var, Tally> m_below;
  Tally m_total;
};
