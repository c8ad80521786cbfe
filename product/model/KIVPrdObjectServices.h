#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIProduct)
KIV_DECLARE(KIVISpecObject)

/// KIVPrdObjectServices::GetProductOfObject as a handle.
KIVIProduct_var PrdProductAbove(KIVBaseUnknown* object);

/// Finds the reference of a feature, its instances, and the product that holds it.
class KIVPrdObjectServices {
 public:
  /// The nearest product above the object, never the object itself; null when there is none. The
  /// caller has to release it.
  static KIVISpecObject* GetProductOfObject(KIVBaseUnknown* object);

  /// The last feature on the chain of references that is no start-up.
  static void GetReferenceObject(KIVBaseUnknown* object, KIVISpecObject_var& reference);

  /// Does what GetReferenceObject does, but only follows references that are stored features.
  static void GetConcreteReferenceObject(KIVISpecObject_var feature, KIVISpecObject_var& reference);

  static unsigned char IAmTheReference(KIVISpecObject* feature);

  /// Whether `him` is a father of `me`, at any level.
  static unsigned char HeIsMyAncestor(KIVISpecObject* me, KIVISpecObject* him);

  /// The feature itself or its first instance below `ancestor`. E_FAIL when neither lies there.
  static HRESULT RecursiveSearchInstance(KIVISpecObject* feature, KIVISpecObject* ancestor,
                                         KIVISpecObject*& instance);

  /// Finds `object` below `context`: the object itself, or an instance of it or of one of its
  /// references. Empty when there is none.
  static KIVISpecObject_var FindInstanceObject(KIVISpecObject_var object,
                                               KIVISpecObject_var context);

  static HRESULT ListPrdConnections(KIVBaseUnknown_var object,
                                    KIVListValKIVBaseUnknown_var*& connections);
};
