// The position of a product, and rigid and flexible assemblies. A position is "_Position" of the
// product's main bag. A copy has the position of the component that it copies, until it gets one of
// its own. An instance whose copies have their own positions is flexible.

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIModifiedBySynchro.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelAudience.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIInitialPositionManager.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdScenes.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdWalks.h"
#include "product/object/KIVInitialPosition.h"
#include "product/object/KIVSetPositionForOpen.h"

namespace {

constexpr int kCoefficients = KIVMathTransformation::kCoefficients;

/// The attribute that holds a product's position. A product of older data may have none. Most
/// places on view only show the position of the component that they copy. Reading that gives them
/// no bag.
class StoredPosition {
 public:
  explicit StoredPosition(const KIVIProduct_var& product) : m_product(product) { Find(); }

  explicit operator bool() const { return m_bag != nullptr; }

  /// The stored position. The identity when it is not stored as twelve numbers, or when it was set
  /// on the reference itself (ComesFromReference).
  KIVMathTransformation Read() const {
    double coefficients[kCoefficients];
    const int count = m_bag ? m_bag->GetDoubles(m_key, coefficients, kCoefficients) : 0;
    const bool isPlaced = count == kCoefficients && !ComesFromReference();
    return isPlaced ? KIVMathTransformation(coefficients) : KIVMathTransformation();
  }

  /// A component that has never been moved uses the bag of its reference. While the reference is
  /// not loaded, the component gets a bag of its own.
  HRESULT Write(const KIVMathTransformation& position) {
    if (!m_bag && !m_product->GetReferenceProduct()) {
      GetBagRepFeature(m_product, KIVRep3D, 1, /*create=*/1, 0);
      Find();
    }
    if (!m_bag) return E_FAIL;
    double coefficients[kCoefficients], present[kCoefficients];
    position.GetCoef(coefficients);
    if (m_bag->GetDoubles(m_key, present, kCoefficients) == kCoefficients &&
        std::ranges::equal(coefficients, present) && IsLocal()) {
      return S_OK;  // nothing goes out of date
    }
    const KIVISpecAttrAccess_var own = OwnBag();
    const HRESULT result = own->SetDoubleList(m_key, coefficients, kCoefficients);
    if (FAILED(result)) return result;
    KIVSpecUpdateAnew(KIVISpecObject_var(own));  // marks all objects that use the position as input
    return S_OK;
  }

  bool IsLocal() const { return HasOwnBag() && KIVSpecIsLocalValue(m_bag, m_key) == S_OK; }

  void Reset() const { KIVISpecObject_var(OwnBag())->Reset(); }

 private:
  void Find() { (void)KIVPrdModelServices::GetPositionToRead(m_product, m_bag, m_key); }

  bool HasOwnBag() const {
    return m_bag && KIVSpecStructure::FatherOf(m_bag) == m_product.GetComponent();
  }
  KIVISpecAttrAccess_var OwnBag() const {
    return HasOwnBag() ? m_bag : KIVISpecAttrAccess_var(PrdMainBagFeatureOf(m_product));
  }

  /// Whether the position was set on the reference itself, in its own window. Such a position does
  /// not move the components that are made from the reference.
  bool ComesFromReference() const {
    if (IsLocal()) return false;
    KIVISpecObject_var bag(m_bag);
    while (bag && KIVSpecIsLocalValue(bag, m_key) != S_OK) bag = bag->GetReference();
    const KIVISpecObject_var owner = bag ? bag->GetFather() : nullptr;
    return owner && !owner->GetFather();
  }

  const KIVIProduct_var m_product;
  KIVISpecAttrAccess_var m_bag;  ///< The one to read (PrdMainBagToRead).
  KIVISpecAttrKey_var m_key;
};

/// Converts `position` to the axes of `frame`. Both are given in the same axes.
HRESULT InAxesOf(const KIVMathTransformation& frame, KIVMathTransformation& position) {
  KIVMathTransformation inverse;
  if (FAILED(frame.Inverse(inverse))) return E_FAIL;
  position = inverse * position;
  return S_OK;
}

/// Makes the matrix a pure rotation. False when that is impossible: it is singular, or holds values
/// that are not numbers.
bool MakeIsometry(KIVMathTransformation& position) {
  double coefficients[kCoefficients];
  position.GetCoef(coefficients);
  if (!std::ranges::all_of(coefficients, [](double each) { return std::isfinite(each); })) {
    return false;
  }
  KIVMath3x3Matrix matrix, nearest;
  position.GetMatrix(matrix);
  if (matrix.IsIsometry()) return true;
  if (matrix.MakeIsometry(nearest) != 1) return false;
  position.SetMatrix(nearest);
  return true;
}

void AnnounceMove(const KIVIProduct_var& product, const KIVMathTransformation& position) {
  if (!product->Answers<KIVIModelEvents>()) return;
  const auto moved = KIVNew<KIVPrdMovedNotification>(product.Get(), position);
  // When nobody listens to model events, this makes no KIVIModelEvents extension for the product.
  if (KIVModelAudience > 0) KIVIModelEvents_var(product)->Dispatch(*moved);
  KIVPrdGetRootEventDispatcher()->SetCurrentNotification(moved, PrdForThisProduct);
}

bool IsInProcess(const KIVBaseUnknown* product) {
  const KIVDocument* const document = PrdDocumentOf(product);
  return document && document->IsAKindOf("KIVProcess");
}

bool IsFlexible(const KIVIBlockMovable_var& product) { return product && product->IsSoft(); }

/// The product that a connector of `product` moves with: `product` itself when it is flexible,
/// otherwise the outermost rigid assembly around it.
KIVIProduct_var RigidBlockOf(KIVIProduct_var product) {
  if (!product || IsFlexible(product)) return product;
  for (auto father = product->GetFatherProduct(); father && !IsFlexible(father);
       father = father->GetFatherProduct()) {
    product = father;
  }
  return product;
}

}  // namespace

class KIVAsmPartMovableExt final : public KIVIMovable,
                                   public KIVIBlockMovable,
                                   public KIVInitialPosition {
  KIV_CLASS(KIVAsmPartMovableExt)

 public:
  KIVMathTransformation GetPosition(const KIVIMovable_var& relativeTo, const KIVRepMode&,
                                    unsigned char) override {
    const KIVIProduct_var frame(relativeTo);
    if (!frame || frame == Product()->GetFatherProduct()) return LocalPosition();

    KIVMathTransformation ofFrame, position;
    (void)relativeTo->GetAbsPosition(ofFrame);
    (void)GetAbsPosition(position);
    return SUCCEEDED(InAxesOf(ofFrame, position)) ? position : KIVMathTransformation();
  }

  HRESULT GetAbsPosition(KIVMathTransformation& position) override {
    position = LocalPosition();
    for (auto father = Product()->GetFatherProduct(); father; father = father->GetFatherProduct()) {
      position = KIVIMovable_var(father)->GetPosition(nullptr) * position;
    }
    return S_OK;
  }

  HRESULT SetPosition(const KIVMathTransformation& position, const KIVIMovable_var& relativeTo,
                      const KIVRepMode&, unsigned char) override {
    const KIVIProduct_var product = Product();
    if (product->IsNull()) return PrdRefuse("ProductERR_832");
    ComputeRights();
    static const KIVUnicodeString kCommand = "Position";
    if (const HRESULT check = PrdCheckCommand(product, kCommand); FAILED(check)) return check;

    KIVMathTransformation local = position;
    if (relativeTo) {
      const KIVIMovable_var father = product->GetFatherProduct();
      if (!father || FAILED(InAxesOf(father->GetPosition(relativeTo), local))) {
        return PrdFailure();
      }
    }
    if (!MakeIsometry(local)) {
      return PrdRefuseNaming(product, "ProductERR_833", E_INVALIDARG);
    }
    RecordInitialPosition();

    const KIVITransientModel_var scene = SceneOf(GetImpl());
    const bool isStored = !scene || FAILED(scene->SetPosition(GetImpl(), local));
    if (isStored) {
      StoredPosition stored(product);
      const bool wasLocal = stored.IsLocal();
      if (const HRESULT result = stored.Write(local); FAILED(result)) return result;
      if (!wasLocal) PrdRedrawLook(KIVSpecStructure::FatherOf(this));  // it has become flexible
    }
    AnnounceToAllInstances(local, /*log=*/isStored && m_logsMoves);
    return S_OK;
  }

  HRESULT SetAbsPosition(const KIVMathTransformation& position) override {
    const KIVIProduct_var product = Product();
    const KIVIMovable_var father = product->GetFatherProduct();
    if (!father) return SetPosition(position, nullptr, KIVRep3D, 1);

    // A scene stores a place for each component, also inside an inactive assembly. So the component
    // itself is moved there, and not the same component in the father's reference.
    KIVIProduct_var target;
    if (SceneOf(GetImpl()) ||
        FAILED(KIVPrdModelServices::GetRightMovableProduct(product, target.Out()))) {
      target = product;
    }
    KIVMathTransformation ofFather, local = position;
    if (const HRESULT result = father->GetAbsPosition(ofFather); FAILED(result)) return result;
    if (FAILED(InAxesOf(ofFather, local))) return E_FAIL;
    return KIVIMovable_var(target)->SetPosition(local, nullptr);
  }

  HRESULT ApplyTransformation(const KIVMathTransformation& transformation,
                              const KIVIMovable_var& relativeTo, const KIVRepMode& mode,
                              unsigned char flag) override {
    return SetPosition(transformation * GetPosition(relativeTo, mode, flag), relativeTo, mode,
                       flag);
  }

  void MakeSoft(KIVIProduct*) override {
    if (!IsLocal()) {  // a component that may not be moved stays without a position of its own
      const KIVScopedValue<bool> noLog(m_logsMoves, false);
      (void)KIVSetPositionForOpen::SetPositionForOpen(KIVIMovable_var(this), LocalPosition(),
                                                      nullptr);
    }
    PrdFindUpdateInputsAgain(this);
  }

  void MakeRigid(KIVIProduct*) override {
    // only a copy can give up its own position and inherit one again
    if (!KIVSpecCopies::IsCopy(KIVISpecObject_var(this))) return;
    if (IsSoft()) RecordSwitch();
    if (const StoredPosition stored{Product()}) {
      stored.Reset();
      PrdRedrawLook(Product()->GetFatherProduct());  // the father may have become rigid
      AnnounceToAllInstances(LocalPosition(), /*log=*/false);
    }
    PrdFindUpdateInputsAgain(this);
  }

  unsigned char IsLocal() override {
    return SceneOf(GetImpl()) || StoredPosition(Product()).IsLocal();
  }

  // Whether components have positions of their own is asked each time, since an undo can change it.
  unsigned char IsSoft() override {
    if (SUCCEEDED(Product()->IsReference())) return m_isSoft = false;
    if (m_isSoft) return true;
    if (SceneOf(GetImpl())) return HasActiveComponent();
    for (const KIVIBlockMovable_var component :
         KIVSpecCopies::ListStored(this, kPrdKeys.ASMPRODUCT_Component)) {
      if (component->IsLocal()) return true;
    }
    return m_isSoft = FollowsFatherInProcess() && HasActiveComponent();
  }

  void MakeSoftAssembly(KIVIProduct* constrained) override {
    if (SceneOf(GetImpl())) return;
    LoadComponents();
    // The inactive components too: the user who activates one finds it as flexible as the others.
    const auto children = PrdAllComponentsOf(this, "KIVIProduct");
    if (!children.IsEmpty()) {  // an assembly without components stays rigid
      RecordSwitch();
      MakeChildrenSoft(children);
    }
    if (constrained) {
      (void)KIVPrdRealPrivateServices::RecursivelyWarnAllConstraintsThatAssemblyHasBeenMadeSoft(
          constrained, constrained);
    }
  }

  void MakeRigidAssembly(KIVIProduct*) override {
    if (SceneOf(GetImpl())) return;
    LoadComponents();
    const KIVIProduct_var product = Product();
    if (!product->GetReferenceProduct()) return;
    KIVSpecCopies::ResetUnseen(KIVISpecObject_var(this), kPrdKeys.ASMPRODUCT_Component,
                               kPrdKeys.PRDBAGREP_Position);
    if (KIVISpecAttrAccess_var(this)->GetListSize(kPrdKeys.ASMPRODUCT_Component) == 0) return;
    const KIVListValKIVBaseUnknown_var below =
        PrdListPresentBelow(product, /*includeInactive=*/true);

    // What each connector moves with (RigidBlockOf) must be found while the assembly is flexible.
    std::vector<std::pair<KIVIConnector_var, KIVIProduct_var>> connectors;
    const auto collectConnectors = [&](const KIVIProduct_var& owner) {
      for (const KIVIConnector_var connector : PrdListConnectorsOfBothKinds(owner)) {
        if (!connector) continue;
        connectors.emplace_back(connector, RigidBlockOf(connector->GiveAssociatedConnectable()));
      }
    };
    for (int i = below.Size(); i >= 1; --i) collectConnectors(below[i]);
    collectConnectors(product);

    if (IsSoft()) RecordSwitch();
    for (int i = below.Size(); i >= 1; --i) {
      const KIVIBlockMovable_var component(below[i]);
      if (!component || !component->IsLocal()) continue;
      const KIVIProduct_var father = KIVIProduct_var(component)->GetFatherProduct();
      if (SUCCEEDED(father->IsReference())) continue;  // the design's own positions stay
      component->MakeRigid(nullptr);
      KIVIBlockMovable_var(father)->SetSoft(false);
    }
    // Whether a component goes out of date with its reference depends on whether its father is
    // flexible. So each product finds its inputs again only after all of them have become rigid.
    for (const KIVBaseUnknown_var& component : below) PrdFindUpdateInputsAgain(component);
    PrdFindUpdateInputsAgain(this);
    for (const auto& [connector, block] : connectors) {
      if (const KIVICstChanged_var user{connector}) user->OnRigidState(connector, block);
    }
  }

  void SetSoft(unsigned char soft) override { m_isSoft = soft; }

  void PropagatePosition() override {
    LoadComponents();
    const KIVIProduct_var product = Product();
    const KIVIProduct_var reference = product->GetReferenceProduct();
    const auto children = PrdAllComponentsOf(this, "KIVIProduct");
    for (int i = children.Size(); i >= 1; --i) {
      const KIVIBlockMovable_var block(children[i]);
      if (block->IsSoft()) block->PropagatePosition();
      const KIVIMovable_var original = KIVIProduct_var::Adopt(block->FindFirstInstance(reference));
      if (!original) continue;

      const KIVMathTransformation position = KIVIMovable_var(block)->GetPosition(nullptr);
      KIVMathTransformation difference = original->GetPosition(nullptr);
      if (SUCCEEDED(InAxesOf(position, difference)) && difference.IsIdentity()) continue;
      (void)original->SetPosition(position, nullptr);  // a refusal is shown to the user
    }
  }

  KIVIProduct* FindFirstInstance(KIVIProduct* reference) override {
    if (!reference || FAILED(reference->IsReference())) return nullptr;
    for (KIVISpecObject_var feature(this); feature; feature = feature->GetReference()) {
      const KIVISpecObject_var father = feature->GetFather();
      if (!father) break;
      if (father == reference) return KIVIProduct_var(feature).Detach();
    }
    return nullptr;
  }

  /// How freely this product may be moved: 2 without a father; 0 for a copy in a tree that has a
  /// reference at its top; otherwise 1. Computed once. SetPosition does not depend on it.
  int ComputeRights() {
    if (m_rights >= 0) return m_rights;
    const KIVIProduct_var father = KIVSpecStructure::FatherOf(this);
    if (!father) return m_rights = 2;
    if (SUCCEEDED(father->IsReference())) return m_rights = 1;
    return m_rights = SUCCEEDED(PrdTopOf(father)->IsReference()) ? 0 : 1;
  }

 private:
  KIVIProduct_var Product() { return KIVIProduct_var(this); }

  /// The position relative to the father: the one that the scene has given the product, otherwise
  /// the stored one.
  KIVMathTransformation LocalPosition() {
    if (const KIVITransientModel_var scene = SceneOf(GetImpl())) {
      KIVMathTransformation position;
      if (SUCCEEDED(scene->GetPosition(GetImpl(), position))) return position;
    }
    return StoredPosition(Product()).Read();
  }

  void RecordInitialPosition() {
    if (KIVSetPositionForOpen::GetPositionForOpenFlag()) return;
    if (const KIVIInitialPositionManager_var manager{PrdDocumentOf(this)}) {
      (void)manager->RecordInitialPosition(GetImpl());
    }
  }

  /// Tells the listeners of each instance of this component where that instance stands: at
  /// `position` or, when it has a position of its own, there.
  void AnnounceToAllInstances(const KIVMathTransformation& position, bool log) {
    const auto announce = [&](const KIVBaseUnknown_var& instance) {
      const KIVIMovable_var movable(instance);
      if (!movable) return;
      AnnounceMove(instance, instance == this ? position : movable->GetPosition(nullptr));
      if (const KIVIPDMLog_var changes{log ? PrdDocumentOf(instance) : nullptr}) {
        (void)changes->LogModification(instance, PdmPosition, "");
      }
    };
    PrdForEachInstance(KIVISpecObject_var(this), std::cref(announce));
  }

  /// Loads the reference of the assembly, which has the components. Reports an error to the user
  /// when the file is missing.
  void LoadComponents() {
    const KIVIProduct_var product = Product();
    if (KIVPrdIsAProductFromKIVPart(product) || PrdLoadedReferenceOf(product)) return;
    PrdReportError(product, KIVErrorTypeError, "ProductERR_806", {PrdInstanceNameOf(product)});
  }

  bool HasActiveComponent() {
    const KIVISpecAttrAccess_var attributes(this);
    const int count = attributes->GetListSize(kPrdKeys.ASMPRODUCT_Component);
    for (int rank = 1; rank <= count; ++rank) {
      const KIVIPrdGhost_var component =
          attributes->GetSpecObject(kPrdKeys.ASMPRODUCT_Component, rank);
      if (component && component->IsActiveInStructure()) return true;
    }
    return false;
  }

  /// Whether the product is flexible because its father is. A setting wants this in documents of
  /// processes.
  bool FollowsFatherInProcess() {
    if (!IsInProcess(this) || !KIVIsEnvSet("PS_MakeSoftPrd_PPR")) return false;
    const KIVIModifiedBySynchro_var document(PrdDocumentOf(this));
    return document && document->IsModifiedBySynchro() && IsFlexible(Product()->GetFatherProduct());
  }

  void MakeChildrenSoft(const KIVListValKIVBaseUnknown_var& children) {
    if (!IsInProcess(this)) {
      const KIVIProduct_var root = PrdGiveDocRootProduct(PrdDocumentOf(this));
      if (root) root->GetDiscipline(ASMGEOMETRY, /*create=*/1);
    }
    for (const KIVIBlockMovable_var child : children) {
      if (child) child->MakeSoft(nullptr);
    }
    PrdFindUpdateInputsAgain(this);

    const KIVIProduct_var father = KIVISpecObject_var(this)->GetFather();
    const KIVIBlockMovable_var enclosing(father && FAILED(father->IsReference()) ? father
                                                                                 : nullptr);
    if (enclosing && !enclosing->IsSoft()) enclosing->MakeSoftAssembly(nullptr);
  }

  void RecordSwitch() { PrdRecordForUndo<KIVSoftRigidModification>(this, this); }

  signed char m_rights = -1;
  /// Set by SetSoft, or because a process document wants it: the product is flexible even when none
  /// of its components has a position of its own.
  bool m_isSoft = false;
  bool m_logsMoves = true;
};

KIV_DEFINE_CLASS(KIVAsmPartMovableExt, KIVInitialPosition, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIMovable, KIVAsmPartMovableExt)
KIV_TIE(KIVIBlockMovable, KIVAsmPartMovableExt)
