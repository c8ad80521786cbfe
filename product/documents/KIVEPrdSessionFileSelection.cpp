/*
 * Imports the stored files one by one, so that a file that fails does not stop the ones after it.
 * Failures are collected as linked errors. They are returned if the product list is still missing
 * or empty at the end, and are otherwise only reported, as warnings.
 */
#include <vector>

#include "product/documents/KIVPrdCommonFileSelection.h"
#include "product/documents/PrdLegacyImport.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdMultiError.h"
#include "product/interfaces/KIVPrdPrivateServices.h"

/// The extractor of legacy session files. Each file becomes a new product, with its models as
/// components.
class KIVEPrdSessionFileSelection final : public KIVPrdCommonFileSelection {
  KIV_CLASS(KIVEPrdSessionFileSelection)

 public:
  KIVEPrdSessionFileSelection() : KIVPrdCommonFileSelection("KIVPrdSessionFileExtractor") {}

  /// Succeeds when at least one file gave a product. The files that failed are then reported.
  HRESULT ExtractProducts(KIVIContainer* container, KIVIProduct* father,
                          KIVListValKIVBaseUnknown_var*& products) override {
    std::vector<KIV_var<KIVPrdMultiError>> failures;
    for (const KIVUnicodeString& path : CurrentFiles()) {
      KIVBaseUnknown_var top;
      if (SUCCEEDED(PrdImportLegacySession(container, father, path, top.Out()))) {
        // The list is made on the first success, with room for all files. A list that the caller
        // hands in is appended to.
        if (!products) products = new KIVListValKIVBaseUnknown_var(CurrentFiles().Size());
        products->Append(top);
        continue;
      }
      const auto failure = PrdNewError<KIVPrdMultiError>("ProductERR_30", {path});
      failure->SetInformationOnErrorType(KIVErrorTypeWarning);
      // Each failure points to the one before it, so returning the last one passes on the whole
      // chain.
      if (!failures.empty()) failure->SetPreviousError(failures.back());
      failures.push_back(failure);
    }

    if (!products || products->IsEmpty()) {
      return failures.empty() ? PrdFailure() : KIVError::GetReturn(KIVReturnError, failures.back());
    }
    for (const auto& failure : failures) (void)KIVPrdPrivateServices::ReportError(nullptr, failure);
    return S_OK;
  }

 private:
  bool Recognizes(const KIVUnicodeString&, const KIVUnicodeString& extension) const override {
    // Locate counts from 1 and gives 0 for a missing entry, so only the first extension of the
    // catalog is accepted here.
    return RecognizedExtensions().Locate(extension) == 1;
  }
};

KIV_DEFINE_CLASS(KIVEPrdSessionFileSelection, KIVPrdCommonFileSelection, KIVDataExtension,
                 "KIVPrdSessionFileExtractor")
KIV_TIE(KIVIProductFileSelection, KIVEPrdSessionFileSelection)
