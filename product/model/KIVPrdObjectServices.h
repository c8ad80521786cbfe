#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Finds the way between a feature, its reference, its instances and the product that holds it.
class KIVPrdObjectServices {
 public:
  /// The nearest product above the object, never the object itself. With a reference; null when
  /// there is none.
  static KIVISpecObject* GetProductOfObject(KIVBaseUnknown* object);

  /// The last feature on the chain of references that is no start-up.
  static void GetReferenceObject(KIVBaseUnknown* object, KIVISpecObject_var& reference);

  /// The same on the chain of concrete references.
  static void GetConcreteReferenceObject(KIVISpecObject_var feature, KIVISpecObject_var& reference);

  static unsigned char IAmTheReference(KIVISpecObject* feature);

  /// Whether `him` is a father of `me`, at any level.
  static unsigned char HeIsMyAncestor(KIVISpecObject* me, KIVISpecObject* him);

  /// The feature, or the first of its instances, that lies below `ancestor`; E_FAIL when there is
  /// none.
  static HRESULT RecursiveSearchInstance(KIVISpecObject* feature, KIVISpecObject* ancestor,
                                         KIVISpecObject*& instance);

  /// What stands for `object` inside `context`; empty when there is nothing.
  static KIVISpecObject_var FindInstanceObject(KIVISpecObject_var object,
                                               KIVISpecObject_var context);

  static HRESULT ListPrdConnections(KIVBaseUnknown_var object,
                                    KIVListValKIVBaseUnknown_var*& connections);
};
