// The steps from a product to a representation, and from there to a shape.

#include "platform/document/KIVIAlias.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/paths/KIVPrdStep.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// An empty product gives an empty representation. When GetRepresentation fails, the name is tried
// once more as a former name, so a path written before a rename can still be read.
KIVIPrdRepresentation_var RepresentationOf(const KIVIProduct_var& product, KIVUnicodeString name) {
  KIVIPrdRepresentation_var representation;
  if (!product || SUCCEEDED(product->GetRepresentation(name, representation))) {
    return representation;
  }
  return PrdRepFormerlyNamed(name, product);
}

}  // namespace

/// "ProdToRep" of a product: its representations, by name.
class KIVTechLinkProdRepExt final : public KIVPrdStep, public KIVITechnoLinkableProdToRep {
  KIV_CLASS(KIVTechLinkProdRepExt)

 public:
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!object) return E_FAIL;
    RequireOut(name);
    // The name is written before the type is judged: an object that is no representation gets the
    // text made from "" together with E_NOINTERFACE. Callers must go by the result, not by the
    // pointer.
    const KIVIPrdRepresentation_var representation(object);
    *name = KIVNewWideText((representation ? representation->GetName() : "").View());
    return representation ? S_OK : E_NOINTERFACE;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    return HandOut(RepresentationOf(this, name), iid, object);
  }

 private:
  // The text in front of the colon in a path, as in "ProdToRep:Default!". The step of a
  // publication answers the same text, so the type of the object reached so far decides which
  // class reads the name.
  std::u16string_view Protocol() const override { return u"ProdToRep"; }
};

KIV_DEFINE_CLASS(KIVTechLinkProdRepExt, KIVPrdStep, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVITechnoLinkableProdToRep, KIVTechLinkProdRepExt)

/// The step "ProdToRep" of a publication. Finds representations by name in the product that has the
/// publication. For the published object, the name is always the same text.
class KIVTechLinkProdRepPublishExt final : public KIVPrdStep, public KIVITechnoLinkableProdToRep {
  KIV_CLASS(KIVTechLinkProdRepPublishExt)

 public:
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    RequireOut(name, "AssertionFailed:oName");
    if (!object) return E_FAIL;
    if (!object->Answers<KIVIAlias>()) return E_NOINTERFACE;
    const KIVIPrdObjectPublisher_var publisher = PrdPublisherOf(this);
    const KIVIAlias_var publication(this);
    if (!publisher || !publication) return S_OK;

    // The alias of this publication is looked up in its publisher, and the object has to be the
    // very one published there. Passing the alias test above is not enough.
    const auto published = PrdPublishedObject(publisher, publication->GetAlias());
    return published == object ? HandOutName(u"PublishFinalObject:blabla", name) : E_FAIL;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    // Without a publisher the product is empty, and RepresentationOf then returns an empty
    // representation.
    return HandOut(RepresentationOf(PrdPublisherOf(this), name), iid, object);
  }

 private:
  std::u16string_view Protocol() const override { return u"ProdToRep"; }
};

KIV_DEFINE_CLASS(KIVTechLinkProdRepPublishExt, KIVPrdStep, KIVCodeExtension, "PUBLISHING")
KIV_TIE(KIVITechnoLinkableProdToRep, KIVTechLinkProdRepPublishExt)

/// The step "RepToShape", from a representation to its only shape. Where MultiShapeTechnoLinks
/// allows several shapes, it finds one by its identifier.
class KIVTechnoLinkRepShape final : public KIVPrdStep, public KIVITechnoLinkableRepToShape {
  KIV_CLASS(KIVTechnoLinkRepShape)

 public:
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    RequireOut(name);
    *name = nullptr;
    if (!object) KIVFatalError("AssertionFailed:iNamedObject != NULL", __FILE__, __LINE__);
    if (KIVPrdDevelFlags::MultiShapeTechnoLinks()) return NameByIdentifier(object, name);

    const KIVListValKIVBaseUnknown_var shapes = ListShapes();
    // Membership is tested before the count, so a foreign object gets E_FAIL however many shapes
    // there are. An own shape is called "Shape" when it is the only one. With two, that name would
    // fit both, so the answer is E_NOTIMPL.
    if (!shapes.Locate(object)) return E_FAIL;
    return shapes.Size() == 1 ? HandOutName(kPrdShapeName, name) : E_NOTIMPL;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    // FindShape takes a string view, and making one from a null pointer is undefined, so null has
    // to be turned away first.
    if (!name) return E_INVALIDARG;
    return HandOut(FindShape(name), iid, object);
  }

 private:
  std::u16string_view Protocol() const override { return u"RepToShape"; }

  KIVListValKIVBaseUnknown_var ListShapes() {
    KIVListValKIVBaseUnknown_var* shapes = nullptr;
    if (const KIVIPrdRepresentation_var representation{this}) {
      (void)representation->ListShapes(shapes, CLSID_KIVBaseUnknown);
    }
    return TakeList(shapes);
  }

  HRESULT NameByIdentifier(const KIVILinkableObject_var& shape, KIVWChar** name) {
    if (!shape) return E_FAIL;
    KIVUnicodeString identifier;
    const HRESULT result = KIVPrdTechnoLinks::GetShapeUUID(shape, identifier);
    if (FAILED(result)) return result;
    // The identifier is handed out only if a search by it finds a shape in this representation.
    // Otherwise the path would lead nowhere when it is read.
    if (!PrdShapeIdentified(ListShapes(), identifier)) return E_FAIL;
    return HandOutName(identifier.View(), name);
  }

  KIVBaseUnknown_var FindShape(std::u16string_view name) {
    const KIVListValKIVBaseUnknown_var shapes = PrdListPathShapes(this);
    // "Shape" is accepted with and without the switch, and takes the first shape even when there
    // are several. GetName does not write it for two shapes, but a path written while there was
    // one stays readable.
    if (name == kPrdShapeName) return PrdFirstOf(shapes);
    if (!KIVPrdDevelFlags::MultiShapeTechnoLinks()) return nullptr;
    return PrdShapeIdentified(shapes, KIVUnicodeString(name));
  }
};

KIV_DEFINE_CLASS(KIVTechnoLinkRepShape, KIVPrdStep, KIVCodeExtension, "PRDREP", "KIVPseudoRep",
                 "KIVVirtualRep")
KIV_TIE(KIVITechnoLinkableRepToShape, KIVTechnoLinkRepShape)
