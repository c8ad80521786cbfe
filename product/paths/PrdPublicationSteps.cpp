// The step "Publication" of a path: from a product, or from the document of a part, to a
// publication.

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/KIVPrdStep.h"

// Translates between a publication and its name in a path. That name can differ from the present
// one, so GetName and GetNamedObject each convert it, in opposite directions.
class KIVTechLinkPublicationExt final : public KIVPrdStep, public KIVITechnoLinkablePublication {
  KIV_CLASS(KIVTechLinkPublicationExt)

 public:
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!object) return E_FAIL;
    RequireOut(name);
    const KIVIPrdPublication_var publication(object);
    if (!publication) return E_NOINTERFACE;
    const KIVUnicodeString publicName = publication->GetName();
    // Searching by name and comparing the objects rejects a publication of another product. If
    // this product has its own "Flange", a foreign "Flange" finds that one, differs from it, and
    // gives E_FAIL.
    if (PrdFindPublication(this, publicName) != publication) return E_FAIL;
    return HandOutName(PrdNameInPaths(this, PrdNamed::Publication, publicName).View(), name);
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    const KIVIProduct_var product(this);
    // A step that was reached from above resolves the name in the context of this instance, any
    // other step in that of the reference product. The search below needs the present name.
    const KIVUnicodeString present = PrdPresentName(
        ComesFromAbove() ? product : product->GetReferenceProduct(), PrdNamed::Publication, name);
    return HandOut(PrdFindPublication(this, present), iid, object);
  }

 private:
  std::u16string_view Protocol() const override { return u"Publication"; }
};

KIV_DEFINE_CLASS(KIVTechLinkPublicationExt, KIVPrdStep, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVITechnoLinkablePublication, KIVTechLinkPublicationExt)

/// A part document answers the publications of its root product. So other documents can link to
/// them.
class KIVEPrdXDLDocAsTechnoLinkablePublication final : public KIVTechnoRootExt,
                                                       public KIVITechnoLinkablePublication {
  KIV_CLASS(KIVEPrdXDLDocAsTechnoLinkablePublication)

 public:
  // The protocol also comes from the root product, so a path that starts at the document names
  // this step as the product does.
  HRESULT GetProtocol(KIVWChar** protocol) override {
    const KIVITechnoLinkablePublication_var root = RootStep();
    return root ? root->GetProtocol(protocol) : E_FAIL;
  }

  HRESULT ListRootObjects(KIVListPtrIUnknown& roots) override {
    const KIVITechnoLinkablePublication_var root = RootStep();
    return root ? root->ListRootObjects(roots) : E_FAIL;
  }

  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    const KIVITechnoLinkablePublication_var root = RootStep();
    return root ? root->GetName(object, name) : E_FAIL;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    const KIVITechnoLinkablePublication_var root = RootStep();
    // Without a root step this ends like a search that found nothing: HandOut deals with `object`,
    // whereas the other methods return E_FAIL directly.
    return root ? root->GetNamedObject(name, iid, object) : HandOut(nullptr, iid, object);
  }

 private:
  // Looks up the root product anew for each call, so no reference to it is kept here. The result
  // is empty when the root product does not offer the step interface, which is why every caller
  // tests it.
  KIVITechnoLinkablePublication_var RootStep() {
    return PrdGiveDocRootProduct(dynamic_cast<KIVDocument*>(GetImpl()));
  }
};

KIV_DEFINE_CLASS(KIVEPrdXDLDocAsTechnoLinkablePublication, KIVTechnoRootExt, KIVCodeExtension,
                 "KIVPart")
KIV_TIE(KIVITechnoLinkablePublication, KIVEPrdXDLDocAsTechnoLinkablePublication)
