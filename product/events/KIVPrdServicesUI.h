#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;
class KIVSpecIterator;

/// Knows which products are roots of a view, and so which instances can be seen.
class KIVPrdServicesUI {
 public:
  /// Counted: each addition needs its removal.
  static HRESULT AddRootVisualizedProduct(KIVIProduct* product);
  static HRESULT RemoveRootVisualizedProduct(KIVIProduct* product);

  static HRESULT GetRootVisualizedProductRefCount(KIVIProduct* product, int& count);

  /// A new iterator over the instances of the feature that lie under such a root, or under that of
  /// a tree.
  static HRESULT GetAllVisualizableInstances(KIVISpecObject* feature, KIVSpecIterator*& instances);
};
