#pragma once

#include <unordered_map>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVThread.h"
#include "product/interfaces/KIVIProduct.h"

/// What a bill lists for a product: its frame, and the parts below it. Equal products share one
/// content. Two products of the same reference have different contents only when a component counts
/// in the bill of one of them alone.
struct PrdBillContent {
  struct Row {
    const PrdBillContent* what;
    KIVISpecObject_var first;  ///< The first component of this row.
    int count;
  };
  struct Part {
    KIVIProduct_var reference;
    KIVISpecObject_var first;  ///< Its first occurrence below the product.
    long long count;
  };

  /// The product that identifies this content. Products with the same one count as equal. It is
  /// their reference or, when its file is missing, the first component that needs this file.
  KIVIProduct_var reference;
  std::vector<Row> rows{};    ///< In the order of their first components.
  std::vector<Part> parts{};  ///< In the order of their first appearance.
  bool hasComponents = false;
};

/// Thrown when a product lies too deep for the stack.
struct PrdBillTooDeep {
  /// Call it before reading the next level.
  static void Check() {
    if (KIVIsStackShort()) throw PrdBillTooDeep();
  }
};

/// Reads the contents of products. An instance without own data below it has the same content as
/// its reference. So the reference is read once, and its parts are multiplied.
class PrdBillContents {
 public:
  /// The content of the product. Loads parts that are only drawn from the cache.
  const PrdBillContent& Of(const KIVIProduct_var& product);

  /// All parts below these products. A product without components counts as a part.
  std::vector<PrdBillContent::Part> PartsOf(const KIVListValKIVBaseUnknown_var& products);

  /// The component as it appears below this occurrence. `component` was read below another
  /// occurrence of the same product.
  static KIVISpecObject_var Shown(const KIVISpecObject_var& occurrence,
                                  const KIVISpecObject_var& component);

 private:
  KIVIProduct_var ReferenceOf(const KIVIProduct_var& component);
  const PrdBillContent& Shared(PrdBillContent content);

  std::unordered_map<KIVISpecObject_var, const PrdBillContent*> m_ofModel;
  std::unordered_multimap<KIVIProduct_var, PrdBillContent> m_ofReference;
  /// For each missing file, the first component that needs it.
  std::unordered_map<KIVUnicodeString, KIVIProduct_var> m_firstWithout;
};
