#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)
KIV_DECLARE(KIVISpecAttribute)
KIV_DECLARE(KIVISpecObject)

/// Where the position of a product is stored, and whose position counts inside rigid and flexible
/// assemblies. Pointers written through an argument carry a reference.
class KIVPrdModelServices {
 public:
  /// The product's main bag, and the key of its "_Position": twelve numbers, which are the three
  /// column vectors and the translation, relative to the father. Always S_OK: test `access`. Both
  /// arguments stay as they were for a product of version 1 or 2.
  static HRESULT GetPositionAccess(const KIVIProduct_var& product, KIVISpecAttrAccess_var& access,
                                   KIVISpecAttrKey_var& key);
  /// The same for reading the position: `access` is that of PrdMainBagToRead.
  static HRESULT GetPositionToRead(const KIVIProduct_var& product, KIVISpecAttrAccess_var& access,
                                   KIVISpecAttrKey_var& key);

  /// The position as an attribute. E_FAIL unless the product is of version 3 and has a main bag.
  static HRESULT GetPositionAttr(KIVIProduct* product, KIVISpecAttribute*& attribute);

  /// The attribute that changes when the product moves: its own when the product has a position of
  /// its own, otherwise that of its movable product.
  static HRESULT GetObservablePositionAttr(KIVIProduct* product, KIVISpecAttribute*& attribute);

  /// Ends the observer's dependency on the position of the product and of its feature reference.
  static HRESULT RemoveOldObservablePositionAttr(KIVIProduct* product, KIVISpecObject* observer);

  /// The instance from which the product inherits its position. E_FAIL without a father.
  static HRESULT GetMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// The product whose position a move of this one has to change: the product itself below a
  /// flexible father, otherwise the same component in the father's reference. On E_FAIL, move the
  /// product itself.
  static HRESULT GetRightMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// The product itself when it is a reference or flexible. Otherwise the first of its references
  /// for which this is so.
  static HRESULT GetOverloadedMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// Gives the feature bags of its own, so that it can hold a local position.
  static HRESULT ForceInstanciateBagRep(const KIVISpecObject_var& feature);
};
