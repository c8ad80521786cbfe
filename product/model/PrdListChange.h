#pragma once

#include "platform/feature/KIVISpecAttrAccess.h"

/// Tells the feature modeler that a list attribute of the feature has changed.
inline void PrdDeclareListChange(const KIVISpecAttrAccess_var& feature,
                                 const KIVISpecAttrKey_var& key) {
  const KIVListValKIVISpecAttrKey_var keys{key};
  (void)feature->NotifyListChange(&keys);
}
