#pragma once

// Asks the providers that applications register on a document. A provider that fails does not keep
// the others from being asked. S_FALSE: the document has none.

#include <vector>

#include "platform/document/clipboard/KIVICCPProvider.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"

class KIVDocument;

using PrdCopyDataProviders = std::vector<KIVIPrdCCPProvider_var>;

/// E_INVALIDARG for what is no container.
HRESULT ListCCPProviders(const KIVBaseUnknown* container,
                         std::vector<KIVICCPProvider_var>& providers);
/// Appends what they add for each selected product or, without a selection, for each object of the
/// boundary.
HRESULT ExtendBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                     const PrdObjects* selection, const KIVFormat* format);
/// Takes out what they withhold for each selected product.
HRESULT RestrictBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                       const PrdObjects* selection, const KIVFormat* format);

/// Stops at the first that forbids the removal.
HRESULT AskDeleteProviders(const KIVBaseUnknown* object, bool& mayRemove);

PrdCopyDataProviders ListCopyDataProviders(KIVDocument* document);
/// Those of a feature's document; E_INVALIDARG for what is no feature.
HRESULT ListCopyDataProviders(const KIVBaseUnknown* object, PrdCopyDataProviders& providers);
HRESULT SetCloneOnProviders(const KIVFormat* format, const KIVBaseUnknown* source,
                            const KIVBaseUnknown* clone, KIVIPrdCCPProvider::StepEnum step);
/// S_OK as soon as there is a provider, whatever it answers.
HRESULT HasCopyRecordOnProviders(const KIVFormat* format, KIVBaseUnknown* object,
                                 KIVIPrdCCPProvider::StepEnum step);
/// The module's own provider goes first, so that the others find the product complete.
HRESULT PasteApplicativeDataOnProviders(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                        const KIVBaseUnknown* target);
