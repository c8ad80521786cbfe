/*
 * Finds imported parameters in a tree of sets, rebuilds features after a load, and looks up a
 * document's root container. The functions share no state, and a null argument counts as nothing
 * to do.
 */
#include "platform/knowledge/KIVKweServices.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVIParmPublisher.h"

namespace {

void CollectImported(KIVIParmPublisher& publisher, KIVListValKIVBaseUnknown_var& imported) {
  KIVListValKIVISpecObject_var children;
  publisher.GetDirectChildren("KIVISpecObject", children);
  for (const KIVISpecObject_var& child : children) {
    if (child->Answers<KIVIBreak>()) imported.Append(child);
    // An imported set was listed above before it is entered, so it precedes its own content. Other
    // publishers are not entered.
    if (!child->Answers<KIVICkeParameterSet>() && !child->Answers<KIVICkeLocalSet>()) continue;
    if (const KIVIParmPublisher_var set(child); set) CollectImported(*set.Get(), imported);
  }
}

}  // namespace

HRESULT KIVKweServices::RestoreLiteralForInit(KIVListPtrKIVBaseUnknown* members) {
  if (!members) return S_OK;
  // A member without the interface gives an empty handle and is passed over. Restore reports
  // nothing, so the result is S_OK in each case.
  for (KIVBaseUnknown* const member : *members) {
    if (const KIVIParmRestore_var restorable(member); restorable) restorable->Restore();
  }
  return S_OK;
}

KIVListValKIVBaseUnknown_var* KIVKweServices::ListContextualParameters(
    KIVIParmPublisher* publisher) {
  KIVListValKIVBaseUnknown_var imported;
  if (publisher) CollectImported(*publisher, imported);
  return imported.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(imported));
}

KIVIContainer_var KIVKweServices::GetKweProxyContainer(KIVDocument* document) {
  return document ? document->GetRootContainer("KIVIContainer") : nullptr;
}

void KIVUpdateKnowledgeSolver::Send(KIVISpecObject*) {}
