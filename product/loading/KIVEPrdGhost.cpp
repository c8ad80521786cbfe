// Whether a component is active. This is stored on the component of the father's reference, and its
// copies inherit it. The extension remembers the answer for components that were asked.

#include <memory>
#include <optional>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdGhostModification.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/settings/PrdReadSetting.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

/// Reads the environment variable once, since IsActive needs it for each occurrence.
struct RecomputeSwitch {
  const bool isOn = KIVIsEnvSet("PS_RECOMPUTE_ACTIVATION");
};

/// Whether the child is active in the structure. Makes no extension to find out.
bool IsActiveBelow(const KIVBaseUnknown_var& child, bool isFatherActive) {
  if (const auto ghost = KIVIPrdGhost_var::Existing(child)) return ghost->IsActiveInStructure();
  return isFatherActive && KIVPrdGhostServices::GetStoredState(child).value_or(true);
}

/// The components of a product that answer the interface. Null when there are none. Two files can
/// contain each other when they were edited separately. The component that closes such a ring
/// counts as having no components, so that every walk ends.
std::unique_ptr<Objects> ListComponents(const KIVISpecAttrAccess_var& product, bool isActive,
                                        bool includeInactive, const char* interfaceName) {
  if (KIVSpecCopies::LiesInItsReference(KIVISpecObject_var(product))) return nullptr;
  std::unique_ptr<Objects> children(
      product->ListValues(kPrdKeys.ASMPRODUCT_Component, interfaceName));
  if (!children || includeInactive) return children;
  // This runs for every occurrence in every walk. Mostly no child has a stored or a remembered
  // state, so all are active.
  if (isActive &&
      KIVSpecStructure::AllLack(*children, kPrdKeys.ASMPRODUCT_ComponentActivationState) &&
      !KIVAnyHasMade(*children, *KIVMetaClass::Of<KIVIPrdGhost>())) {
    return children;
  }
  const auto inactive = std::remove_if(children->begin(), children->end(), [&](const auto& child) {
    return !IsActiveBelow(child, isActive);
  });
  for (auto count = children->end() - inactive; count > 0; --count) {
    children->RemovePosition(children->Size());
  }
  return children;
}

void AppendAllComponents(const KIVISpecAttrAccess_var& product, bool isActive, bool includeInactive,
                         const char* interfaceName, Objects*& all) {
  const auto children = ListComponents(product, isActive, includeInactive, interfaceName);
  if (!children || children->IsEmpty()) return;
  for (const KIVBaseUnknown_var& child : *children) {
    AppendAllComponents(child, /*isActive=*/true, includeInactive, interfaceName, all);
  }
  if (!all) all = new Objects(children->Size());
  all->Append(*children);
}

/// Visits the components that exist in memory. A copy that is made later reads its state itself.
template <class Visit>
void ForEachExistingChild(const KIVIProduct_var& product, Visit visit) {
  const auto visitProduct = [&](const KIVIPrdGhostInSession_var& child) {
    if (child && child->Answers<KIVIProduct>()) visit(child);
  };
  if (FAILED(product->IsReference())) {
    for (const auto& copy : KIVSpecCopies::ListExisting(KIVISpecObject_var(product))) {
      visitProduct(copy);
    }
  } else if (const auto children = ListComponents(product, true, true, "KIVIProduct")) {
    for (const auto& child : *children) visitProduct(child);
  }
}

/// Tells the father's views that the product is shown or hidden, then does the same for its active
/// components.
void ShowOrHide(const KIVIProduct_var& product, bool show) {
  const KIVIProductInSession_var father(product->GetFatherProduct());
  if (!father) return;
  KIVNotification_var notification;
  if (show) {
    notification = KIVNew<KIVPrdProductAddedNotification>(father, product);
  } else {
    notification = KIVNew<KIVPrdProductRemovedNotification>(father, product);
  }
  father->ConnectAndVisualize(notification, /*redraw=*/1, /*allInstances=*/0);
  if (const auto view = KIVI3DGeoVisu_var::Existing(product); view && !show) {
    view->ModifyRep(KIVDelete(product));  // the component's own window still shows it
  }

  if (const auto children = ListComponents(product, true, true, "KIVIPrdGhost")) {
    for (const KIVBaseUnknown_var& child : *children) {
      if (KIVIPrdGhost_var(child)->IsActive()) ShowOrHide(child, show);
    }
  }
}

}  // namespace

class KIVEPrdGhost final : public KIVIPrdGhost, public KIVIPrdGhostInSession {
  KIV_CLASS(KIVEPrdGhost)

 public:
  // KIVIPrdGhost

  HRESULT Deactivate() override { return SetState(false); }

  HRESULT Activate() override { return SetState(true); }

  unsigned char IsActiveInStructure() override {
    if (m_inStructure && !m_isProvisional) return *m_inStructure;
    const KIVIPrdGhost_var father(KIVIProduct_var(this)->GetFatherProduct());
    const bool isActive = IsActive() && (!father || father->IsActiveInStructure());
    // Only "active" is remembered. A product that is inactive because of its father is not told
    // when the father becomes active. During an undo or redo nothing is remembered, since a product
    // can be without its father then.
    m_inStructure =
        isActive && m_own && !KIVSpecGetUndoRedoMode() ? std::optional(true) : std::nullopt;
    return isActive;
  }

  unsigned char IsActive() override {
    if (!m_own || m_isProvisional) ReadOwnState();
    return m_own.value_or(true);
  }

  HRESULT ListChildren(unsigned char includeInactive, const char* interfaceName,
                       Objects*& children) override {
    const bool isActive = includeInactive || IsActiveInStructure();
    children = ListComponents(this, isActive, includeInactive, interfaceName).release();
    return children ? S_OK : E_FAIL;
  }

  HRESULT ListAllChildren(unsigned char includeInactive, const char* interfaceName,
                          Objects*& children) override {
    const bool isActive = includeInactive || IsActiveInStructure();
    AppendAllComponents(this, isActive, includeInactive, interfaceName, children);
    return children ? S_OK : E_FAIL;
  }

  // KIVIPrdGhostInSession

  void Visualize(unsigned char added) override {
    const KIVISpecObject_var storing = KIVPrdPrivateServices::PrdGiveFirstInstance(this);
    if (!storing) return;
    KIVSpecIterator* walk = nullptr;
    (void)KIVPrdServicesUI::GetAllVisualizableInstances(storing, walk);
    const std::unique_ptr<KIVSpecIterator> shown(walk);
    for (KIVBaseUnknown_var instance; shown && SUCCEEDED(shown->Next(instance));) {
      ShowOrHide(instance, added);
    }
  }

  void SetActivatedInSession(int value, unsigned char recursive) override {
    m_inStructure = value != 0;
    if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(this)) {
      if (!value || inputs->NeedToFollowItsRef()) inputs->SetFollowingItsRef(value != 0);
    }
    if (!recursive) return;
    ForEachExistingChild(this,
                         [&](auto& child) { child->SetActivatedInSession(value, recursive); });
  }

  // Sets the remembered state. During an undo this comes before the stored value is restored, so
  // the stored value is not read.
  void SetStateCache(int value) override {
    m_own = value < 0 ? std::nullopt : std::optional(value != 0);
    m_isProvisional = false;
  }

  void PropagateInactivation() override {
    if (!IsActive()) return SetActivatedInSession(0, /*recursive=*/1);
    ForEachExistingChild(this, [](auto& child) { child->PropagateInactivation(); });
  }

  // A copy that was unloaded with its assembly, or removed, has missed all changes meanwhile. So it
  // forgets its answers when it is back.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentLive) m_own = m_inStructure = std::nullopt;
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  void ReadOwnState() {
    FindOwnState();
    // An undo under way may restore the stored value only after this call.
    if (KIVSpecGetUndoRedoMode()) m_isProvisional = true;
  }

  void FindOwnState() {
    m_isProvisional = false;
    m_own = KIVPrdGhostServices::GetStoredState(this);
    if (m_own) return;

    // No state is stored, or it is stored in a document that is not loaded.
    const KIVIProduct_var product(this);
    if (!KIVSessionState<RecomputeSwitch>().isOn ||
        IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(this))) {
      m_own = true;
    } else if (KIVPrdIsABrokenProduct(product)) {
      m_own = m_isProvisional = true;
    }
    if (!m_isProvisional && !product->GetReferenceProduct()) {
      m_isProvisional = !KIVPrdIsABrokenProduct(product->GetFatherProduct()) &&
                        PrdReadSetting("SymbolicLinks", "LoadLinkStatus", -1) == 0;
    }
  }

  HRESULT SetState(bool isActive) {
    const KIVISpecObject_var storing = KIVPrdPrivateServices::PrdGiveFirstInstance(this);
    if (!storing) return PrdRefuseNaming(this, "ProductERR_839");
    const bool wasActive = IsActive();
    const HRESULT result = KIVPrdGhostServices::StoreState(storing, isActive);
    KIVPrdGhostServices::ManageFlagSession(this, storing, isActive);

    // Undoing the record would switch the component, which is wrong when its state has not changed.
    // The record is made for the stored component, since this copy can be deleted before the undo.
    if (wasActive != isActive) {
      PrdRecordForUndo<KIVPrdGhostModification>(storing, storing, isActive);
    }
    KIVPrdUpdateNotification update(nullptr);
    DispatchCallbacks(KIVPrdGetRootEventDispatcher(), &update);
    return result;
  }

  std::optional<bool> m_inStructure;
  std::optional<bool> m_own;
  /// m_own may change without notice, by a load or an undo under way. So each call of IsActive
  /// finds it again.
  bool m_isProvisional = false;
};

KIV_DEFINE_CLASS(KIVEPrdGhost, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdGhost, KIVEPrdGhost)
KIV_TIE(KIVIPrdGhostInSession, KIVEPrdGhost)
