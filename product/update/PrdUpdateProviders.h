/*
 * Spares its callers the way from a feature to its document and on to the providers registered
 * there.
 */
#pragma once

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdRoots.h"

/// Visits the update providers of the feature's document, the last registered first.
template <class Visit>
void PrdForEachUpdateProvider(const KIVISpecObject_var& feature, Visit visit) {
  const auto providers =
      PrdProvidersOf(KIVIProviders_var(PrdDocumentOf(feature)), IID_KIVIUpdateProvider);
  for (auto next = providers.rbegin(); next != providers.rend(); ++next) {
    // An entry that yields no update provider is skipped, so visit can use its argument without a
    // check.
    if (const KIVIUpdateProvider_var provider = next->Get()) visit(provider);
  }
}
