/*
 * Supports the loading and unloading of documents that products use. Before an unload, callers can
 * find the document concerned, ask whether it must stay, empty undo stacks and take away the links
 * of its users. PrdUnlinkUsers answers the users that PrdRelinkUsers later links again. A search
 * through the representations of pointing documents tells which references show a given shape. The
 * last functions draw components anew and tell the product events about them, with a separate path
 * for components that keep their picture.
 */
#include "product/loading/PrdLoadChange.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVRep.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdProductLinks.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/loading/PrdPictures.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/view/PrdVisualChildren.h"

namespace {

/// Tells the user that the undo stack was emptied. This is told each time, since each time there
/// was something to lose.
void TellOfLostUndo() {
  const KIVError_var error = PrdNewError("ProductERR_935");
  error->SetInformationOnErrorType(KIVErrorTypeInformation);
  (void)KIVIReporter_var(KIVSession::GetPtrSession())->Report("", error);
}

/// Whether the part of the component is only there to be read, so that its picture will do.
bool IsWellShownByPicture(const KIVIProduct_var& component) {
  // The picture will do only if it is shown now and the load mode of the part can be read and is
  // kPrdProdMode. Without a reference the handle below is empty, and the answer is false.
  if (!PrdShowsPicture(component)) return false;
  const KIVIProduct_var reference = component->GetReferenceProduct();
  const KIVILoadMode_var part(reference ? PrdDocumentOf(reference) : nullptr);
  KIVUnicodeString mode;
  return part && SUCCEEDED(part->GetLoadMode(mode)) && mode == kPrdProdMode;
}

}  // namespace

// Runs `end` once, whether `work` returns or throws, and passes the exception on. The normal call
// of `end` stands outside the try block, so an exception from `end` itself does not run it a
// second time.
void PrdRunThen(const std::function<void()>& work, const std::function<void()>& end) {
  try {
    work();
  } catch (...) {
    end();
    throw;
  }
  end();
}

void PrdAsOneOpen(const std::function<void()>& work) {
  (void)KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(1);
  // The callback is set back to 0 even if the work throws.
  PrdRunThen(work, [] { (void)KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(0); });
}

// The scope lasts as long as the returned pointer, so the caller must keep it while loading. Null
// for a product whose reference is not found.
std::unique_ptr<const KIVReadAheadScope> PrdReadAheadBelow(const KIVIProduct_var& product) {
  if (!product->GetReferenceProduct()) return nullptr;
  return std::make_unique<const KIVReadAheadScope>();
}

void PrdReportRefusedUnload(KIVDocument* document) {
  PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_934", {document->StorageName()});
}

bool PrdStaysForItsUser(KIVDocument* document) {
  // Edits and unsaved documents are tested first, so the user gets one warning at most, even if
  // the document is also on view.
  if (document->HasEdits() || !document->IsSaved()) {
    PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_908", {document->StorageName()});
    return true;
  }
  // The result of the call is ignored: if it delivers no count, 0 remains and the views do not
  // hold the document.
  int views = 0;
  (void)KIVPrdServicesUI::GetRootVisualizedProductRefCount(PrdGiveDocRootProduct(document), views);
  if (views > 0) PrdReportRefusedUnload(document);
  return views > 0;
}

// A reference that is the root of its document gives that document. Any other reference lies
// inside the document of an assembly, and only a separate document with its shape can go. So a
// component of assembly A with its shape in P gives P, and null if the shape is in A itself.
KIVDocument* PrdDocumentToUnload(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  if (!reference) return nullptr;
  if (KIVPrdIsItARootProduct(reference)) return PrdDocumentOf(reference);
  KIVILinkableObject_var shape;
  // Asks without loading, since a shape should not be loaded just to be unloaded.
  const HRESULT found = reference->GetShapeRep(shape, "Default", KIVRep3D, 1, /*load=*/0);
  KIVDocument* const document = SUCCEEDED(found) && shape ? shape->GetDocument() : nullptr;
  // When the shape lies in the document of its product, an unload would close the whole assembly.
  return document == PrdDocumentOf(reference) ? nullptr : document;
}

void PrdKeepVisualizationFile(KIVDocument* document) {
  // Without a visualization file, the part is not drawn until it is loaded again.
  const KIVIDocId_var id = document->GetDocId();
  // Only the file matters here, not its path. Null makes the delete[] harmless if no path is set.
  char* path = nullptr;
  (void)KIVPrdRepServices::SeekInCache(id, "cgr", path, /*produce=*/1, id->GetIdentifier(),
                                       nullptr);
  delete[] path;
}

PrdReferencesByShape PrdMapReferencesShowing(const KIVListPtrKIVDocument& shapes) {
  PrdReferencesByShape showing;
  // Gives each shape an entry, even if nothing shows it. The search below uses the keys as its
  // filter, and PrdListReferencesShowing relies on them when it calls at().
  for (KIVDocument* const shape : shapes) showing[shape];
  KIVListPtrKIVDocument users;
  for (KIVDocument* const shape : shapes) users.Append(shape->IsPointedBy());
  // A document that points at two of the shapes is searched only once.
  users.RemoveDuplicates();

  for (KIVDocument* const user : users) {
    const KIVIContainer_var container = user->GetRootContainer("KIVIContainer");
    if (!container) continue;
    for (const KIVIPrsRep_var representation : container->ListMembersHere("KIVIPrsRep")) {
      for (const KIVIDocId_var id : TakeList(representation->ListDocIds())) {
        // An empty id or a document that is not open gives null, which is no key of the map, so it
        // is passed over.
        const auto shape =
            showing.find(id ? KIVDocumentServices::GetDocumentInSession(id.Get()) : nullptr);
        if (shape == showing.end()) continue;
        // A representation lies in a bag, and the bag in its product. Instances have bags too, but
        // only references are collected.
        const KIVISpecObject_var bag = KIVISpecObject_var(representation)->GetFather();
        const KIVIProduct_var product = bag ? bag->GetFather() : nullptr;
        if (product && SUCCEEDED(product->IsReference())) shape->second.Append(product);
      }
    }
  }
  // A reference with two representations in the same shape document was appended twice.
  for (auto& [shape, references] : showing) references.RemoveDuplicates();
  return showing;
}

KIVListValKIVBaseUnknown_var PrdListReferencesShowing(const KIVListPtrKIVDocument& shapes) {
  const PrdReferencesByShape showing = PrdMapReferencesShowing(shapes);
  KIVListValKIVBaseUnknown_var references;
  // Keeps the order of the shapes. A reference that shows two of them is listed once.
  for (KIVDocument* const shape : shapes) references.Append(showing.at(shape));
  references.RemoveDuplicates();
  return references;
}

void PrdEmptyUndo(KIVDiaNoEngine* engine) {
  if (engine->Empty()) TellOfLostUndo();
}

void PrdEmptyUndoOfUsers(const KIVListPtrKIVDocument& documents) {
  // Collected over all editors, so that three emptied stacks give one message and not three.
  bool hasDropped = false;
  for (KIVDocument* const user : PrdListPointingAtAny(documents)) {
    KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(user);
    if (editor && editor->GetNoEngine()->Empty()) hasDropped = true;
  }
  if (hasDropped) TellOfLostUndo();
}

KIVListPtrKIVDocument PrdUnlinkUsers(KIVDocument* document) {
  KIVListPtrKIVDocument users;
  for (KIVDocument* const user : document->IsPointedBy()) {
    if (!user->IsAKindOf("KIVProduct") || !user->IsDocForUndo(document)) continue;
    KIVPrdPrivateServices::ReleaseError(KIVPrdDocServices::RemoveProductLink(user, document, 0));
    // Listed even if the removal reported an error, which is released above.
    users.Append(user);
  }
  return users;
}

void PrdRelinkUsers(const KIVListPtrKIVDocument& users, KIVDocument* document) {
  for (KIVDocument* const user : users) {
    // Meanwhile a user may have been closed, or may have stopped using the document. Neither gets
    // a link.
    if (user->IsNull() || FAILED(KIVPrdDocServices::IsDocUsedAsProduct(user, document))) continue;
    PrdLinkUnchecked(user, document);
  }
}

// Appends to the list without clearing it. With several representations allowed, S_OK can come
// with nothing appended; otherwise a product that shows none gives E_FAIL.
HRESULT PrdListActiveRepresentations(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& representations) {
  if (!PrdMainBagOf(product)) return E_FAIL;
  const auto shown = KIVProductExtCalls_var(product)->GetShownShapes().representations;
  if (!KIVPSCmdAvailabilityService::IsValidProdForMultiRep(product)) {
    if (shown.IsEmpty()) return E_FAIL;
    // These lists count from 1, so this is the first one.
    representations.Append(shown[1]);
    return S_OK;
  }
  for (const KIVBaseUnknown_var& each : shown) {
    if (!each->IsNull()) representations.Append(each);
  }
  return S_OK;
}

void PrdAnnounceLoadChange(const KIVIProductInSession_var& father, KIVNotification* notification) {
  const KIVPrdLogLock noUndo;
  PrdAnnounce(father, notification, PrdForThisProduct);
}

void PrdTellOfKeptPictures(const KIVListValKIVBaseUnknown_var& components, bool hasCome) {
  const char* const news =
      hasCome ? "KIVPrdProductAddedNotification" : "KIVPrdProductRemovedNotification";
  // Saves the walk when no view is open or nobody listens for this notification.
  if (!PrdIsAnythingOnView() || !KIVPrdGetRootEventDispatcher()->Takes(news)) return;
  const KIVPrdLogLock noUndo;
  for (const KIVIProduct_var component : components) {
    const KIVIProduct_var father = component->IsNull() ? nullptr : component->GetFatherProduct();
    // Passes over components that have a father, no kept picture and a root on view. Those with a
    // kept picture are told of, and so are those whose root is not on view.
    const bool isDrawnAnew = father && !PrdHasKeptPicture(component) &&
                             PrdIsRootOnView(KIVISpecObject_var(component)->GetRootFather());
    if (!father || isDrawnAnew) continue;
    if (hasCome) {
      PrdRaise<KIVPrdProductAddedNotification>(PrdForThisProduct, father, component);
    } else {
      PrdRaise<KIVPrdProductRemovedNotification>(PrdForThisProduct, father, component)
          ->SetReinitVisuNotif();
    }
  }
}

void PrdShowComponentsAnew(const KIVListValKIVBaseUnknown_var& components) {
  const KIVDrawing drawing;
  for (int position = components.Size(); position >= 1; --position) {
    const KIVIProduct_var component(components[position]);
    // A component may have been deleted since the list was made.
    if (!component || component->IsNull()) continue;
    if (IsWellShownByPicture(component)) {
      PrdRedraw(component);
      PrdTellOfKeptPictures({component}, /*hasCome=*/true);
      continue;
    }
    // The reference is loaded, so its shapes replace the visualization file.
    (void)KIVPrdRealPrivateServices::CleanPrdVirtualRepAssociation(component, /*restore=*/1);
    // Must follow the cleaning, so that the drawing no longer finds the visualization file.
    PrdDrawAnewWhenBlank(component);
    // A component without a father in session is drawn, but there is nobody to announce it to.
    if (const KIVIProductInSession_var father = component->GetFatherProduct()) {
      PrdAnnounceLoadChange(father, KIVNew<KIVPrdProductAddedNotification>(father, component));
    }
  }
}

void PrdShowShapesAnew(const KIVListValKIVBaseUnknown_var& products) {
  const KIVDrawing drawing;
  // One visitor serves all products and is given their number in advance. A failed visit does not
  // stop the others.
  KIVPrdReVisualizeVisitor revisualize(products.Size());
  for (const KIVBaseUnknown_var& product : products) (void)revisualize.Visit(product);
}
