#pragma once

// Short forms that the sources of this folder share.

#include <memory>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/services/PrdLists.h"
#include "product/services/PrdScenes.h"

/// The attribute keys of the product model.
inline const KIVPrdModelAccess& Keys() { return KIVPrdModelAccess::_MA; }

/// Whether `ancestor` owns the feature, directly or not. Nothing lies below itself.
inline bool LiesBelow(KIVISpecObject* feature, const KIVBaseUnknown* ancestor) {
  KIVISpecObject_var father = feature->GetFather();
  while (father && father != ancestor) father = father->GetFather();
  return father != nullptr;
}

/// Tells the feature modeler that a list attribute of the feature has changed.
inline void DeclareListChange(KIVISpecAttrAccess* feature, const KIVISpecAttrKey_var& key) {
  const KIVListValKIVISpecAttrKey_var keys{key};
  (void)feature->NotifyListChange(&keys);
}

/// Whether the document, which may be null, is kept by the data-management system.
inline bool IsTorvelQ9(const KIVDocument* document) {
  KIVIDocEnvironment* const environment = document ? document->GetDocEnvironment() : nullptr;
  return environment && environment->GetImpl()->IsAKindOf("TORVEL5");
}
