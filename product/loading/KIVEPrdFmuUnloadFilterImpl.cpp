/*
 * Finds the document that would be unloaded for a component and either hands it out or reports why
 * not. DocumentConcerned goes from the component to its reference, and GetDocumentToUnload then
 * rejects documents in persistency mode 1.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/frame/KIVIFmuUnloadFilter.h"
#include "platform/system/KIVError.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

/// Tells which components can be unloaded: those whose reference is the root of a document, unless
/// product-lifecycle management stores that document.
class KIVEPrdFmuUnloadFilterImpl final : public KIVIFmuUnloadFilter {
  KIV_CLASS(KIVEPrdFmuUnloadFilterImpl)

 public:
  HRESULT GetDocumentToUnload(KIVFmuReporter* reporter, KIVDocument*& document) override {
    document = DocumentConcerned();
    const KIVIPrdPLMPersistency_var persistency(document);
    int mode = 0;
    // If the mode cannot be read, the document counts as not hosted.
    const bool isHosted =
        persistency && SUCCEEDED(persistency->get_PersistencyMode(mode)) && mode == 1;
    if (document && !isHosted) return S_OK;

    // Clears a hosted document found above, so a failing call never hands one out.
    document = nullptr;
    if (reporter) {
      const KIVIAlias_var alias(this);
      reporter->Report(nullptr, alias ? alias->GetAlias() : "",
                       KIVNew<KIVInputError>("ProductERR_52", "KIVPrdCmdErrorCatalog"));
    }
    return E_FAIL;
  }

 private:
  KIVDocument* DocumentConcerned() const {
    const KIVIProduct_var product(this);
    // An object that is no product stands for its own document.
    if (!product) return PrdDocumentOf(this);
    const KIVIProduct_var reference = product->GetReferenceProduct();
    // A component whose reference is missing, or lies below the root of a document, yields null
    // and so is refused.
    return reference && KIVPrdIsItARootProduct(reference) ? PrdDocumentOf(reference) : nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEPrdFmuUnloadFilterImpl, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT",
                 "KIV_1000_1")
KIV_TIE(KIVIFmuUnloadFilter, KIVEPrdFmuUnloadFilterImpl)
