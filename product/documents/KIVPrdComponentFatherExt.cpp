#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/system/KIVError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdProductLinks.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdComponentFather.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/update/PrdPlacement.h"

namespace {

/// Whether the component may be added. Notes an objection in `info`. A check that fails without a
/// reason counts as no objection.
bool Accepts(KIVIProduct* father, KIVIProduct* component, KIVPrdComponentAdditionInfo& info) {
  KIVError::KIVCleanLastError();
  HRESULT result = KIVPrdDocServices::IsInsertPossible(father, component, /*sameDocument=*/0);
  if (SUCCEEDED(result)) {
    KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
    result = KIVPrdPrivateServices::IsInsertPossible(father, component, diagnostic, 0);
  }
  const KIVError_var error = result == S_OK
                                 ? PrdObjectionToPlacement(component, PrdDocumentOf(father))
                                 : KIVError::KIVGetLastError(result == S_FALSE ? E_FAIL : result);
  if (!error) return true;
  info.AddAdditionError(component, error);
  return error->GetInformationOnErrorType() == KIVErrorTypeInformation &&
         info.InsertIfInformationTypeError();
}

}  // namespace

class KIVPrdComponentFatherExt final : public KIVIPrdComponentFather {
  KIV_CLASS(KIVPrdComponentFatherExt)

 public:
  HRESULT AddComponents(const KIVListValKIVBaseUnknown_var& components,
                        KIVListValKIVBaseUnknown_var& newInstances,
                        KIVPrdComponentAdditionInfo& info) override {
    info.SetResult(PrdNoneAdded);
    if (components.IsEmpty()) return E_INVALIDARG;
    const KIVIProduct_var father = Father();
    KIVDocument* const document = PrdDocumentOf(father);
    if (!document) return E_FAIL;
    for (const KIVBaseUnknown_var& component : components) {
      if (!PrdIsReference(component)) return E_INVALIDARG;
    }

    KIVListValKIVBaseUnknown_var accepted;
    std::unordered_set<const KIVDocument*> linked{document};
    for (const KIVIProduct_var component : components) {
      if (!Accepts(father, component, info)) {
        if (info.ContinueInsertIfError()) continue;
        break;
      }
      // Link the document now, so that the check of the next component knows its part numbers.
      KIVDocument* const pointed = PrdDocumentOf(component);
      if (linked.insert(pointed).second) PrdLinkBeforeUse(document, pointed);
      accepted.Append(KIVBaseUnknown_var(component));
    }

    KIVIContainer_var container;
    KIVListValKIVBaseUnknown_var* created = nullptr;
    const HRESULT result = father->AddProducts(accepted, container, created);
    const KIVListValKIVBaseUnknown_var added = TakeList(created);
    if (FAILED(result) || added.IsEmpty()) return result;
    newInstances.Append(added);
    info.SetResult(added.Size() == components.Size() ? PrdAllAdded : PrdSomeAdded);
    return result;
  }

  HRESULT NotifyComponentsAdded(const KIVListValKIVBaseUnknown_var& newInstances) override {
    if (newInstances.IsEmpty()) return E_INVALIDARG;
    const KIVIProduct_var father = Father();
    if (!father) return E_FAIL;
    PrdAnnounce(father, KIVNew<KIVPrdMultiImportNotif>(father, &newInstances));
    return S_OK;
  }

  HRESULT AddComponent(const KIVIProduct_var& component, KIVIProduct_var& newInstance,
                       KIVPrdComponentAdditionInfo& info) override {
    info.SetResult(PrdNoneAdded);
    if (!component) return E_INVALIDARG;
    const KIVIProduct_var father = Father();
    if (!father) return E_FAIL;
    if (!PrdIsReference(component)) return E_INVALIDARG;
    if (!Accepts(father, component, info)) return E_FAIL;
    newInstance = father->AddProduct(component, nullptr);
    if (!newInstance) return E_FAIL;
    info.SetResult(PrdAllAdded);
    return S_OK;
  }

  HRESULT NotifyComponentAdded(const KIVIProduct_var& newInstance) override {
    if (!newInstance) return E_INVALIDARG;
    const KIVIProduct_var father = Father();
    if (!father) return E_FAIL;
    PrdAnnounce(father, KIVNew<KIVPrdProductAddedNotification>(father, newInstance));
    return S_OK;
  }

 private:
  /// The reference to which components are added. Empty when its file is missing.
  KIVIProduct_var Father() { return PrdLoadedReferenceOf(this); }
};

KIV_DEFINE_CLASS(KIVPrdComponentFatherExt, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdComponentFather, KIVPrdComponentFatherExt)
