/*
 * Creates or plugs components under a product, swaps the root product of a document, and searches
 * structures for cycles. A product with a given part number is built as the root of a new
 * document, installed through PrdReplaceRoot, and only then added to its father.
 * AddComponentFromInstance plugs an instance that exists already and carries the father's
 * flexibility over to its copies. The cycle searches only read the structure, one climbing to
 * users and the other descending to children. Several steps release their error and go on, so the
 * creating functions report failure through an empty result.
 */
#include "product/services/PrdComponents.h"

#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVInit.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/LifeCycleObject.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVAsmDocumentCalls.h"
#include "product/interfaces/KIVIADocument.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/model/PrdLastLoggedPart.h"
#include "product/services/KIVPrdPrivateServices.h"
#include "product/services/KIVPrdServices.h"
#include "product/services/PrdBags.h"
#include "product/services/PrdPartNumbers.h"
#include "product/services/PrdRemoval.h"
#include "product/services/PrdRoots.h"
#include "product/services/PrdWalks.h"

namespace {

// For steps whose failure must not stop the caller: the error is released here and not passed on.
void ReleaseIfFailed(HRESULT result) {
  if (FAILED(result)) KIVPrdPrivateServices::ReleaseError(result);
}

/// Why the old root cannot give way to the new one; 0 when it can.
int ObjectionToReplacing(const KIVIProduct_var& oldRoot, const KIVISpecObject_var& newRoot) {
  // The child count itself serves as the objection, so a root with 3 children makes PrdReplaceRoot
  // return 3.
  if (const int children = oldRoot->GetChildrenCount()) return children;
  const KIVISpecObject_var old(oldRoot);
  // Two fathers are a conflict because RetireRoot puts the new root in the old one's place, which
  // a product that already has a father cannot take.
  return old->GetNumberOfInstances() > 0 || (old->GetFather() && newRoot->GetFather());
}

/// Hands the shape of a part's root over to its successor. False when there is none.
bool MovePartShape(const KIVIProduct_var& from, const KIVIProduct_var& to) {
  if (!KIVPrdIsAProductFromKIVPart(from) || FAILED(from->IsAssociatedToShape("Any"))) return false;
  KIVILinkableObject_var shape;
  (void)from->GetShapeRep(shape, "Default", KIVRep3D, 1, /*load=*/0);
  // The old root loses its shape only after the new one has accepted it, so a refused transfer
  // leaves the shape where it was.
  if (!shape || to->AddShapeRepresentation(shape, "") != 1) return false;
  (void)from->RemoveShapeRep("Default");
  return true;
}

// Detaches the old root from its owner, offers the place to the new root if the owner is a
// product, and removes the old root last. The replacement object is declared first so that it
// lives until all of this is done.
void RetireRoot(const KIVISpecObject_var& oldRoot, const KIVIProduct_var& newRoot) {
  const KIVPrdRootReplacement replacement;
  if (const KIVISpecObject_var owner = oldRoot->GetFather()) {
    (void)owner->RemoveComponent(oldRoot);
    if (const KIVIProduct_var father{owner}) father->AddProduct(newRoot, nullptr);
  }
  const LifeCycleObject_var life(oldRoot);
  if (life && !life->IsNull()) life->remove(0);
}

/// Holds a product in the auto-save log of new parts for a scope.
class LoggedPart {
 public:
  // Remembers whether anything was logged, so that a null product causes neither a log entry nor a
  // release.
  explicit LoggedPart(const KIVIProduct_var& product) : m_isLogged(product != nullptr) {
    if (m_isLogged) PrdLogNewPartForAutoSave(product);
  }
  ~LoggedPart() {
    if (m_isLogged) PrdReleaseLastLoggedPart();
  }

 private:
  const bool m_isLogged;
};

/// Gives a new product document a root of that part number and inserts it. Empty on failure.
KIVIProduct_var InsertNewRoot(KIVDocument* document, const KIVUnicodeString& partNumber,
                              const KIVIAProducts_var& father) {
  // The root is created in the new document's own container because PrdReplaceRoot turns down a
  // root that lives in another document.
  const KIVIAsmPiecesFactory_var factory = KIVInit_var(document)->GetRootContainer("KIVIContainer");
  const KIVIProduct_var root =
      factory ? factory->CreateReferenceProduct(partNumber, /*uniqueName=*/1, nullptr) : nullptr;
  if (!root || PrdReplaceRoot(document, root) != 0) return nullptr;
  // The number is read back from the root, as uniqueName=1 may have made it differ from the one
  // requested.
  ReleaseIfFailed(KIVPrdServices::PutStorageNameFromPartNumber(root, root->GetPartNumber()));
  document->SetModificationTimer(KIVTime().GetTimeInSeconds() + 1);
  if (!document->Answers<KIVIADocument>()) return nullptr;

  KIVIAProduct_var component;
  // A failed insertion shows only as an empty component, which PrdAddNewProduct takes as the sign
  // to remove the document.
  ReleaseIfFailed(father->AddComponent(KIVIAProduct_var(root), component.Out()));
  return component;
}

}  // namespace

// Returns 0 when newRoot is the root afterwards, including when it was already. Returns 1 when
// there is no document or newRoot belongs to another one, and otherwise the objection found. All
// refusals come before the first change.
int PrdReplaceRoot(KIVDocument* document, const KIVIProduct_var& newRoot) {
  if (!document || PrdDocumentOf(newRoot) != document) return 1;
  bool standsForPart = false;
  if (const KIVIProduct_var oldRoot = PrdGiveDocRootProduct(document)) {
    if (oldRoot == newRoot) return 0;
    if (const int objection = ObjectionToReplacing(oldRoot, newRoot)) return objection;
    // The shape has to move first, since RetireRoot removes the product that holds it.
    standsForPart = MovePartShape(oldRoot, newRoot);
    RetireRoot(oldRoot, newRoot);
  }

  const KIVIProperty_var properties(newRoot);
  properties->define_property("IsRoot", short{1});
  // The part mark follows the shape: a new root that took over no shape is not marked as coming
  // from a part.
  if (standsForPart) properties->define_property("FromKIVPart", short{1});
  if (const KIVAsmDocumentCalls_var assembly{document}) assembly->SetRootProduct(newRoot);
  KIVIProductInSession_var(newRoot)->ConnectAndVisualize(nullptr, /*redraw=*/0, /*allInstances=*/0);
  return 0;
}

// The reference must not be null. Instances that are not movable, or are movable but not soft, are
// left out of the list.
KIVListValKIVISpecObject_var PrdListFlexibleInstances(KIVISpecObject* reference) {
  KIVListValKIVISpecObject_var flexible;
  if (reference->GetNumberOfInstances() == 0) return flexible;
  // Positions of its own make an instance a stored one, so the other copies need not be asked.
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllConcreteInstances(reference));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    const KIVIBlockMovable_var movable(instance);
    if (movable && movable->IsSoft()) flexible.Append(KIVISpecObject_var(instance));
  }
  return flexible;
}

void PrdMakeSoftBelow(const KIVListValKIVISpecObject_var& flexibleFathers,
                      KIVISpecObject* component) {
  for (const KIVISpecObject_var& father : flexibleFathers) {
    // Looks up the component's copy beneath each flexible father. With two such fathers up to two
    // copies become soft, and a father without a copy is passed over.
    const KIVIBlockMovable_var copy(KIVSpecCopies::GetCopy(father, component));
    if (copy) copy->MakeSoft(nullptr);
  }
}

// The father must be a reference, otherwise E_FAIL comes back before anything has changed. The
// value returned at the end is that of PlugInstance alone.
HRESULT AddComponentFromInstance(const KIVIProduct_var& father, const KIVIProduct_var& instance,
                                 int makeLink) {
  if (!father || !instance || FAILED(father->IsReference())) return E_FAIL;
  KIVDocument* const pointing = PrdDocumentOf(father);
  KIVDocument* const pointed = PrdDocumentOf(instance->GetReferenceProduct());
  // Gathered before plugging and used after it, because the instance can have copies below these
  // fathers only once it is part of the reference.
  const auto flexibleFathers = PrdListFlexibleInstances(KIVISpecObject_var(father));
  const HRESULT result = KIVProductExtCalls_var(father)->PlugInstance(instance);
  // A link needs a document at both ends, so it is left out if either product has none.
  if (makeLink && pointing && pointed) {
    ReleaseIfFailed(KIVPrdDocServices::AddProductLink(pointing, pointed, /*recordUndo=*/1));
  }
  KIVPrdGhostCBManager::AddGhostCB(instance);
  PrdMakeSoftBelow(flexibleFathers, KIVISpecObject_var(instance));

  const auto added = KIVNew<KIVPrdProductAddedNotification>(father, instance);
  // In interactive mode the dispatcher receives the same notification that the display call below
  // uses, and receives it first.
  if (__InteractiveMode) {
    KIVPrdGetRootEventDispatcher()->SetCurrentNotification(added, PrdForAllInstances);
  }
  KIVIProductInSession_var(father)->ConnectAndVisualize(added, /*redraw=*/1, /*allInstances=*/1);
  return result;
}

// Parts cannot hold components, so a father that comes from a part gives an empty result, just as
// a null one does.
KIVIProduct_var PrdAddNewPart(const KIVIProduct_var& father, const KIVIProduct_var& logged,
                              const KIVUnicodeString* partNumber) {
  if (!father || KIVPrdIsAProductFromKIVPart(father)) return nullptr;
  KIVIAProduct_var component;
  {
    // The braces end the log entry as soon as the component has been added, before its shape is
    // activated.
    const LoggedPart log(logged);
    ReleaseIfFailed(KIVIAProducts_var(father)->AddNewComponent(
        "Part", partNumber ? *partNumber : KIVUnicodeString(), component.Out()));
  }
  // A failed addition leaves the component empty, and this conversion then ends the function.
  const KIVIProductInSession_var part(component);
  if (!part) return nullptr;
  ReleaseIfFailed(part->SetActiveShapeRep("Default", /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1,
                                          /*persist=*/0));
  if (const KIVIProductContext_var context{part}) context->SetWorkMode(WM_DESIGN, 1);
  return part;
}

// Without a part number, AddNewComponent does the whole job. With one, the product gets its own
// document, which is filled and inserted by InsertNewRoot.
KIVIProduct_var PrdAddNewProduct(const KIVUnicodeString& partNumber,
                                 const KIVIProduct_var& father) {
  if (!father || FAILED(KIVPrdServices::CheckForbiddenSymbols(partNumber))) return nullptr;
  if (partNumber.IsEmpty()) {
    KIVIAProduct_var numbered;
    ReleaseIfFailed(KIVIAProducts_var(father)->AddNewComponent("Product", "", numbered.Out()));
    return numbered;
  }
  const KIVIFileMenuMethods_var menu = KIVSession::GetPtrSession();
  KIVDocument* document = nullptr;
  if (FAILED(menu->New("Product", document, 0))) return nullptr;
  KIVIProduct_var component = InsertNewRoot(document, partNumber, father);
  // Without this, a failed insertion would leave the newly created document behind.
  if (!component) (void)KIVDocumentServices::Remove(document);
  return component;
}

// Climbs from reference to reference: the copies between them may not have been made.
unsigned char PrdTestCycle(const KIVIProduct_var& target, const KIVIProduct_var& inserted,
                           unsigned char partNumbers) {
  if (!target || !inserted) return 0;
  const KIVIProduct_var reference = inserted->GetReferenceProduct();
  // Part numbers are compared only if the caller asks for it and PrdPartNumberCheck agrees. Two
  // different references then match when their numbers are equal.
  const bool comparesNames = partNumbers && PrdPartNumberCheck();
  const auto isInserted = [&](const KIVIProduct_var& product) {
    return (reference && product->GetReferenceProduct() == reference) ||
           (comparesNames && product->GetPartNumber() == inserted->GetPartNumber());
  };
  if (isInserted(target)) return 1;

  std::unordered_set<KIVBaseUnknown*> seen;
  for (std::vector<KIVISpecObject_var> open{KIVISpecObject_var(target->GetReferenceProduct())};
       !open.empty();) {
    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(open.back()));
    open.pop_back();
    for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
      KIVIProduct_var user = KIVISpecObject_var(instance)->GetFather();
      // Climbs the fathers of each instance and queues every one for a search of its own
      // instances. A product seen before ends the climb, as its fathers were already followed, and
      // this also lets the search finish on a structure that is cyclic.
      for (; user && seen.insert(user.GetComponent()).second; user = user->GetFatherProduct()) {
        if (isInserted(user)) return 1;
        open.emplace_back(user);
      }
    }
  }
  return 0;
}

// Counts how often the descent meets a child it has already seen. Two instances of one reference
// that holds a single child give 1, because both lead to that same child.
int PrdCycleRefence(KIVIProduct* product, int) {
  if (!product) return 0;
  int repeats = 0;
  std::unordered_set<KIVIProduct_var> seen{product};
  for (std::vector<KIVIProduct_var> open{product}; !open.empty();) {
    const KIVIProduct_var reference = open.back()->GetReferenceProduct();
    open.pop_back();
    if (!reference) continue;
    for (KIVIProduct_var& child : PrdListChildren(reference)) {
      // Only a first meeting queues the child, so a loop in the structure adds to the count but
      // cannot keep the descent running. The set keeps its own copy, which leaves the child free
      // to be moved.
      if (seen.insert(child).second) {
        open.push_back(std::move(child));
      } else {
        ++repeats;
      }
    }
  }
  return repeats;
}

HRESULT KIVPrdServices::ProcessVisuAfterAdd(const KIVIProduct_var& father,
                                            KIVListValKIVBaseUnknown_var& added) {
  // They may be given as the father's reference holds them. An undo looks for them below that.
  const KIVIProduct_var first = added.IsEmpty() ? nullptr : KIVIProduct_var(added[1]);
  // The first entry, at position 1, decides the holder for the whole list, so the entries are
  // expected to share one father. An empty list falls back to the given father.
  const KIVIProduct_var holder = first ? first->GetFatherProduct() : father;
  const KIVIProductInSession_var shown(holder);
  if (!father || !shown) return E_FAIL;
  shown->ConnectAndVisualize(PrdRaise<KIVPrdMultiImportNotif>(PrdForAllInstances, holder, &added),
                             /*redraw=*/1, /*allInstances=*/1);
  return S_OK;
}

// The two failures can be told apart: E_INVALIDARG for a null product, E_FAIL for a product
// without an active representation to show.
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
