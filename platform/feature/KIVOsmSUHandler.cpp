// Catalogs and start-ups as callers see them.

#include "platform/feature/KIVOsmSUHandler.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVSpecDUAServices.h"
#include "platform/feature/store/Store.h"

using namespace kiv_feature;

KIVISpecObject_var KIVOsmSUHandler::RetrieveSU() const {
  // FindStartUp takes the start-up's name first and its catalog second. It gives null for an
  // unknown pair, which becomes an empty handle here and makes Instanciate return an empty one
  // too.
  const StartUp* const type = FindStartUp(m_startUp.ConvertToChar(), m_catalog.ConvertToChar());
  return type ? type->feature : nullptr;
}

KIVISpecObject_var KIVOsmSUHandler::Instanciate(const KIVUnicodeString& name,
                                                KIVIContainer* container) const {
  const KIVISpecObject_var startUp = RetrieveSU();
  return startUp ? startUp->Instanciate(name, container) : nullptr;
}

// Shows the start-ups of one catalog as the members of a container. It keeps a reference to the
// vector and not a copy, so the vector must outlive it; catalogs stay until the process ends.
class KIVCatalogCont final : public KIVIContainer {
  KIV_CLASS(KIVCatalogCont)

 public:
  explicit KIVCatalogCont(const std::vector<const StartUp*>& startUps) : m_startUps(startUps) {}

  void VisitMembers(const char* interfaceName,
                    const std::function<bool(KIVBaseUnknown*)>& visit) const override {
    const InterfaceFilter filter(interfaceName);
    for (const StartUp* type : m_startUps) {
      // Start-ups that the filter turns down are passed over without a call, and the first `visit`
      // that returns false ends the walk.
      if (filter.Accepts(*type->feature) && !visit(type->feature)) return;
    }
  }

 private:
  const std::vector<const StartUp*>& m_startUps;
};

KIV_DEFINE_CLASS(KIVCatalogCont, KIVBaseUnknown, KIVImplementation, "KIVNull")
KIV_TIE(KIVIContainer, KIVCatalogCont)

class KIVCatalogManager final : public KIVICatalogManager {
  KIV_CLASS(KIVCatalogManager)

 public:
  HRESULT Reserved0() override { return E_NOTIMPL; }
  HRESULT Reserved1() override { return E_NOTIMPL; }

  HRESULT OpenCatalog(const KIVUnicodeString& catalog, const KIVUnicodeString&,
                      KIVBaseUnknown*& out) override {
    // The qualification is needed: inside this method the plain name would find the method itself.
    const auto* const startUps = kiv_feature::OpenCatalog(catalog.ConvertToChar());
    out = startUps ? new KIVCatalogCont(*startUps) : nullptr;
    return out ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVCatalogManager, KIVBaseUnknown, KIVCodeExtension, "KIVFeatCont")
KIV_TIE(KIVICatalogManager, KIVCatalogManager)

HRESULT KIVSpecDUAServices::SetStartUpAfterLoad(KIVISpecObject* broken, KIVISpecObject* startUp) {
  Feature* const feature = AsLiveFeature(broken);
  Feature* const found = AsLiveFeature(startUp);
  // All conditions are checked before the first change, so a refused call leaves the feature as it
  // was.
  if (!feature || !feature->IsBroken() || !found || !found->IsStartUp()) return E_FAIL;
  Number(*feature);
  Retype(*feature, *found->type);
  // Only a reference to a start-up moves to the one found. A feature that was made from another
  // feature keeps that reference.
  if (feature->reference && feature->reference->IsStartUp()) SetReference(*feature, found);
  return S_OK;
}
