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
  /// The product's main bag and the key of its "_Position": twelve numbers, the three column
  /// vectors and then the translation, against the father. Always S_OK: test `access`. Both stay as
  /// they were for a product of version 1 or 2.
  static HRESULT GetPositionAccess(const KIVIProduct_var& product, KIVISpecAttrAccess_var& access,
                                   KIVISpecAttrKey_var& key);

  /// The same as an attribute. E_FAIL unless the product is of version 3 and has a main bag.
  static HRESULT GetPositionAttr(KIVIProduct* product, KIVISpecAttribute*& attribute);

  /// The attribute to depend on in order to follow the product's moves: its own when its position
  /// is local, else that of its movable product.
  static HRESULT GetObservablePositionAttr(KIVIProduct* product, KIVISpecAttribute*& attribute);

  /// Ends the observer's dependency on the position of the product and of its feature reference.
  static HRESULT RemoveOldObservablePositionAttr(KIVIProduct* product, KIVISpecObject* observer);

  /// The instance from which the product inherits its position. E_FAIL without a father.
  static HRESULT GetMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// The product that a move of this one really changes: itself below a flexible father, else its
  /// counterpart in the father's reference. On E_FAIL, move the product itself.
  static HRESULT GetRightMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// The product itself when it is a reference or flexible, else the first such product along its
  /// feature references.
  static HRESULT GetOverloadedMovableProduct(KIVIProduct* product, KIVIProduct*& movable);

  /// Gives the feature bags of its own, so that it can hold a local position.
  static HRESULT ForceInstanciateBagRep(const KIVISpecObject_var& feature);
};
