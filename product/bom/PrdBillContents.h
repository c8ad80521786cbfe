#pragma once

#include <unordered_map>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVThread.h"
#include "product/interfaces/KIVIProduct.h"

/// What a bill says of a product: its frame, and the parts below it. Equal products share one, so
/// two of the same reference have different ones only when a component counts in one of them alone.
struct PrdBillContent {
  struct Row {
    const PrdBillContent* what;
    KIVISpecObject_var first;  ///< Of these components.
    int count;
  };
  struct Part {
    KIVIProduct_var reference;
    KIVISpecObject_var first;  ///< Its first occurrence below the product.
    long long count;
  };

  /// Equal for products that an order cannot tell apart: the reference, or for a component whose
  /// file is missing, the first one that lacks this file.
  KIVIProduct_var reference;
  std::vector<Row> rows{};    ///< In the order of the components that open them.
  std::vector<Part> parts{};  ///< In the order of their first appearance.
  bool hasComponents = false;
};

/// Thrown where a product lies so deep that the stack would not last.
struct PrdBillTooDeep {
  /// Before each level.
  static void Check() {
    if (KIVIsStackShort()) throw PrdBillTooDeep();
  }
};

/// Reads the contents of products. It does not visit every occurrence: an instance with nothing of
/// its own below it holds what its reference holds, so that is read once and multiplied.
class PrdBillContents {
 public:
  /// Loads what is only drawn from the cache.
  const PrdBillContent& Of(const KIVIProduct_var& product);

  /// The parts below all these products; a product without components is itself one.
  std::vector<PrdBillContent::Part> PartsOf(const KIVListValKIVBaseUnknown_var& products);

  /// What shows below the occurrence for a component that was read elsewhere.
  static KIVISpecObject_var Shown(const KIVISpecObject_var& occurrence,
                                  const KIVISpecObject_var& component);

 private:
  KIVIProduct_var ReferenceOf(const KIVIProduct_var& component);
  const PrdBillContent& Shared(PrdBillContent content);

  std::unordered_map<KIVISpecObject_var, const PrdBillContent*> m_ofModel;
  std::unordered_multimap<KIVIProduct_var, PrdBillContent> m_ofReference;
  std::unordered_map<KIVUnicodeString, KIVIProduct_var> m_firstWithout;  ///< By missing file.
};
