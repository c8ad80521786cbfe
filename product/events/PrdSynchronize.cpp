// The results of the platform's synchronization are not read. It only fails for instances that are
// deleted or want to be skipped, and the others go on.

#include "product/events/PrdSynchronize.h"

#include <memory>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVThread.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVAsmDocumentCalls.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// The numbers are passed on as the last argument of KIVSpecSynchronize, so they must not be
// changed.
enum OwnValues { kKeepOwnValues = 0, kResetOwnValues = 1 };

void SynchronizeKeys(const KIVISpecObject_var& instance, const KIVListValKIVISpecAttrKey_var& keys,
                     OwnValues own = kKeepOwnValues) {
  (void)KIVSpecSynchronize(instance, keys, 1, own);
}

// Reads the mark that Walk::Visit sets when a product is done. The product must not be empty and
// must have the extension KIVProductExtCalls.
bool IsSynchronized(const KIVIProduct_var& product) {
  const KIVProductExtCalls_var prodExt(product);
  KIV_ASSERT(prodExt);
  return prodExt->GetStatus();
}

void ReportRing(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  // Names the document of the reference, where the structure is stored, or the product's own when
  // the reference is not loaded.
  const KIVDocument* const document = PrdDocumentOf(reference ? reference : product);
  PrdReportLoadError("ProductERR_907", document ? document->StorageName() : "");
}

bool IsOutOfStep(const KIVISpecObject_var& instance, const KIVISpecObject_var& reference) {
  if (KIVPrdDevelFlags::ForceSynchroOnOpen() || KIVOsmLevelManager::IsVirtualInstanceOn()) {
    return true;
  }
  // The instance is behind when it saw 5 and the reference stands at 7. With 7 on both sides it
  // counts as behind only during a change of mode, and then only if KIVSpecIsObjectSynchronised
  // does not answer 0.
  const int seen = KIVSpecGetSyncTimeStamp(instance);
  const int present = reference->GetTimeStamp();
  return seen < present || (seen == present && KIVPrdWorkModeServices::AreWeChangingMode() &&
                            KIVSpecIsObjectSynchronised(instance) != 0);
}

/// When a relation has activated or deactivated a component in the reference, gives the copy
/// `product` the same state.
void FollowDrivenActivation(const KIVIProduct_var& product) {
  const KIVIPrdGhost_var own(product);
  const KIVIPrdGhost_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  if (!own || !first || own->IsActive() == first->IsActive()) return;

  // A differing state alone proves nothing. Unless a relation points at the activation state of
  // the first instance, the copy keeps its own.
  const auto relations = TakeList(KIVISpecAttrAccess_var(first)->ListPointingObjects(
      "KIVICkeRelationExp", kPrdKeys.ASMPRODUCT_ComponentActivationState));
  if (!relations.IsEmpty()) (void)(first->IsActive() ? own->Activate() : own->Deactivate());
}

// Takes the key lists from the product's own implementation and skips a list that it fails to
// give. The bags come between the light and the complete keys. The keys of the last list also
// overwrite values that the instance has set itself.
void SynchronizeFully(const KIVIPrdSynchronization_var& lists) {
  const KIVISpecObject_var instance(lists);
  KIVListValKIVISpecAttrKey_var light, complete, reset;
  if (SUCCEEDED(lists->GetListKeysLight(light))) SynchronizeKeys(instance, light);
  PrdSynchroBagsOfReps(instance);
  if (SUCCEEDED(lists->GetListKeysComplete(complete))) SynchronizeKeys(instance, complete);
  if (SUCCEEDED(lists->GetListKeysCompleteWithReset(reset))) {
    SynchronizeKeys(instance, reset, kResetOwnValues);
  }
}

// An unknown time counts as 0. An unknown reference is therefore never later than its instance,
// while an instance of unknown time is updated from a reference whose time is known.
time_t LastWritten(const KIVISpecObject_var& feature) {
  time_t time = 0;
  return SUCCEEDED(KIVSpecObjServices::GetTimeStamps(feature, nullptr, &time)) ? time : 0;
}

// For an instance that is in step by its stamp. The bags are still updated if the reference was
// written later, and the connections of each existing discipline are updated in any case.
void SynchronizeLightly(const KIVISpecObject_var& instance, const KIVISpecObject_var& reference) {
  if (LastWritten(reference) > LastWritten(instance)) PrdSynchroBagsOfReps(instance);
  const auto disciplines = KIVSpecCopies::ListExisting(instance, kPrdKeys.ASMPRODUCT_RepresentedBy);
  for (int i = disciplines.Size(); i >= 1; --i) {
    SynchronizeKeys(disciplines[i], {kPrdKeys.ASMDISCIPLINE_hasConnections});
  }
}

/// Whether data management stores the structure of the document. Then only the extension "PDMData"
/// of a product follows that of its reference.
bool KeepsOnlyPDMData(KIVDocument* document) {
  // All conditions must hold; if the mode cannot be read, the answer is false and the extensions
  // are not limited to one.
  const KIVIDocEnvironment* const environment = document->GetDocEnvironment();
  const KIVIPDMPersistency_var persistency(document);
  int mode = 0;
  return persistency && environment && environment->IsAKindOf("LOQ1") &&
         SUCCEEDED(persistency->GetPersistencyMode(mode)) && mode == 1;
}

void SynchronizeExtensions(const KIVISpecObject_var& instance) {
  KIVDocument* const document = PrdDocumentOf(instance);
  if (!document) return;
  (void)SynchronizeExtensionsOn(instance, KeepsOnlyPDMData(document) ? "PDMData" : nullptr);
}

/// One synchronization of some products and all their references.
class Walk {
 public:
  Walk() = default;
  // Begins with the products that a caller already has under way, so that a ring that closes
  // through one of them is found too.
  explicit Walk(const KIVListValKIVBaseUnknown_var& underWay) : m_underWay(underWay) {}

  // Handles one product after its reference. The mark is set at the end, so a product met again
  // while under way is still unmarked and reaches the ring test. If A contains an instance of B,
  // and B one of A, the path A, b, B, a leads back to A, which is reported and not entered again.
  void Visit(const KIVIProduct_var& product, bool force) {
    if (!product) return;
    if (m_underWay.Locate(product) || KIVIsStackShort()) return ReportRing(product);

    const KIVIProduct_var reference = product->GetReferenceProduct();
    // Without a reference product, just the bags can follow the feature from which the instance
    // was made. The product is not marked, so a later visit tries again.
    if (!reference) {
      return PrdSynchroOrphanInstance(product, KIVIsEnvSetOnce("PS_SYNCHRO_REPAIR_POSITION"));
    }
    // Needed for callers that come here directly and not through VisitUnlessDone.
    if (IsSynchronized(product)) return;

    m_underWay.Append(product);
    const bool isDone =
        reference == product ? VisitReference(product) : VisitInstance(product, force);
    // Nested visits have taken out their own entries by now, so the last one is this product.
    m_underWay.RemovePosition(m_underWay.Size());
    // A product that could not be handled stays unmarked and can be visited again later.
    if (isDone) KIVProductExtCalls_var(product)->SetStatus(1);
  }

  void VisitUnlessDone(const KIVIProduct_var& product, bool force = false) {
    if (product && !IsSynchronized(product)) Visit(product, force);
  }

  /// Visits the active products at every level. A component without a copy of its own is visited in
  /// the reference, once for all its occurrences.
  void VisitAllBelow(const KIVIProduct_var& product, bool force) {
    // Each product is expanded once in a walk. This ends the descent in a structure that contains
    // itself and spares shared assemblies a second pass.
    if (!m_expanded.insert(product).second) return;
    for (const KIVIProduct_var child : ChildrenInMemory(product)) {
      VisitUnlessDone(child, force);
      VisitAllBelow(child, force);
    }
    // Reaches the components that have no copy in the product. `force` is not passed on, since it
    // is meant for the product's own copies.
    if (const KIVIProduct_var reference = KIVISpecObject_var(product)->GetReference()) {
      VisitAllBelow(reference, false);
    }
  }

  /// The instances that were synchronized since the last call.
  KIVListValKIVBaseUnknown_var TakeSynchronized() { return std::exchange(m_synchronized, {}); }

  /// Synchronizes the publications of the instances that were visited. Call it after the last
  /// Visit, since a publication can point at any other product.
  void SynchronizePublications() {
    // Taking the list also empties it, so a walk that goes on with the next instance does not
    // handle the same publications again.
    for (const KIVBaseUnknown_var& each : TakeSynchronized()) PrdSynchroPublications(each);
  }

 private:
  static KIVListValKIVBaseUnknown_var ChildrenInMemory(const KIVIProduct_var& product) {
    // A reference stores its components itself. For an instance, only copies that exist are
    // listed, so that asking does not make new ones.
    if (PrdIsReference(product)) return TakeList(product->GetChildren("KIVIProduct"));
    KIVListValKIVBaseUnknown_var children;
    for (const KIVISpecObject_var& copy :
         KIVSpecCopies::ListExisting(product, kPrdKeys.ASMPRODUCT_Component)) {
      const KIVIPrdGhost_var ghost(copy);
      // A copy that does not support KIVIPrdGhost counts as active.
      if (!ghost || ghost->IsActive()) children.Append(copy);
    }
    return children;
  }

  // A reference has nothing to take over itself. Visiting its direct children is enough to go
  // deeper, because each child visits its own reference first.
  bool VisitReference(const KIVISpecAttrAccess_var& reference) {
    for (const KIVBaseUnknown_var& child :
         TakeList(reference->ListValues(kPrdKeys.ASMPRODUCT_Component, "KIVIProduct"))) {
      VisitUnlessDone(child);
    }
    return true;
  }

  bool VisitInstance(const KIVISpecObject_var& instance, bool force) {
    const KIVISpecObject_var reference = instance->GetReference();
    const KIVIProduct_var madeFrom(reference);
    if (!madeFrom) return false;
    // Must come first, or the instance would copy values that its reference is still about to
    // replace.
    VisitUnlessDone(madeFrom);

    // An instance in step gets the light update, which also puts it on the list for publications.
    // One that is behind or forced but does not support KIVIPrdSynchronization gets neither
    // update, though its extensions are still synchronized and it counts as done.
    if (!force && !IsOutOfStep(instance, reference)) {
      SynchronizeLightly(instance, reference);
      m_synchronized.Append(instance);
    } else if (const KIVIPrdSynchronization_var lists{instance}) {
      SynchronizeFully(lists);
      m_synchronized.Append(instance);
      FollowDrivenActivation(instance);
    }
    SynchronizeExtensions(instance);
    return true;
  }

  KIVListValKIVBaseUnknown_var m_underWay;  ///< Being visited; as many as the structure is deep.
  // Filled by VisitInstance and emptied by TakeSynchronized.
  KIVListValKIVBaseUnknown_var m_synchronized;
  std::unordered_set<KIVIProduct_var> m_expanded;
};

void Repair(const KIVIProduct_var& product) {
  PrdRepairComponents(product);
  if (KIVPrdNewVisuMode()) PrdRepairBagOfReps(product);
  (void)PrdRepairConnectors(product);  // fails when there is nothing to repair
}

}  // namespace

void PrdSynchroDocumentOnOpen(KIVAsmDocumentCalls* document) {
  const KIVDocument_var opened(document);
  const KIVIContainer_var container = opened ? opened->GetRootContainer("KIVIContainer") : nullptr;
  if (!container) return;

  // While synchronization is off, GetReference is called for its effect alone and its result is
  // dropped. The document is not marked, so a later call with synchronization on still does the
  // work.
  if (!KIVPrdPrivateServices::IsSynchroOn()) {
    for (const KIVISpecObject_var product : container->ListMembersHere("KIVIProduct")) {
      product->GetReference();
    }
  } else if (!document->GetStatus()) {
    PrdSynchroProductList(container->ListMembersHere("KIVIProduct"), 1);
    document->SetStatus(1);
  }
}

int PrdSynchroProductList(const KIVListValKIVBaseUnknown_var& products, unsigned char) {
  const bool repairs = PrdRepairsOnOpen();
  // One walk serves the whole list, so the publications of all products wait until the last one
  // has been visited.
  Walk walk;
  for (const KIVIProduct_var product : products) {
    walk.VisitUnlessDone(product);
    // Runs after the visit, and also for products that were marked as done before.
    if (repairs && product) Repair(product);
  }
  walk.SynchronizePublications();
  return 0;
}

void PrdSynchroProductAndInstances(const KIVIProduct_var& product, KIVISpecObject_var&,
                                   unsigned char allChildren, unsigned char force) {
  if (!product) return;
  // Shared by the product and all its instances, so that structure they have in common is expanded
  // once.
  Walk walk;
  const auto synchronize = [&](const KIVIProduct_var& each) {
    walk.VisitUnlessDone(each, force);
    if (allChildren) walk.VisitAllBelow(each, force);
    walk.SynchronizePublications();
  };

  // The product goes first, so that its instances copy from an updated state.
  synchronize(product);
  // Only instances with data of their own are synchronized. A view can make a million other copies,
  // which always show what their reference has.
  const std::unique_ptr<KIVSpecIterator> instances(
      KIVSpecListAllConcreteInstances(KIVISpecObject_var(product)));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) synchronize(instance);
}

void PrdSynchroProduct(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                       KIVListValKIVBaseUnknown_var& synchronised, unsigned char force) {
  // The walk keeps its own list of products under way; `visited` is read and not changed.
  // Publications are left to the caller, who gets the instances in `synchronised`.
  Walk walk(visited);
  walk.Visit(product, force);
  synchronised.Append(walk.TakeSynchronized());
}

void PrdSynchroBagsOfReps(const KIVISpecObject_var& instance) {
  if (!instance || !kPrdKeys.ASMPRODUCT_BagRepsList) return;
  // The list of bags must be right before the bags themselves are handled. In each existing bag,
  // the representations and the default one are then reset to those of the reference, even where
  // the instance had its own.
  SynchronizeKeys(instance, {kPrdKeys.ASMPRODUCT_BagRepsList});
  for (const KIVISpecObject_var& bag :
       KIVSpecCopies::ListExisting(instance, kPrdKeys.ASMPRODUCT_BagRepsList)) {
    SynchronizeKeys(bag, {kPrdKeys.PRDBAGREP_Reps, kPrdKeys.PRDBAGREP_DftRep}, kResetOwnValues);
  }
}

int PrdSynchroPublications(const KIVIProduct_var& product) {
  KIVISpecAttrKey* const target = kPrdKeys.PUBLISHING_Pointage;
  // Goes through existing copies; a publication without one has no target of its own to correct.
  for (const KIVISpecObject_var& copy :
       KIVSpecCopies::ListExisting(product, kPrdKeys.ASMPRODUCT_PubConnectors)) {
    const KIVISpecAttrAccess_var original = copy->GetReference();
    if (!original || !original->HasValue(target)) continue;  // the copy's own target stays
    // Limits the synchronization to this one attribute, so that other values of the copy are not
    // touched.
    const KIVListValKIVISpecAttribute_var pointers{copy->GetAttribute("_Pointage")};
    (void)KIVSpecSmartSynchro(copy, nullptr, 1, &pointers, 1, -1);
  }
  return 0;
}
