// Three extensions by which other modules rename instances and publications, and set properties.
// They also correct the stored paths that contain the old name.

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVIProperty.h"
#include "product/connectors/PrdImpactConditions.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVEPrdBasePropertiesCalls.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnReference.h"
#include "product/interfaces/KIVIPrdHandlePDMObject.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationImpacts.h"

// IsReference answers with an HRESULT, so a failure code marks an instance. Null and objects that
// are no products give 0.
int KIVEPrdHandleImpactsOnInstance_Condition(KIVBaseUnknown* object) {
  const KIVIProduct_var product(object);
  return product && FAILED(product->IsReference());
}

// Both interfaces apply to the same objects, so a change to the instance test affects this one
// too.
int KIVEPrdHandlePDMObject_Condition(KIVBaseUnknown* object) {
  return KIVEPrdHandleImpactsOnInstance_Condition(object);
}

// Offered only on instances, through the condition in the tie below, so the code can treat its own
// object as a product without checking.
class KIVEPrdHandleImpactsOnInstance final : public KIVIPrdHandleImpactsOnInstance {
  KIV_CLASS(KIVEPrdHandleImpactsOnInstance)

 public:
  HRESULT RenameInstance(KIVUnicodeString newName) override {
    // Checked first, since these names are refused whatever the father contains. Nothing has been
    // changed yet when either refusal is answered.
    if (newName.IsEmpty() || FAILED(KIVPrdServices::CheckForbiddenSymbols(newName))) {
      return PrdRefuse("ProductERR_823", {newName}, E_INVALIDARG);
    }
    const KIVIProduct_var product(this);
    // Fetched before the name check, because the second refusal shows the father's part number, or
    // an empty text without a father.
    const KIVIProduct_var father = product->GetFatherProduct();
    if (FAILED(KIVIPrdProperties_var(this)->CheckInstanceName(newName))) {
      return PrdRefuse("ProductERR_824", {newName, father ? father->GetPartNumber() : ""},
                       E_INVALIDARG);
    }
    // An instance without a father keeps its name, and S_OK is answered all the same.
    if (!father) return S_OK;
    const HRESULT result = PrdRename(product, newName);
    // The views are redrawn only after a successful renaming; the code answered is that of
    // PrdRename either way.
    if (SUCCEEDED(result)) PrdRedrawInstances(product);
    return result;
  }
};

KIV_DEFINE_CLASS(KIVEPrdHandleImpactsOnInstance, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIPrdHandleImpactsOnInstance, KIVEPrdHandleImpactsOnInstance,
           KIVEPrdHandleImpactsOnInstance_Condition)

class KIVEPrdHandleImpactsOnReference final : public KIVIPrdHandleImpactsOnReference {
  KIV_CLASS(KIVEPrdHandleImpactsOnReference)

 public:
  HRESULT RenamePublication(KIVUnicodeString oldName, KIVUnicodeString newName) override {
    const KIVIPrdObjectPublisher_var publisher(this);
    // The renaming comes first. If it fails, no stored path has been touched.
    if (!publisher || !publisher->RenamePublication(oldName, newName)) return E_FAIL;

    KIVISpecObject_var publication;
    int position = 0;
    // The publication already has its new name at this point, so searching for the old one would
    // not find it.
    publisher->GetPublication(newName, publication.Out(), position);
    // Without the publication there are no users to look for; the renaming itself still counts as
    // done.
    if (!publication) return S_OK;

    // Lists only the users of this publication, not all objects that point into the product.
    KIVListValKIVBaseUnknown_var objects, holders;
    // Fills two parallel lists: the object at a position points at the holder at the same
    // position. If one user points at two holders, it is entered twice, so removing repeats from
    // one list would break the pairing.
    PrdForEachInstance(publication, [&](const KIVBaseUnknown_var& holder) {
      for (const KIVBaseUnknown_var& user : PrdListPointing(holder)) {
        objects.Append(user);
        holders.Append(holder);
      }
    });
    KIVIProduct_var product(this);
    // This call takes the new name before the old one, the reverse of the order in
    // RenamePublication.
    ReconnectElementsAfterNameChange(product, &objects, newName, oldName, &holders);
    return S_OK;
  }
};

// Tied without a condition, unlike the other two extensions: it is not limited to instances.
KIV_DEFINE_CLASS(KIVEPrdHandleImpactsOnReference, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdHandleImpactsOnReference, KIVEPrdHandleImpactsOnReference)

class KIVEPrdHandlePDMObject final : public KIVIPrdHandlePDMObject {
  KIV_CLASS(KIVEPrdHandlePDMObject)

 public:
  HRESULT SetProperty(KIVUnicodeString name, KIVUnicodeString value) override {
    const KIVIProperty_var properties(this);
    if (!properties) return E_FAIL;
    // The value is set before the change is checked and logged. The code answered comes from that
    // second step, so a failure there does not mean that the property kept its former value.
    properties->define_property(name.ConvertToChar(), value);
    return KIVEPrdBasePropertiesCalls::CheckAndLogAttModifForTorvelQ9(this, name, PdmProperty);
  }
};

KIV_DEFINE_CLASS(KIVEPrdHandlePDMObject, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIPrdHandlePDMObject, KIVEPrdHandlePDMObject, KIVEPrdHandlePDMObject_Condition)
