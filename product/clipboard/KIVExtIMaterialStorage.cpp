/*
 * Gives a document its container for material data and creates it on first use. Later calls find
 * it by its identifier, so repeated calls do not add a second one.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVInit.h"
#include "product/interfaces/KIVIMaterialStorage.h"
#include "product/model/PrdRoots.h"

class KIVExtIMaterialStorage final : public KIVIMaterialStorage {
  KIV_CLASS(KIVExtIMaterialStorage)

 public:
  KIVIContainer_var GetMaterialContainer() override {
    constexpr const char* kIdentifier = "MaterialDataCont";
    KIVDocument* const document = PrdDocumentOf(this);
    if (!document) return nullptr;
    if (auto existing = KIVGetApplicativeContainer(document, kIdentifier)) return existing;

    const KIVIContainer_var container =
        KIVCreateApplicativeContainer(document, "KIVMaterialCont", "KIVFeatCont", kIdentifier);
    // Reached just for a new container: an existing one has been returned above and must not be
    // initialised again over its contents.
    if (const KIVInit_var init{container}) init->Init(0);
    return container;
  }
};

KIV_DEFINE_CLASS(KIVExtIMaterialStorage, KIVBaseUnknown, KIVCodeExtension, "KIVFeatCont")
KIV_TIE(KIVIMaterialStorage, KIVExtIMaterialStorage)
