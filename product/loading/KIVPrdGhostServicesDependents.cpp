// Activation together with what depends on a component, also when that is loaded later.

#include <memory>
#include <optional>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIStructureAnalyse.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVUuid.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdGhostServices.h"
#include "product/loading/KIVPrdWorkModeServices.h"
#include "product/model/KIVPrdSettings.h"
#include "product/services/KIVPrdPrivateServices.h"
#include "product/services/PrdRoots.h"

namespace {

// Shared through the session, since separate calls work together: ActivateWithDependents adds to
// the set and GetContextAfterLoad takes from it, while the flags carry an answer to
// DoGetContextAfterActRun.
struct Activations {
  /// Components that a relation activated while their dependents may not have been loaded.
  std::unordered_set<KIVUnicodeString> waitingForLoad;
  // True only during the component's own Activate, not during that of its dependents.
  bool isActivatingComponent = false;
  bool isReactivating = false;
};

Activations& State() { return KIVSessionState<Activations>(); }

void ActivateDependents(const KIVBaseUnknown_var& component) {
  for (const KIVIPrdGhost_var& dependent : KIVPrdGhostServices::ListDependents(component)) {
    (void)dependent->Activate();
  }
}

/// Names a component in a way that outlasts the unloading of documents.
std::optional<KIVUnicodeString> KeyOf(const KIVIProduct_var& component) {
  const KIVIPrdProperties_var properties(component);
  KIVUnicodeString name;
  if (!properties || FAILED(properties->GetInstanceName(name))) return {};

  // Components in different documents can share a name, so the UUID of the father's document is
  // added: "Bolt.1" becomes "Bolt.1/" and the UUID. Without a container or UUID, the bare name is
  // the key.
  const KIVDocument* const document = PrdDocumentOf(component->GetFatherProduct());
  const KIV_var<KIVIUuid> container =
      document ? document->GetRootContainer("KIVIContainer") : nullptr;
  KIVUuid uuid;
  if (!container || FAILED(container->GetUuid(uuid))) return name;
  return name + "/" + uuid.ToString().c_str();
}

// Searches the first instance for relations that point to its activation attribute. A missing
// instance, attribute or list counts as unused.
bool IsUsedByRelation(const KIVIProduct_var& component) {
  const KIVISpecAttrAccess_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(component);
  KIVISpecAttrKey* const key = stored ? stored->GetAttrKey(kPrdActivationAttribute) : nullptr;
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> relations(
      key ? stored->ListPointingObjects("KIVICkeRelationExp", key) : nullptr);
  return relations && !relations->IsEmpty();
}

HRESULT DeactivateWithDependents(const KIVIPrdGhost_var& component) {
  // Only an active component knows its dependents.
  const std::vector<KIVIPrdGhost_var> dependents = KIVPrdGhostServices::ListDependents(component);
  // Dependents follow even if this fails; only the component's own result is returned.
  const HRESULT result = component->Deactivate();
  for (const KIVIPrdGhost_var& dependent : dependents) (void)dependent->Deactivate();
  return result;
}

HRESULT ActivateWithDependents(const KIVIPrdGhost_var& component) {
  const HRESULT result = [&] {
    // The scope ends before ActivateDependents, so RunGetContextAfterActivate sees the flag only
    // for the component itself.
    const KIVScopedValue scope(State().isActivatingComponent, true);
    return component->Activate();
  }();
  ActivateDependents(component);
  // With the cache on, the list just used may lack dependents that are not loaded yet. The key
  // lets GetContextAfterLoad activate them later.
  if (KIVPrdSettings::IsCacheOn() > 0 && IsUsedByRelation(component)) {
    if (const auto key = KeyOf(component)) State().waitingForLoad.insert(*key);
  }
  return result;
}

}  // namespace

std::vector<KIVIPrdGhost_var> KIVPrdGhostServices::ListDependents(
    const KIVBaseUnknown_var& component) {
  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (const KIVIStructureAnalyse_var analysis{component})
    analysis->ListDependents("KIVIPrdGhost", list);
  // The caller owns the list, so it is freed on each return.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> owned(list);
  if (!list) return {};
  std::vector<KIVIPrdGhost_var> dependents(list->begin(), list->end());
  // Objects without the interface convert to null; callers use the entries unchecked.
  std::erase(dependents, nullptr);
  return dependents;
}

HRESULT KIVPrdGhostServices::ChangeComponentActivation(const KIVIPrdGhost_var& component,
                                                       unsigned char deactivate,
                                                       unsigned char withDependents) {
  // The destructor runs after the return value is computed, so the flag lasts through the
  // activation and is cleared on both returns.
  struct EndOfReactivation {
    ~EndOfReactivation() { State().isReactivating = false; }
  } const end;
  if (!withDependents) return deactivate ? component->Deactivate() : component->Activate();
  return deactivate ? DeactivateWithDependents(component) : ActivateWithDependents(component);
}

HRESULT KIVPrdGhostServices::GetComponentActivationParm(const KIVIProduct_var& product,
                                                        KIVICkeParm_var& parameter) {
  const KIVISpecAttrAccess_var attributes(product);
  parameter = attributes
                  ? KIVCke_GetParm(attributes, attributes->GetAttrKey(kPrdActivationAttribute))
                  : nullptr;
  // Fails exactly when the parameter is null, as for a product without attribute access.
  return parameter ? S_OK : E_FAIL;
}

int KIVPrdGhostServices::GetContextAfterLoad(KIVIProduct_var& product) {
  KIVUnicodeString mode;
  if (FAILED(KIVPrdWorkModeServices::CurrentWorkMode(mode, product))) return 0;
  if (mode != kPrdEditMode && mode != kPrdBRepMode) return 0;
  // Erasing makes each entry count once: a second load finds nothing and returns 0. The mode is
  // tested earlier, so a load in another mode leaves the entry waiting. A product without a key
  // goes on.
  if (const auto key = KeyOf(product); key && !State().waitingForLoad.erase(*key)) return 0;

  const KIVScopedValue scope(State().isReactivating, true);
  ActivateDependents(product);
  return 1;
}

// Returns -1 if the reference already has contexts, 1 if dependents were activated, and 0 if there
// was nothing to do.
int KIVPrdGhostServices::CheckContextAfterLoad(KIVIProduct_var& product) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  if (!reference) return 0;
  return reference->GetContextCount() > 0 ? -1 : GetContextAfterLoad(product);
}

void KIVPrdGhostServices::RunGetContextAfterActivate() {
  // Also clears the flag when no component is being activated with its dependents.
  State().isReactivating = State().isActivatingComponent;
}

HRESULT KIVPrdGhostServices::DoGetContextAfterActRun() {
  // S_FALSE passes SUCCEEDED too, so callers must compare with S_OK.
  return State().isReactivating ? S_OK : S_FALSE;
}
