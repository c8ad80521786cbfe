// Removing a component. The feature modeler tells the objects that point at the component or at one
// of its copies.

#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/object/KIVProductExt.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"

namespace {

/// Keeps the documents of a component in session during its removal, which can remove the last link
/// to them.
class ComponentLocks {
 public:
  ComponentLocks(const KIVIProduct_var& reference, KIVDocument* ofFather) {
    if (!reference) return;
    if (KIVDocument* const own = PrdDocumentOf(reference); own != ofFather) Lock(own);
    for (const KIVIProduct_var component : PrdAllComponentsOf(reference)) {
      if (KIVDocument* const below = PrdReferenceDocumentOf(component)) Lock(below);
    }
  }

 private:
  void Lock(KIVDocument* document) { m_locks.try_emplace(document, document); }

  std::unordered_map<KIVDocument*, KIVDocumentLock> m_locks;
};

void DropActivationCallback(const KIVIProduct_var& component) {
  KIVPrdGhostCBManager::RemoveGhostCB(component);
  PrdRecordForUndo<KIVPrdLifeCycleModification>(component, component.Get());
}

void SendRemoveEvent(const KIVIProduct_var& father, const KIVIProduct_var& component) {
  KIVICkeSignature_var signature;
  if (SUCCEEDED(KIVPrdPrivateServices::GetKnowledgeEvent("Remove", signature.Out()))) {
    KIVPrdPrivateServices::SendKnowledgeEvent(father, component, signature);
  }
}

void LogRemovalOfInstances(KIVISpecObject* component) {
  const KIVIPDMLog_var log(PrdDocumentOf(component));
  if (!log) return;
  PrdForEachInstance(component, [&](const KIVBaseUnknown_var& instance) {
    if (KIVPSPlixorServices::IsValidProdPDMLog(instance)) (void)log->LogRemoval(instance);
  });
}

/// Deletes the component from the list of its father's reference. That removes it from all
/// instances.
void Unlist(const KIVIProduct_var& component) {
  const KIVIProduct_var father = component->GetFatherProduct();
  const KIVIProduct_var reference = father ? father->GetReferenceProduct() : nullptr;
  if (!reference) return;

  // An instance that has not been synchronized with its reference can list its components in
  // another order. So the reference is asked for the rank.
  const KIVISpecAttrAccess_var attributes(reference);
  const KIVISpecAttrKey_var& components = kPrdKeys.ASMPRODUCT_Component;
  const KIVBaseUnknown_var stored = component->FindInstance(reference);
  const int rank = attributes->GetPosition(components, stored);
  if (rank == 0) return;
  PrdNoteRemoval(reference, PrdNamed::Component, stored, PrdInstanceNameOf(component));
  (void)attributes->RemoveElement(components, rank);
  int& replaceIndex = KIVProductExt::_CurrentReplaceIndex();
  if (replaceIndex == KIVProductExt::kRankWanted) replaceIndex = rank;
  PrdDeclareListChange(attributes, components);
}

}  // namespace

void KIVProductExt::RemoveProduct(const KIVIProduct_var& child) {
  const KIVIProduct_var component = child;  // `child` may be a handle that the removal ends
  const KIVISpecObject_var feature(component);
  if (!KIVPrdObjectServices::HeIsMyAncestor(feature, KIVISpecObject_var(this))) return;

  DropActivationCallback(component);
  SendRemoveEvent(GetReferenceProduct(), component);
  if (component->IsNull()) return;  // a reaction to the event has removed it
  {
    const KIVIProduct_var reference = component->GetReferenceProduct();
    const ComponentLocks locks(reference, GetDocument());
    if (_CurrentReplaceIndex() != kRankWanted) LogRemovalOfInstances(feature);
    Unlist(component);
    KIVPrdRealPrivateServices::DeleteLocalRef(reference, /*force=*/0);
  }
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdReconnectOrGo);
}
