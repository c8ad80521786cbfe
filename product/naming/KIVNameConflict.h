#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIAlias)
KIV_DECLARE(KIVNameConflict)

/// Names that several objects claim, with these objects.
class KIVNameConflict : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVNameConflict)

 public:
  HRESULT AddConflict(KIVIAlias* object, const KIVUnicodeString& name);

  /// One name for each AddConflict, in order.
  KIVListValKIVUnicodeString GetConflictualListName() { return m_names; }

  /// The object added last; borrowed.
  KIVIAlias* GetTargetInConflict();

 private:
  KIVListVal<KIVIAlias_var> m_objects;
  KIVIAlias_var m_target;
  KIVListValKIVUnicodeString m_names;
};
