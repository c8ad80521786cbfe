#pragma once

#include <memory>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "product/model/PrdRoots.h"

/// Visits the update providers of the feature's document, the last registered first.
template <class Visit>
void PrdForEachUpdateProvider(const KIVISpecObject_var& feature, Visit visit) {
  const KIVIProviders_var registry = PrdDocumentOf(feature);
  KIVListPtrKIVBaseUnknown* list = nullptr;
  if (!registry || FAILED(registry->ListProviders(IID_KIVIUpdateProvider, list))) return;
  const std::unique_ptr<KIVListPtrKIVBaseUnknown> providers(list);
  for (int i = providers->Size(); i >= 1; --i) {
    if (const KIVIUpdateProvider_var provider = (*providers)[i]) visit(provider);
  }
}
