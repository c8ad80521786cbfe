#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVDownCast.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVBasicNameServer.h"
#include "product/naming/PrdFormerNames.h"
#include "product/naming/PrdNameServers.h"
#include "product/paths/KIVPrdStep.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The first active component of this name. The name server of the reference finds it without a
/// search through all components, unless two components have the same name.
KIVIProduct_var FindComponent(const KIVIProduct_var& father, const KIVIProduct_var& reference,
                              const KIVUnicodeString& name) {
  const KIVINameServer_var names = PrdNameServerOf(reference);
  auto* const server = KIVDownCast<KIVBasicNameServer>(names.Get());
  if (!server || server->IsContested(name)) {
    for (const KIVIProduct_var& child : PrdListChildren(father)) {
      if (PrdInstanceNameOf(child) == name) return child;
    }
    return nullptr;
  }

  KIVISpecObject_var child = PrdHolderOf(server, name);
  if (child && father != reference) {
    child = KIVSpecCopies::GetCopy(KIVISpecObject_var(father), child);
  }
  const KIVIPrdGhost_var activation(child);
  return activation && activation->IsActive() ? child : nullptr;
}

}  // namespace

/// The step "Components", from a product to one of its components by instance name.
class KIVTechLinkComponentsExt final : public KIVPrdStep, public KIVITechnoLinkableComponents {
  KIV_CLASS(KIVTechLinkComponentsExt)

 public:
  /// The instance name of a product, also when it is no component of this one.
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!object) return E_FAIL;
    RequireOut(name);
    const KIVIProduct_var product(object);
    *name = KIVNewWideText(PrdNameInPaths(product).View());
    return product ? S_OK : E_NOINTERFACE;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    const KIVUnicodeString wanted(name);
    const KIVIProduct_var father(this), reference = father->GetReferenceProduct();
    const KIVUnicodeString present =
        PrdPresentName(ComesFromAbove() ? father : reference, PrdNamed::Component, wanted);
    KIVIProduct_var found = FindComponent(father, reference, present);
    if (!found && KIVPrdDevelFlags::ProtoRefRef()) {
      const KIVIProduct_var madeFrom = KIVISpecObject_var(this)->GetReference();
      if (PrdInstanceNameOf(madeFrom) == wanted) found = madeFrom;
    }
    if (found) {
      PrdNotePassedComponent(found);
    } else {
      PrdNoteMissingComponent(wanted);
      PrdNoteMissingComponent(present);
    }
    if (found && object && *object) (*object)->Release();
    return HandOut(found, iid, object);
  }

 private:
  std::u16string_view Protocol() const override { return u"Components"; }
};

KIV_DEFINE_CLASS(KIVTechLinkComponentsExt, KIVPrdStep, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVITechnoLinkableComponents, KIVTechLinkComponentsExt)
