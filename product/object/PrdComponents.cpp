/*
 * Adds components below a father product and tells the session what changed. A component comes
 * from an existing instance, from a new part, or from a new product whose number is either given
 * or chosen by the father. With a given number, a document is created first, its root is replaced,
 * and only then is that root added to the father; a failure on the way removes the document again.
 * The two ProcessVisu methods do not add anything: they send the notifications for components or
 * representations that are already in place.
 */
#include "product/object/PrdComponents.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVInit.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/documents/PrdReplaceRoot.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIADocument.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/loading/PrdLastLoggedPart.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

constexpr auto ReleaseError = KIVPrdPrivateServices::ReleaseError;

/// Inserts a product of this part number as the root of a new, empty product document. Empty on
/// failure.
KIVIProduct_var InsertNewRoot(KIVDocument* document, const KIVUnicodeString& partNumber,
                              const KIVIAProducts_var& father) {
  // A document without this container leaves the factory empty, which makes the root empty too and
  // ends in the same return as a failed creation.
  const KIVIAsmPiecesFactory_var factory = KIVInit_var(document)->GetRootContainer("KIVIContainer");
  const KIVIProduct_var root =
      factory ? factory->CreateReferenceProduct(partNumber, /*uniqueName=*/1, nullptr) : nullptr;
  // PrdReplaceRoot reports success with 0. This and the later early returns leave the document
  // open, because the caller owns it and removes it when the result is empty.
  if (!root || PrdReplaceRoot(document, root) != 0) return nullptr;
  // Takes the number from the root itself and not from the argument, so the document is named
  // after what the product really carries.
  PrdNameNewDocument(document, root->GetPartNumber());
  document->SetModificationTimer(KIVTime().GetTimeInSeconds() + 1);
  if (!document->Answers<KIVIADocument>()) return nullptr;

  KIVIAProduct_var component;
  // The HRESULT is only handed to ReleaseError. Success shows in the handle: if AddComponent does
  // not fill it, the function returns it empty.
  ReleaseError(father->AddComponent(KIVIAProduct_var(root), component.Out()));
  return component;
}

}  // namespace

KIVListValKIVISpecAttrKey_var PrdKeysOfThePart() {
  return {kPrdKeys.ASMPRODUCT_Connectors,    kPrdKeys.ASMPRODUCT_RepresentedBy,
          kPrdKeys.ASMPRODUCT_PubConnectors, kPrdKeys.ASMPRODUCT_CtxRepos,
          kPrdKeys.ASMPRODUCT_PartNumber,    kPrdKeys.PRDCTXREPO_Ctx,
          kPrdKeys.PRDCTXINPUT_Ctx};
}

// The father must be a reference; an instance as father gives E_FAIL before anything changes. The
// returned value is that of PlugInstance alone, so a link that could not be made does not show in
// it.
HRESULT AddComponentFromInstance(const KIVIProduct_var& father, const KIVIProduct_var& instance,
                                 int makeLink) {
  if (!father || !instance || FAILED(father->IsReference())) return E_FAIL;
  KIVDocument* const pointing = PrdDocumentOf(father);
  // The link leads to the document of the instance's reference, since that is where the part is
  // defined. If either document is null, the link is skipped.
  KIVDocument* const pointed = PrdDocumentOf(instance->GetReferenceProduct());
  const HRESULT result = KIVProductExtCalls_var(father)->PlugInstance(instance);
  if (makeLink && pointing && pointed) {
    ReleaseError(KIVPrdDocServices::AddProductLink(pointing, pointed, /*recordUndo=*/1));
  }
  KIVPrdGhostCBManager::AddGhostCB(instance);

  PrdAnnounceOne(father, KIVNew<KIVPrdProductAddedNotification>(father, instance));
  return result;
}

KIVIProduct_var PrdAddNewPart(const KIVIProduct_var& father, const KIVIProduct_var& logged,
                              const KIVUnicodeString* partNumber) {
  if (!PrdTakesComponents(father)) return nullptr;
  KIVIAProduct_var component;
  {
    // The inner block limits the life of this object to the creation of the part. The activation
    // of the shape and the change of work mode below run after it is gone.
    const PrdLoggedPart log(logged);
    // A null part number is passed on as an empty string, the same as if the caller had given an
    // empty one.
    ReleaseError(KIVIAProducts_var(father)->AddNewComponent(
        "Part", partNumber ? *partNumber : KIVUnicodeString(), component.Out()));
  }
  // Covers two cases with one test: no component was created, or the new one does not answer
  // KIVIProductInSession.
  const KIVIProductInSession_var part(component);
  if (!part) return nullptr;
  ReleaseError(part->SetActiveShapeRep("Default", /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1,
                                       /*persist=*/0));
  // The design mode is optional: a part without KIVIProductContext is still returned as a success.
  if (const KIVIProductContext_var context{part}) context->SetWorkMode(WM_DESIGN, 1);
  return part;
}

KIVIProduct_var PrdAddNewProduct(const KIVUnicodeString& partNumber,
                                 const KIVIProduct_var& father) {
  // The symbols are checked before any document exists, so a rejected number leaves nothing to
  // undo.
  if (!father || FAILED(KIVPrdServices::CheckForbiddenSymbols(partNumber))) return nullptr;
  // An empty number takes the short way, where AddNewComponent creates the product by itself. A
  // number such as "A1" goes on to the document route below.
  if (partNumber.IsEmpty()) {
    KIVIAProduct_var numbered;
    ReleaseError(KIVIAProducts_var(father)->AddNewComponent("Product", "", numbered.Out()));
    return numbered;
  }
  const KIVIFileMenuMethods_var menu = KIVSession::GetPtrSession();
  KIVDocument* document = nullptr;
  if (FAILED(menu->New("Product", document, 0))) return nullptr;
  KIVIProduct_var component = InsertNewRoot(document, partNumber, father);
  // InsertNewRoot gave up part of the way, so the document made by New is removed here and the
  // caller gets an empty handle.
  if (!component) (void)KIVDocumentServices::Remove(document);
  return component;
}

HRESULT KIVPrdServices::ProcessVisuAfterAdd(const KIVIProduct_var& father,
                                            KIVListValKIVBaseUnknown_var& added) {
  // The caller may pass components of the father's reference, and not the copies that `father`
  // shows. The notification names the father that holds them, where an undo looks for them.
  const KIVIProduct_var first = PrdFirstOf(added);
  // With an empty list there is no first component, and the father stands in as holder. Only the
  // first component is asked, so all entries of the list should have the same father.
  const KIVIProduct_var holder = first ? first->GetFatherProduct() : father;
  const KIVIProductInSession_var shown(holder);
  // Also fails when the first component has no father, because the holder is then empty.
  if (!father || !shown) return E_FAIL;
  PrdAnnounce(shown, KIVNew<KIVPrdMultiImportNotif>(holder, &added));
  return S_OK;
}

// E_INVALIDARG means there is no product, E_FAIL that it has no active representation to show.
// S_OK says that the notification was handed over.
HRESULT KIVPrdServices::ProcessVisuAfterActivation(const KIVIProduct_var& product,
                                                   unsigned char redraw,
                                                   unsigned char allInstances) {
  if (!product) return E_INVALIDARG;
  const KIVIPrdRepresentation_var active = PrdActiveRepOf(product);
  if (!active) return E_FAIL;
  KIVIProductInSession_var(product)->ConnectAndVisualize(
      KIVNew<KIVPrsVisuNotification>(product, active), redraw, allInstances);
  return S_OK;
}
