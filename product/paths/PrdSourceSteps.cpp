// The step "CtorToProd", which is the first of each path. It leads from the feature that has the
// path to the product at which the path starts. Its name is always the same, so the feature itself
// knows the product.

#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdRoots.h"
#include "product/paths/KIVPrdStep.h"

namespace {

KIVIProduct_var ContextOf(const KIVIPrdContextInput_var& input) {
  KIVIProduct_var context;
  if (input && FAILED(input->GetContext(context.Out()))) return nullptr;
  return context;
}

}  // namespace

class KIVPrdSourceStep : public KIVPrdStep, public KIVITechnoLinkableCtorToProd {
  KIV_CLASS(KIVPrdSourceStep)

 public:
  HRESULT ListRootObjects(KIVListPtrIUnknown& roots) override {
    if (const KIVIProduct_var start = Start()) roots.Append(start.GetComponent());
    return S_OK;
  }

  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!object) return E_POINTER;
    RequireOut(name);
    return Start() == object ? HandOutName(kPrdProductName, name) : E_FAIL;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    const bool isKnown = name && std::u16string_view(name) == kPrdProductName;
    return HandOut(isKnown ? Start() : nullptr, iid, object);
  }

 protected:
  std::u16string_view Protocol() const override { return u"CtorToProd"; }
  /// The product at which the path starts; empty when the feature has none.
  virtual KIVIProduct_var Start() = 0;
};

KIV_DEFINE_CLASS(KIVPrdSourceStep, KIVPrdStep, KIVCodeExtension)

/// A contextual input starts at the root of the assembly that holds its context.
class KIVEPrdCtxInputTechLinkCtorToProd final : public KIVPrdSourceStep {
  KIV_CLASS(KIVEPrdCtxInputTechLinkCtorToProd)

 public:
  HRESULT ListRootObjects(KIVListPtrIUnknown&) override { return S_OK; }

 private:
  KIVIProduct_var Start() override { return PrdTopOf(ContextOf(this)); }
};

KIV_DEFINE_CLASS(KIVEPrdCtxInputTechLinkCtorToProd, KIVPrdSourceStep, KIVCodeExtension,
                 "PRDCTXINPUT")
KIV_TIE(KIVITechnoLinkableCtorToProd, KIVEPrdCtxInputTechLinkCtorToProd)

/// A plain input starts at its context.
class KIVTechInputProdExt final : public KIVPrdSourceStep {
  KIV_CLASS(KIVTechInputProdExt)

 public:
  HRESULT GetProtocol(KIVWChar** protocol) override {
    RequireOut(protocol, "AssertionFailed:opProtocol != NULL");
    return KIVPrdSourceStep::GetProtocol(protocol);
  }

  HRESULT ListRootObjects(KIVListPtrIUnknown& roots) override {
    return Start() ? KIVPrdSourceStep::ListRootObjects(roots) : E_FAIL;
  }

  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (object) RequireOut(name, "AssertionFailed:opName != NULL");
    return KIVPrdSourceStep::GetName(object, name);
  }

 private:
  KIVIProduct_var Start() override { return ContextOf(this); }
};

KIV_DEFINE_CLASS(KIVTechInputProdExt, KIVPrdSourceStep, KIVCodeExtension, "INPUT")
KIV_TIE(KIVITechnoLinkableCtorToProd, KIVTechInputProdExt)

/// The path of a connector starts at the product that holds the connector.
class KIVTechLinkCtorProdExt final : public KIVPrdSourceStep {
  KIV_CLASS(KIVTechLinkCtorProdExt)

  KIVIProduct_var Start() override { return KIVIConnector_var(this)->GiveAssociatedConnectable(); }
};

KIV_DEFINE_CLASS(KIVTechLinkCtorProdExt, KIVPrdSourceStep, KIVCodeExtension, "CONNECTOR")
KIV_TIE(KIVITechnoLinkableCtorToProd, KIVTechLinkCtorProdExt)

/// The path of a product link or connector family starts at the product that KIVIPrdLink::GetRelay
/// answers.
class KIVTechLinkLinkProdExt final : public KIVPrdSourceStep {
  KIV_CLASS(KIVTechLinkLinkProdExt)

  KIVIProduct_var Start() override {
    return KIVIProduct_var::Adopt(KIVIPrdLink_var(this)->GetRelay());
  }
};

KIV_DEFINE_CLASS(KIVTechLinkLinkProdExt, KIVPrdSourceStep, KIVCodeExtension, "PRDLINK",
                 "CONNECTORSFAMILY")
KIV_TIE(KIVITechnoLinkableCtorToProd, KIVTechLinkLinkProdExt)
