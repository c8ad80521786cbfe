#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;
class KIVSpecIterator;

/// Knows which products are roots of a view, and so which instances can be seen.
class KIVPrdServicesUI {
 public:
  /// Registers a root product that a window shows. Calls are counted: each needs a call that
  /// removes the product.
  static HRESULT AddRootVisualizedProduct(KIVIProduct* product);
  static HRESULT RemoveRootVisualizedProduct(KIVIProduct* product);

  static HRESULT GetRootVisualizedProductRefCount(KIVIProduct* product, int& count);

  /// A new iterator over the instances of the feature whose root is shown in a view or in a tree.
  static HRESULT GetAllVisualizableInstances(KIVISpecObject* feature, KIVSpecIterator*& instances);
};
