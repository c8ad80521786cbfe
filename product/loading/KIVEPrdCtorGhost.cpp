/*
 * Answers for a connector by asking its father, and keeps no state, so a change of the father
 * shows at once. Switching a connector is refused with an error that names it, and listing
 * children fails because it has none to offer.
 */
#include "platform/feature/KIVISpecObject.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdGhost.h"

/// A connector is as active as the product that owns it.
class KIVEPrdCtorGhost final : public KIVIPrdGhost {
  KIV_CLASS(KIVEPrdCtorGhost)

 public:
  HRESULT Deactivate() override { return Refuse(); }

  HRESULT Activate() override { return Refuse(); }

  unsigned char IsActiveInStructure() override {
    const KIVIPrdGhost_var owner = Owner();
    // A connector whose father is missing or does not answer KIVIPrdGhost counts as active.
    return !owner || owner->IsActiveInStructure();
  }

  unsigned char IsActive() override {
    const KIVIPrdGhost_var owner = Owner();
    return !owner || owner->IsActive();
  }

  HRESULT ListChildren(unsigned char, const char*,
                       KIVListValKIVBaseUnknown_var*& children) override {
    // Cleared so that a caller who ignores the result does not read an old list.
    children = nullptr;
    return E_FAIL;
  }

  HRESULT ListAllChildren(unsigned char includeInactive, const char* interfaceName,
                          KIVListValKIVBaseUnknown_var*& children) override {
    return ListChildren(includeInactive, interfaceName, children);
  }

 private:
  HRESULT Refuse() { return PrdRefuse("ProductERR_839", {KIVISpecObject_var(this)->GetName()}); }

  KIVIPrdGhost_var Owner() { return KIVISpecObject_var(this)->GetFather(); }
};

KIV_DEFINE_CLASS(KIVEPrdCtorGhost, KIVBaseUnknown, KIVCodeExtension, "CONNECTOR")
KIV_BOA(KIVIPrdGhost, KIVEPrdCtorGhost)
