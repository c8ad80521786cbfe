// Colour, visibility and similar properties. Those of the scene count first, then those of the
// product itself, then those of its references.

#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/visualization/KIVExtIVisProperties.h"
#include "platform/visualization/KIVIAsmGraphicProperties.h"
#include "product/events/KIVPrdInstantiationScope.h"
#include "product/events/PrdAttributeLog.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdScenes.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPSPlixorServicesHWD.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// Decides between two rule sets in this part. The older one stores and reads a property on the
// product alone, apart from scenes, while the newer one also inherits from the reference.
bool UsesOlderProperties() { return !KIVPrdDevelFlags::NewGraphicProperties(); }

// Condition of the tie of KIVIAsmGraphicProperties below. With the newer properties that interface
// is not answered, so PushDownShow finds none and leaves the components alone.
int AnswersOlderProperties(KIVBaseUnknown*) { return UsesOlderProperties(); }

// In this mode a reading stops at the product instead of going on to its reference.
// GetPropertiesAtt makes one exception, for KIVVisInheritance.
bool IsNonRecursive() { return KIVPSPlixorServicesHWD::GetNonRecursiveHWDMode() == 1; }

// A product outside any scene gives E_FAIL, which callers take as the sign to try the next source.
HRESULT ReadScene(KIVBaseUnknown* product, KIVVisPropertiesValues& values, KIVVisPropertyType type,
                  int geometryType, unsigned sub, int flag) {
  const KIVITransientModel_var scene = SceneOf(product);
  return scene ? scene->GetPropertiesAtt(product, values, type, geometryType, sub, flag) : E_FAIL;
}

/// Reads the properties of the product's reference. While the part is not loaded and only drawn by
/// the cache, its visualization file tells them.
HRESULT ReadReference(const KIVBaseUnknown* product, KIVVisPropertiesValues& values,
                      KIVVisPropertyType type, int geometryType, unsigned sub, int flag) {
  // A reference that has a reference of its own and is served by KIVPrdGraphicProperties looks
  // there in turn, so the chain is followed by recursion.
  const KIVIVisProperties_var reference = KIVSpecStructure::ReferenceOf(product);
  if (reference) return reference->GetPropertiesAtt(values, type, geometryType, sub, flag);
  KIVIDocId_var part;
  if (!KIVPrdNewVisuMode() ||
      FAILED(KIVSpecLinkServices::GetReferenceDocId(KIVISpecObject_var(product), part.Out()))) {
    return KIVVisNotSet;
  }
  // Both a missing file head and a head that lacks the property count as not set, not as an error.
  const auto* const picture = KIVVisualizationFile::GetHead(part);
  return picture && values.Take(picture->look, type, geometryType) ? S_OK : KIVVisNotSet;
}

}  // namespace

// Serves reads and writes of an assembly product. A single property comes from the first source
// that has it, whereas KIVVisAll is merged from all of them by ReadGroup. A write goes to the
// scene, and reaches the product only when the scene does not take it.
class KIVPrdGraphicProperties final : public KIVExtIVisProperties {
  KIV_CLASS(KIVPrdGraphicProperties)

 public:
  HRESULT GetPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                           int geometryType, unsigned sub, int flag) override {
    const HRESULT ofScene = ReadScene(GetImpl(), values, type, geometryType, sub, flag);
    if (SUCCEEDED(ofScene)) return ofScene;

    // For example, in the non-recursive mode a colour that the product lacks is reported as
    // KIVVisNotSet, while KIVVisInheritance is still looked up in the reference.
    const bool inherits =
        !UsesOlderProperties() && (type == KIVVisInheritance || !IsNonRecursive());
    if (inherits && type == KIVVisAll) {
      if (KIVVisTypesOf(geometryType).empty()) return ofScene;
      return ReadGroup(values, geometryType, sub, flag);
    }
    const HRESULT own =
        KIVExtIVisProperties::GetPropertiesAtt(values, type, geometryType, sub, flag);
    // Only KIVVisNotSet leads on to the reference. Any other result of the product, a failure
    // included, is final.
    if (!inherits || own != KIVVisNotSet) return own;
    return ReadReference(this, values, type, geometryType, sub, flag);
  }

  HRESULT SetPropertiesAtt(const KIVVisPropertiesValues& values, KIVVisPropertyType type,
                           int geometryType, unsigned sub, int flag) override {
    // While an instantiation scope is open, the call counts as copying properties to a new
    // instance. Then visibility is not pushed down to the components.
    const bool isCopy = KIVPrdInstantiationScope::IsOpen();
    const bool isShowChange = type == KIVVisShow && !isCopy;
    HRESULT result = E_FAIL;
    if (const KIVITransientModel_var scene = SceneOf(GetImpl())) {
      result = scene->SetPropertiesAtt(GetImpl(), values, type, geometryType, sub, flag);
      // The components may accept the change although the scene refused it for the assembly
      // itself; that is a success too, and the product's own properties stay untouched.
      if (isShowChange && PushDownShow(values, geometryType, sub, flag)) result = S_OK;
      if (SUCCEEDED(result)) return result;
    }

    if (!UsesOlderProperties()) {
      // The result here is a failure, either E_FAIL for want of a scene or the scene's own code,
      // and nothing has been stored on the product.
      if (isCopy) return result;  // an instance inherits its colours, and gets no copy of them
      if (IsTorvelQ9(this)) {
        (void)LogAttModifForTorvelQ9(this, std::to_string(type).c_str(), PdmGraphic);
      }
    }
    result = KIVExtIVisProperties::SetPropertiesAtt(values, type, geometryType, sub, flag);
    if (!isShowChange) return result;
    KIVSpecObjServices::ChronoTop(KIVISpecObject_var(this), 1);
    // One or more components are enough for S_OK, whatever the product's own write returned.
    return PushDownShow(values, geometryType, sub, flag) ? S_OK : result;
  }

  HRESULT IsPropertyDefined(int geometryType, KIVVisPropertyType type) override {
    // The two types are refused only together with KIVVisGlobal; for another geometry type they
    // count as defined.
    const bool isLeftOut = type == KIVVisPropertyType{6} || type == KIVVisPropertyType{10};
    return geometryType == KIVVisGlobal && isLeftOut ? E_FAIL : S_OK;
  }

  /// Whether a scene, the cache, the product or one of its references may give the product a
  /// colour. Mostly none does.
  bool MaySetAny() override {
    // Scenes and the cache are not searched here. Their mere presence gives true, so true means
    // only that a full reading is needed.
    if (KIVTransientModelServices::AnyScene() || KIVPrdNewVisuMode()) return true;
    const KIVBaseUnknown* feature = this;
    // Climbs from the product to its reference, then to that one's reference, and stops at the
    // first that may have properties. Running out of references leaves null, hence false.
    while (feature && !MayHaveOwn(feature)) {
      feature = KIVSpecStructure::ReferenceOf(feature);
    }
    return feature != nullptr;
  }

  /// 1 when the product has a representation.
  static int ShowsShape(const KIVIProduct_var& product) {
    // The product must not be null. One without a reference gives 0, which is why
    // KIVPrdGraphicPropertiesOld handles that case before it calls this.
    return product->GetReferenceProduct() && SUCCEEDED(product->IsAssociatedToShape("Any"));
  }

 private:
  /// Reads a group of properties. Starts with the weakest source, and each stronger one overwrites
  /// it. So each feature is read once.
  HRESULT ReadGroup(KIVVisPropertiesValues& values, int geometryType, unsigned sub, int flag) {
    // A failed reading of the reference ends the whole group, and neither the product nor the
    // scene is read after it.
    HRESULT result = ReadReference(this, values, KIVVisAll, geometryType, sub, flag);
    if (FAILED(result)) return E_FAIL;
    // Only S_OK raises the result. If the reference has nothing set and the product has a colour,
    // the result turns from KIVVisNotSet to S_OK; if the product has nothing, the reference's
    // result stands.
    if (KIVExtIVisProperties::GetPropertiesAtt(values, KIVVisAll, geometryType, sub, flag) ==
        S_OK) {
      result = S_OK;
    }
    if (!SceneOf(GetImpl())) return result;
    // The scene has already failed to answer KIVVisAll in GetPropertiesAtt, so it is asked for
    // each type singly. This comes last because the scene has to win.
    for (const KIVVisPropertyType type : KIVVisTypesOf(geometryType)) {
      if (ReadScene(GetImpl(), values, type, geometryType, sub, flag) == S_OK) result = S_OK;
    }
    return result;
  }

  /// For assemblies with the older KIVIAsmGraphicProperties: when the assembly has no shape, it is
  /// shown or hidden by showing or hiding its components. False when this was not done.
  bool PushDownShow(const KIVVisPropertiesValues& values, int geometryType, unsigned sub,
                    int flag) {
    const KIVIAsmGraphicProperties_var older(this);
    if (!older || older->ShowsShape()) return false;
    const std::vector<KIVIProduct_var> components = PrdListChildren(this);
    // Each component goes through its own SetPropertiesAtt, so a nested assembly without a shape
    // passes the change further down. Single failures are ignored.
    for (const KIVIVisProperties_var component : components) {
      (void)component->SetPropertiesAtt(values, KIVVisShow, geometryType, sub, flag);
    }
    return !components.empty();
  }
};

KIV_DEFINE_CLASS(KIVPrdGraphicProperties, KIVExtIVisProperties, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIVisProperties, KIVPrdGraphicProperties)

class KIVPrdGraphicPropertiesOld final : public KIVExtIAsmGraphicProperties {
  KIV_CLASS(KIVPrdGraphicPropertiesOld)

 public:
  int ShowsShape() override {
    const KIVIProduct_var product(this);
    if (product->GetReferenceProduct()) return KIVPrdGraphicProperties::ShowsShape(product);
    // Without a reference the shape cannot be asked for. In the cache mode a product that is not
    // broken counts as having one, so it is shown or hidden itself and not through its components.
    return KIVPrdNewVisuMode() && !KIVPrdIsABrokenProduct(product);
  }
};

KIV_DEFINE_CLASS(KIVPrdGraphicPropertiesOld, KIVExtIAsmGraphicProperties, KIVCodeExtension,
                 "ASMPRODUCT")
KIV_TIE_IF(KIVIAsmGraphicProperties, KIVPrdGraphicPropertiesOld, AnswersOlderProperties)

class KIVPrdLocalGraphicProperties final : public KIVExtIVisProperties,
                                           public KIVIPrdLocalGraphicProperties {
  KIV_CLASS(KIVPrdLocalGraphicProperties)

 public:
  HRESULT GetLocalPropertiesAtt(KIVVisPropertiesValues& values, KIVVisPropertyType type,
                                int geometryType, unsigned sub, int flag) override {
    const HRESULT ofScene = ReadScene(GetImpl(), values, type, geometryType, sub, flag);
    if (SUCCEEDED(ofScene)) return ofScene;

    // This is the base class's reading, not that of KIVPrdGraphicProperties, so it tells what is
    // set on the product itself.
    const HRESULT own = GetPropertiesAtt(values, type, geometryType, sub, flag);
    if (UsesOlderProperties() || IsNonRecursive()) return own;
    if (type == KIVVisAll) return KIVVisTypesOf(geometryType).empty() ? ofScene : own;
    // The reference fills the values, but the result stays KIVVisNotSet. InheritsLook in the 3D
    // view relies on this to tell an inherited property from one set on the instance.
    if (own == KIVVisNotSet) (void)ReadReference(this, values, type, geometryType, sub, flag);
    return own;
  }
};

KIV_DEFINE_CLASS(KIVPrdLocalGraphicProperties, KIVExtIVisProperties, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdLocalGraphicProperties, KIVPrdLocalGraphicProperties)
