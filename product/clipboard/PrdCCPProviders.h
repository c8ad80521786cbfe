#pragma once

// Calls the copy-data providers that applications register on a document. When one fails, the
// others are still called. S_FALSE when the document has no providers.

#include <vector>

#include "platform/document/clipboard/KIVICCPProvider.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"

class KIVDocument;

using PrdCopyDataProviders = std::vector<KIVIPrdCCPProvider_var>;

/// E_INVALIDARG for what is no container.
HRESULT ListCCPProviders(const KIVBaseUnknown* container,
                         std::vector<KIVICCPProvider_var>& providers);
/// Appends the objects that the providers add for each selected product. Without a selection, they
/// are asked for each object of the boundary.
HRESULT ExtendBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                     const PrdObjects* selection, const KIVFormat* format);
/// Removes the objects that the providers exclude for each selected product.
HRESULT RestrictBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                       const PrdObjects* selection, const KIVFormat* format);

/// Stops at the first that forbids the removal.
HRESULT AskDeleteProviders(const KIVBaseUnknown* object, bool& mayRemove);

PrdCopyDataProviders ListCopyDataProviders(KIVDocument* document);
/// Lists the providers of the document in which a feature lies. E_INVALIDARG when `object` is no
/// feature.
HRESULT ListCopyDataProviders(const KIVBaseUnknown* object, PrdCopyDataProviders& providers);
HRESULT SetCloneOnProviders(const KIVFormat* format, const KIVBaseUnknown* source,
                            const KIVBaseUnknown* clone, KIVIPrdCCPProvider::StepEnum step);
/// S_OK when there is a provider, whatever it answers.
HRESULT HasCopyRecordOnProviders(const KIVFormat* format, KIVBaseUnknown* object,
                                 KIVIPrdCCPProvider::StepEnum step);
/// The module's own provider is called first, so that the others find the product complete.
HRESULT PasteApplicativeDataOnProviders(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                        const KIVBaseUnknown* target);
