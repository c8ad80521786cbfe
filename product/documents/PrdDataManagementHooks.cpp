// Answers the questions of data management about products.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/feature/KIVESpecExtendable.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVTime.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdRoots.h"

class KIVEPrdPDMPub final : public KIVIPDMPublication {
  KIV_CLASS(KIVEPrdPDMPub)

 public:
  HRESULT GetIdentifier(_SEQUENCE_octet& identifier, KIVTime& time) override {
    time = KIVTime(unsigned(KIVISpecObject_var(this)->GetUpdateStamp()));
    unsigned char isForeign = 0;
    return KIVILinkableObject_var(this)->GetIdentifier(identifier, isForeign);
  }

  /// A product publishes no links.
  HRESULT GetPublishedLinks(int& count, std::vector<_SEQUENCE_octet>&,
                            std::vector<KIVTime>&) override {
    count = 0;
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdPDMPub, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPDMPublication, KIVEPrdPDMPub)

/// Enters each extension that a feature gets in the log of data management, except extensions of
/// data management itself.
class KIVEProductExtendable final : public KIVESpecExtendable {
  KIV_CLASS(KIVEProductExtendable)

 public:
  HRESULT ActivateExtension(const KIVUnicodeString& startUp, const KIVUnicodeString& containerName,
                            int create) override {
    const HRESULT result = KIVESpecExtendable::ActivateExtension(startUp, containerName, create);
    if (!create || FAILED(result) || containerName == "PDMData") return result;
    if (const KIVIPDMLog_var log = PrdDocumentOf(this)) {
      (void)log->LogModification(GetImpl(), PdmProperty, containerName + "." + startUp);
    }
    return result;
  }
};

KIV_DEFINE_CLASS(KIVEProductExtendable, KIVESpecExtendable, KIVCodeExtension, "ASMPRODUCT",
                 "CONNECTOR", "CONNECTION")
KIV_TIE(KIVIExtendable, KIVEProductExtendable)

/// Safe save refuses a rigid component that a flexible sub-assembly places elsewhere than its
/// reference does.
class KIVPDMSavePSExitPrdImpl final : public KIVIPDMSavePSExit {
  KIV_CLASS(KIVPDMSavePSExitPrdImpl)

 public:
  HRESULT CheckFlexibility() override {
    const KIVIProduct_var product(this);
    if (!KIVPrdServices::UseFlexible || !product || IsStoredInFile()) return S_OK;
    const KIVIProduct_var father = product->GetFatherProduct();
    if (!IsDisplacedIn(father)) return S_OK;

    const auto error = PrdNewError<KIVInputError>("ProductERR_1002", {father->GetPartNumber()});
    error->SetInformationOnErrorType(KIVErrorTypeWarning);
    return KIVError::GetReturn(KIVReturnError, error);
  }

 private:
  bool IsStoredInFile() const {
    const KIVIPrdPLMPersistency_var document(PrdDocumentOf(this));
    int mode = 0;
    return document && SUCCEEDED(document->get_PersistencyMode(mode)) && mode == 0;
  }

  bool IsDisplacedIn(const KIVIProduct_var& father) const {
    const KIVIBlockMovable_var self(this), assembly(father);
    if (!self || !assembly || self->IsSoft() || !assembly->IsSoft() || !self->IsLocal())
      return false;
    const KIVIProduct_var reference = father->GetReferenceProduct();
    if (!reference) return false;
    const KIVIMovable_var original = KIVIProduct_var::Adopt(self->FindFirstInstance(reference));

    // Compares the position that this component has in the sub-assembly with the one that it has in
    // the reference. Where the sub-assembly itself stands does not matter.
    KIVMathTransformation inverse;
    return original && SUCCEEDED(original->GetPosition(nullptr).Inverse(inverse)) &&
           !(inverse * KIVIMovable_var(this)->GetPosition(nullptr)).IsIdentity();
  }
};

KIV_DEFINE_CLASS(KIVPDMSavePSExitPrdImpl, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPDMSavePSExit, KIVPDMSavePSExitPrdImpl)
