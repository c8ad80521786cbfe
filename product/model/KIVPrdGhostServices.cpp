// The stored activation of a component. Objects that depend on the component are activated and
// deactivated with it, also when they are loaded later.

#include <optional>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIStructureAnalyse.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVUuid.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

struct Activations {
  /// The names (KeyOf) of components that a formula has activated. Objects that depend on them may
  /// not have been loaded then: GetContextAfterLoad activates these objects later.
  std::unordered_set<KIVUnicodeString> waitingForLoad;
  bool isActivatingComponent = false;
  bool isReactivating = false;
};

Activations& State() { return KIVSessionState<Activations>(); }

using Dependents = std::vector<KIVIPrdGhost_var>;

/// The objects that depend on a component. Empty while the component is inactive.
Dependents ListDependents(const KIVBaseUnknown_var& component) {
  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (const KIVIStructureAnalyse_var analysis{component})
    analysis->ListDependents("KIVIPrdGhost", list);
  const KIVListValKIVBaseUnknown_var listed = TakeList(list);
  Dependents dependents(listed.begin(), listed.end());
  std::erase(dependents, nullptr);
  return dependents;
}

void Switch(const Dependents& dependents, bool activate) {
  for (const KIVIPrdGhost_var& dependent : dependents) {
    if (dependent->IsNull()) continue;
    (void)(activate ? dependent->Activate() : dependent->Deactivate());
  }
}

/// Undo record: objects that depend on a component were activated or deactivated with it. An undo
/// restores stored data, but some of these objects keep their state elsewhere. The component has a
/// record of its own, which redraws it after all data is back.
class DependentsSwitched final : public KIVSpecModification {
 public:
  DependentsSwitched(const Dependents& dependents, bool activated)
      : m_dependents(dependents), m_activated(activated) {}

  void mRedo(int, KIVSetSpec&) override { Switch(m_dependents, m_activated); }
  void mRefuse(KIVSetSpec&) override { Switch(m_dependents, !m_activated); }

 private:
  const Dependents m_dependents;
  const bool m_activated;
};

/// Records only the objects whose state changes. An undo must not touch the others.
void RecordSwitch(const KIVIPrdGhost_var& component, Dependents dependents, bool activate) {
  std::erase_if(dependents, [&](const auto& each) {
    return (each->IsActive() != 0) == activate || each->template Answers<KIVIPrdGhostInSession>();
  });
  if (!dependents.empty()) PrdRecordForUndo<DependentsSwitched>(component, dependents, activate);
}

/// Names a component in a way that outlasts the unloading of documents.
std::optional<KIVUnicodeString> KeyOf(const KIVIProduct_var& component) {
  const KIVIPrdProperties_var properties(component);
  KIVUnicodeString name;
  if (!properties || FAILED(properties->GetInstanceName(name))) return {};

  const KIVDocument* const document = PrdDocumentOf(component->GetFatherProduct());
  const KIV_var<KIVIUuid> container =
      document ? document->GetRootContainer("KIVIContainer") : nullptr;
  KIVUuid uuid;
  if (!container || FAILED(container->GetUuid(uuid))) return name;
  return name + "/" + uuid.ToString().c_str();
}

bool IsUsedByRelation(const KIVIProduct_var& component) {
  const KIVISpecAttrAccess_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(component);
  KIVISpecAttrKey* const key = stored ? stored->GetAttrKey(kPrdActivationAttribute) : nullptr;
  return key && !TakeList(stored->ListPointingObjects("KIVICkeRelationExp", key)).IsEmpty();
}

HRESULT DeactivateWithDependents(const KIVIPrdGhost_var& component) {
  // Only an active component knows its dependents.
  const Dependents dependents = ListDependents(component);
  // Recorded first, so undone last: the component is active again by then.
  RecordSwitch(component, dependents, /*activate=*/false);
  const HRESULT result = component->Deactivate();
  Switch(dependents, /*activate=*/false);
  return result;
}

HRESULT ActivateWithDependents(const KIVIPrdGhost_var& component) {
  const HRESULT result = [&] {
    const KIVScopedValue scope(State().isActivatingComponent, true);
    return component->Activate();
  }();
  const Dependents dependents = ListDependents(component);
  RecordSwitch(component, dependents, /*activate=*/true);
  Switch(dependents, /*activate=*/true);
  if (KIVPrdSettings::IsCacheOn() > 0 && IsUsedByRelation(component)) {
    if (const auto key = KeyOf(component)) State().waitingForLoad.insert(*key);
  }
  return result;
}

/// The attribute with the activation of a product. Null when the product comes from an older
/// catalog and was never deactivated.
KIVISpecAttrKey* StateKey(KIVISpecAttrAccess* product) {
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_ComponentActivationState;
  return product->HasAttribute(key) ? key : product->GetAttrKey(kPrdActivationAttribute);
}

}  // namespace

std::optional<bool> KIVPrdGhostServices::GetStoredState(const KIVBaseUnknown* product) {
  // Each walk asks for the state of every occurrence. Nearly all occurrences store none, which this
  // test finds fast.
  if (KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_ComponentActivationState) == 0) {
    return std::nullopt;
  }
  const KIVISpecAttrAccess_var values(product);
  KIVISpecAttrKey* const key = values ? StateKey(values) : nullptr;
  if (!key || !values->HasValue(key)) return std::nullopt;
  return values->GetBoolean(key) != 0;
}

HRESULT KIVPrdGhostServices::StoreState(const KIVISpecObject_var& product, bool isActive) {
  const KIVISpecAttrAccess_var attributes(product);
  if (!StateKey(attributes)) product->AddAttribute(kPrdActivationAttribute, tk_boolean, KIVAttrIn);
  return attributes->SetBoolean(StateKey(attributes), isActive);
}

bool KIVPrdGhostServices::IsActive(const KIVIProduct_var& product) {
  if (const auto ghost = KIVIPrdGhost_var::Existing(product)) return ghost->IsActive();
  return GetStoredState(product).value_or(true);
}

bool KIVPrdGhostServices::IsActiveInStructure(const KIVBaseUnknown* product) {
  if (const auto ghost = KIVIPrdGhost_var::Existing(product)) return ghost->IsActiveInStructure();
  if (!GetStoredState(product).value_or(true)) return false;
  const KIVBaseUnknown* const father = KIVSpecStructure::FatherOf(product);
  return !father || !father->Answers<KIVIProduct>() || IsActiveInStructure(father);
}

HRESULT KIVPrdGhostServices::ChangeComponentActivation(const KIVIPrdGhost_var& component,
                                                       unsigned char deactivate,
                                                       unsigned char withDependents) {
  struct EndOfReactivation {
    ~EndOfReactivation() { State().isReactivating = false; }
  } const end;
  if (!withDependents) return deactivate ? component->Deactivate() : component->Activate();
  return deactivate ? DeactivateWithDependents(component) : ActivateWithDependents(component);
}

HRESULT KIVPrdGhostServices::GetComponentActivationParm(const KIVIProduct_var& product,
                                                        KIVICkeParm_var& parameter) {
  const KIVIProduct_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  const KIVISpecAttrAccess_var attributes(stored ? stored : product);
  parameter = attributes
                  ? KIVCke_GetParm(attributes, attributes->GetAttrKey(kPrdActivationAttribute))
                  : nullptr;
  return parameter ? S_OK : E_FAIL;
}

int KIVPrdGhostServices::GetContextAfterLoad(KIVIProduct_var& product) {
  KIVUnicodeString mode;
  if (FAILED(KIVPrdWorkModeServices::CurrentWorkMode(mode, product))) return 0;
  if (mode != kPrdEditMode && mode != kPrdBRepMode) return 0;
  if (const auto key = KeyOf(product); key && !State().waitingForLoad.erase(*key)) return 0;

  const KIVScopedValue scope(State().isReactivating, true);
  Switch(ListDependents(product), /*activate=*/true);
  return 1;
}

int KIVPrdGhostServices::CheckContextAfterLoad(KIVIProduct_var& product) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  if (!reference) return 0;
  return reference->GetContextCount() > 0 ? -1 : GetContextAfterLoad(product);
}

void KIVPrdGhostServices::RunGetContextAfterActivate() {
  State().isReactivating = State().isActivatingComponent;
}

HRESULT KIVPrdGhostServices::DoGetContextAfterActRun() {
  return State().isReactivating ? S_OK : S_FALSE;
}
