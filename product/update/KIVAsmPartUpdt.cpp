#include <exception>
#include <optional>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecSynchronize.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdInstantiationScope.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdVersioningServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/PrdReadSetting.h"
#include "product/update/KIVPrdLightUpdate.h"
#include "product/update/KIVPrdUpdateInputs.h"
#include "product/update/KIVPrdUpdateListener.h"
#include "product/update/KIVPrdUpdatePrereqsServices.h"
#include "product/update/PrdPlacement.h"
#include "product/update/PrdShapeUpdates.h"
#include "product/update/PrdUpdateProviders.h"

namespace {

/// The setting "UpdDepth": whether an update also updates references and shapes. Each update of a
/// reference reads it; updates of instances use the last value.
struct UpdateDepth {
  int value = 1;

  static bool IsDeep() { return KIVSessionState<UpdateDepth>().value > 0; }

  static void Read() {
    int& depth = KIVSessionState<UpdateDepth>().value;
    depth = PrdReadSetting("Assembly", "UpdDepth", depth);
  }
};

/// Tells the update listener which references an update includes (GetUpdateScope), for as long as
/// this object lives. Inside another update it changes nothing, but an exception ends the scope at
/// any level.
class UpdateScope {
 public:
  explicit UpdateScope(const KIVIProduct_var& product)
      : m_isOutermost(m_listener->GetUpdateScope(product)) {}
  ~UpdateScope() {
    if (m_isOutermost || std::uncaught_exceptions() > m_errors) m_listener->CleanUpdateScope();
  }

  bool IsOutermost() const { return m_isOutermost; }

  /// Updates what the product depends on, before the outermost update itself.
  void UpdatePrerequisites(const KIVIProduct_var& product, const KIVBaseUnknown_var& domain) {
    if (!m_isOutermost) return;
    const HRESULT result = KIVPrdUpdatePrereqsServices::KIVPrdUpdatePrereqs(product, domain);
    if (FAILED(result)) m_reason.emplace();
  }
  /// Whether some of that could not be updated, which is no reason to leave the product itself out
  /// of date. The reason is pending once the scope has ended.
  bool HasLeftOut() const { return m_reason.has_value(); }

  KIVPrdUpdateListener* Listener() const { return m_listener; }

 private:
  const KIVPrdUpdateListener_var m_listener =
      KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
  const bool m_isOutermost;
  const int m_errors = std::uncaught_exceptions();
  std::optional<KIVLastErrorScope> m_reason;
};

bool IsProductDocument(const KIVDocument* document) {
  static const KIVMetaClass* const kProductDocument = KIVMetaClass::Find("KIVProduct");
  return document && document->IsAKindOf(kProductDocument);
}

void RefuseShapeOfProductDocument(const KIVISpecObject_var& shape, const KIVIProduct_var& product) {
  KIVDocument* const document = PrdDocumentOf(shape);
  if (!IsProductDocument(document)) return;
  const auto error = PrdNewError<KIVInputError>(
      "ProductERR_8590", {product->GetPartNumber(), shape->GetName(), document->StorageName()});
  error->SetInformationOnErrorType(KIVErrorTypeWarning);
  error->raise();
}

void AnnounceUpdatedShape(const KIVISpecObject_var& shape) {
  DispatchCallbacks(KIVPrdGetRootEventDispatcher(),
                    KIVNew<KIVAsmShapeRepUpdatedNotification>(nullptr, shape));
}

/// Whether the reference is up to date, if the component goes out of date with it. A component that
/// was first asked after a change of its reference has no mark of that. In a rigid assembly, a
/// component shows the state of the stored one.
bool ShowsWhatIsUpToDate(KIVISpecObject* component) {
  const KIVPrdUpdateInputs_var inputs = KIVPrdUpdateInputs::Of(component);
  if (inputs->IsFollowing()) return KIVPrdLightUpdate::IsItselfUpToDate(inputs->Reference());
  const KIVISpecObject_var stored =
      KIVSpecCopies::IsCopy(component) ? component->GetReference() : nullptr;
  return !stored || (ShowsWhatIsUpToDate(stored) && KIVPrdLightUpdate::IsItselfUpToDate(stored));
}

/// Updates the annotation sets of the product. They belong to another application, which adds an
/// attribute for them to the product.
void UpdateAnnotationSets(const KIVISpecAttrAccess_var& product) {
  for (const KIVISpecObject_var set :
       TakeList(product->ListValues(product->GetAttrKey("TPSSets"), "KIVISpecObject"))) {
    set->Update();
  }
}

}  // namespace

/// A product as a feature: how it is instantiated, removed, synchronized and updated. Walks through
/// an assembly ask each product for it, so this class holds no data; the inputs of the update are
/// in KIVPrdUpdateInputs.
class KIVAsmPartUpdt final : public KIVSpecObjectExt, public KIVISpecSynchronize {
  KIV_CLASS(KIVAsmPartUpdt)

 public:
  KIVISpecObject_var Instanciate(const KIVUnicodeString& name, const KIVIContainer_var& container,
                                 int) override {
    const KIVIProduct_var product(this);
    const KIVError_var objection =
        container ? PrdObjectionToPlacement(product, PrdDocumentOf(container)) : nullptr;
    if (objection) objection->raise();
    const KIVISpecObject_var instance = KIVSpecObjectExt::Instanciate(name, container, 1);
    if (!instance) return nullptr;

    if (!KIVPrdDevelFlags::NewGraphicProperties()) {
      const KIVPrdInstantiationScope scope;
      (void)KIVPrdServices::PrdCopyVolatileData(product, KIVIProduct_var(instance), 0, 1);
    }
    if (const KIVIPDMLog_var log = PrdDocumentOf(instance)) {
      (void)log->LogCreation(instance.GetComponent());
    }
    return instance;
  }

  HRESULT RemoveComponent(KIVISpecObject* owned, int mode) override {
    // Remove the connectors first, while their product is complete.
    if (mode == 0 && KIVPrdDevelFlags::ReorderCtorRemoval() && owned &&
        owned->GetFather() == this) {
      const KIVISpecAttrAccess_var attributes(owned);
      KIVISpecAttrKey* const connectors = kPrdKeys.ASMPRODUCT_Connectors;
      if (attributes->HasValue(connectors)) {
        if (const HRESULT result = attributes->Unset(connectors); FAILED(result)) return result;
      }
    }
    return KIVSpecObjectExt::RemoveComponent(owned, mode);
  }

  /// All removals of a product go to KIVAsmPartLifeCycleExt.
  void remove(int mode) override { LifeCycleObject_var(this)->remove(mode); }

  int Update(const KIVBaseUnknown_var& domain) override {
    const KIVIProduct_var product(this);
    UpdateScope scope(product);
    const KIVPrdUpdateInputs_var inputs = KIVPrdUpdateInputs::Of(product);
    const int result = SUCCEEDED(product->IsReference()) ? ReferenceUpdate(scope, *inputs, domain)
                                                         : InstanceUpdate(scope, *inputs, domain);
    return result != 0 ? result : scope.HasLeftOut();
  }

  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override {
    const unsigned char isUpToDate =
        ShowsWhatIsUpToDate(this) && KIVSpecObjectExt::IsUpToDate(domain);
    PrdForEachUpdateProvider(this, [&](auto& provider) { provider->IsUpToDate(this, domain); });
    return isUpToDate;
  }

  HRESULT OnBeforeSynchronize() override {
    if (KIVPSCmdAvailabilityService::IsPlixoredConnected() == 1) {
      KIVPSPlixorServices::SetSynchroStatusForPDM(1);
    }
    return S_OK;
  }

  HRESULT OnAfterSynchronize() override {
    KIVPSPlixorServices::SetSynchroStatusForPDM(0);
    return S_OK;
  }

 private:
  int InstanceUpdate(UpdateScope& scope, const KIVPrdUpdateInputs& inputs,
                     const KIVBaseUnknown_var& domain) {
    scope.UpdatePrerequisites(this, domain);

    if (const KIVISpecObject_var reference = inputs.Reference()) {
      if (!UpdateDepth::IsDeep()) {
        if (!reference->IsUpToDate()) return 0;  // this instance stays out of date too
      } else if (inputs.IsFollowing() && !reference->IsUpToDate(domain)) {
        if (const int result = reference->Update(domain)) return result;
      }
    }
    // A component of a rigid assembly shows the state of the stored component, which is updated
    // here.
    if (!inputs.IsFollowing() && KIVSpecCopies::IsCopy(KIVISpecObject_var(this))) {
      const KIVISpecObject_var element = GetReference();
      if (const int result = element ? element->Update(domain) : 0) return result;
    }
    return KIVSpecObjectExt::Update(domain);
  }

  int ReferenceUpdate(UpdateScope& scope, const KIVPrdUpdateInputs& inputs,
                      const KIVBaseUnknown_var& domain) {
    const KIVIProduct_var product(this);
    UpdateDepth::Read();

    // Components are updated before the constraints on them. With the setting "UpdDepth" at 0,
    // CleanUpdateScope empties the scope, so that UpdatePrerequisites updates no component.
    const KIVISpecObject_var geometry = product->GetDiscipline("ASMGEOMETRY", 0);
    if (scope.IsOutermost() && geometry && !UpdateDepth::IsDeep()) {
      scope.Listener()->CleanUpdateScope();
    }
    scope.UpdatePrerequisites(product, domain);
    if (const int result = geometry ? geometry->Update(domain) : 0) return result;
    KIVUpdateKnowledgeSolver::Send(this);

    const PrdShapesOutcome shapes = PrdUpdateShapes(inputs.Shapes(), product, domain);
    if (shapes.abort) return *shapes.abort;

    int result = 0;
    if (shapes.areUpToDate) {
      result = KIVSpecObjectExt::Update(domain);
      if (!KIVPrdDevelFlags::DeactivatePSLightUpdate()) {
        scope.Listener()->UnlockRefForUpdate(product);
      }
    }
    PrdForEachUpdateProvider(this, [&](auto& provider) { provider->Update(this, domain); });
    UpdateAnnotationSets(this);
    return result;
  }
};

KIV_DEFINE_CLASS(KIVAsmPartUpdt, KIVSpecObjectExt, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVISpecObject, KIVAsmPartUpdt)
KIV_TIE(KIVISpecSynchronize, KIVAsmPartUpdt)

KIVError_var PrdObjectionToPlacement(const KIVIProduct_var& product, const KIVDocument* document) {
  const KIVDocument* const from = PrdDocumentOf(product);
  if (from == document || !IsProductDocument(from) || !IsProductDocument(document) ||
      FAILED(product->IsReference()) || KIVPrdIsItARootProduct(product)) {
    return nullptr;
  }
  if (KIVPrdDevelFlags::IsLOQAcceptAddInProductFileEnabled()) {
    return PrdNewError<KIVInputError>("ProductERR_2981");
  }
  return KIVNew<KIVInputError>("ProductERR_411159", "KIVProductError");
}

// Takes a copy of the list, since updating a shape can change the inputs of the product.
PrdShapesOutcome PrdUpdateShapes(KIVListValKIVISpecObject_var shapes,
                                 const KIVIProduct_var& product, const KIVBaseUnknown_var& domain) {
  PrdShapesOutcome outcome;
  for (const KIVISpecObject_var& shape : shapes) {
    if (shape->IsUpToDate(domain)) continue;
    if (!UpdateDepth::IsDeep()) return {false, std::nullopt};
    RefuseShapeOfProductDocument(shape, product);

    int result = 0;
    try {
      result = shape->Update(domain);
    } catch (const KIVThrownError&) {
      AnnounceUpdatedShape(shape);
      if (!KIVPrdVersioningServices::IsRecordGE(2)) throw;
      return {.abort = 0};  // as older versions did, so that a recorded session runs on
    }
    if (!shape->IsUpToDate()) outcome.areUpToDate = false;

    AnnounceUpdatedShape(shape);
    if (const KIVIModelEvents_var events{shape}) {
      events->Dispatch(KIVModify(shape, IID_KIVBaseUnknown));
    }
    if (result != 0) return {.abort = result};
  }
  return outcome;
}
