#pragma once

// Calls the copy-data providers that applications register on a document. When one fails, the
// others are still called. S_FALSE when the document has no providers.

#include <vector>

#include "platform/document/clipboard/KIVICCPProvider.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;

using PrdCopyDataProviders = std::vector<KIVIPrdCCPProvider_var>;

/// Lists the KIVICCPProvider objects for a container. E_INVALIDARG when `container` is none.
HRESULT ListCCPProviders(const KIVBaseUnknown* container,
                         std::vector<KIVICCPProvider_var>& providers);
/// Appends to `boundary`, the list of all objects to copy, what the providers add for each selected
/// product. Without a selection, they are asked for each object that is listed already.
HRESULT ExtendBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                     const PrdObjects* selection, const KIVFormat* format);
/// Removes the objects that the providers exclude for each selected product.
HRESULT RestrictBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                       const PrdObjects* selection, const KIVFormat* format);

/// Asks the providers whether the object may be removed. Stops at the first that forbids it.
HRESULT AskDeleteProviders(const KIVBaseUnknown* object, bool& mayRemove);

/// All components at every level below the product, also those that are switched off: an
/// application may have data for each.
PrdObjects PrdAllBelow(const KIVIProduct_var& product);

PrdCopyDataProviders ListCopyDataProviders(KIVDocument* document);
/// Lists the providers of the document in which a feature lies. E_INVALIDARG when `object` is no
/// feature.
HRESULT ListCopyDataProviders(const KIVBaseUnknown* object, PrdCopyDataProviders& providers);
HRESULT SetCloneOnProviders(const KIVFormat* format, const KIVBaseUnknown* source,
                            const KIVBaseUnknown* clone, KIVIPrdCCPProvider::StepEnum step);
/// Asks each provider whether it has a record for the object. S_OK when there is a provider,
/// whatever it answers.
HRESULT HasCopyRecordOnProviders(const KIVFormat* format, KIVBaseUnknown* object,
                                 KIVIPrdCCPProvider::StepEnum step);
/// Has each provider give the pasted product the data that it has recorded. The module's own
/// provider is called first, so that the others find the product complete.
HRESULT PasteApplicativeDataOnProviders(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                        const KIVBaseUnknown* target);
