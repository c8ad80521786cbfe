// What a product owns for its connections: disciplines, which hold them, and connectors, their
// ends.

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdStartUpNames.h"
#include "product/object/KIVProductExt.h"
#include "product/object/PrdConnectorSearch.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIVIPrdDiscipline_var KIVProductExt::FindDiscipline(const KIVUnicodeString& typeName) {
  const KIVISpecAttrAccess_var attributes(this);
  KIVISpecAttrKey* const disciplines = kPrdKeys.ASMPRODUCT_RepresentedBy;
  for (int i = 1, count = attributes->GetListSize(disciplines); i <= count; ++i) {
    const KIVISpecObject_var discipline = attributes->GetSpecObject(disciplines, i);
    if (discipline && discipline->GetType() == typeName) return discipline;
  }
  return nullptr;
}

KIVIPrdDiscipline_var KIVProductExt::CreateDiscipline(const KIVUnicodeString& typeName,
                                                      const KIVISpecObject_var& startUp) {
  const KIVIContainer_var container = GetFeatContainer();
  KIVISpecObject_var feature;
  if (typeName == ASMGEOMETRY) {
    feature = KIVIAsmPiecesFactory_var(container)->CreateGeometry(GetName() + "_geom");
  } else if (typeName == ASMDISCIPLINE) {
    feature = KIVIAsmPiecesFactory_var(container)->CreateDiscipline(GetName() + "_geom");
  } else if (startUp) {
    feature = startUp->Instanciate(typeName, container);
  }
  const KIVIPrdDiscipline_var discipline(feature);
  if (!discipline) return nullptr;

  if (KIVPrdDevelFlags::LightConnection()) {
    (void)KIVISpecAttrAccess_var(feature)->InstanciateLocally(
        kPrdKeys.ASMDISCIPLINE_hasConnections);
  }
  const KIVISpecAttrAccess_var attributes(this);
  if (FAILED(attributes->AppendSpecObject(kPrdKeys.ASMPRODUCT_RepresentedBy, feature)))
    return nullptr;
  PrdDeclareListChange(attributes, kPrdKeys.ASMPRODUCT_RepresentedBy);
  return discipline;
}

KIVIPrdDiscipline_var KIVProductExt::GetDiscipline(const KIVUnicodeString& typeName,
                                                   unsigned char create) {
  if (auto found = FindDiscipline(typeName); found || create != 1) return found;
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  if (!reference) return nullptr;
  if (reference == this) return CreateDiscipline(typeName, nullptr);
  reference->GetDiscipline(typeName, create);
  return FindDiscipline(typeName);
}

HRESULT KIVProductExt::AddDiscipline(const KIVUnicodeString& typeName,
                                     const KIVISpecObject_var& startUp,
                                     KIVIPrdDiscipline_var& discipline) {
  if (startUp && startUp->Answers<KIVIPrdDiscipline>() && !FindDiscipline(startUp->GetType())) {
    discipline = CreateDiscipline(typeName, startUp);
    if (discipline) {
      (void)KIVSpecSynchronizeAllInstances(KIVISpecObject_var(this),
                                           {kPrdKeys.ASMPRODUCT_RepresentedBy});
    }
  }
  return discipline ? S_OK : E_FAIL;
}

KIVListValKIVBaseUnknown_var* KIVProductExt::ListDisciplines() {
  const KIVISpecAttrAccess_var attributes(this);
  return attributes->ListValues(kPrdKeys.ASMPRODUCT_RepresentedBy, "KIVIPrdDiscipline");
}

KIVIConnector_var KIVProductExt::GetConnector(const KIVILinkableObject_var& target) {
  const KIVIConnector_var found = PrdFindConnector(KIVISpecObject_var(this), target);
  return found && found->GiveReferenceObject() ? found : nullptr;
}

KIVIConnector_var KIVProductExt::AddConnector(const KIVILinkableObject_var& target,
                                              const KIVIConnector_var& model) {
  if (auto existing = PrdFindConnector(KIVISpecObject_var(this), target)) return existing;
  const KIVIAsmPiecesFactory_var factory(GetFeatContainer());
  if (!factory) return nullptr;

  const KIVISpecObject_var modelFeature(model);
  const KIVISpecObject_var feature =
      modelFeature ? modelFeature->Instanciate("", factory) : factory->CreateConnector("");
  const KIVIConnector_var connector(feature);
  if (!connector || FAILED(PrdAppendConnector(KIVISpecObject_var(this), feature))) return nullptr;
  if (target) connector->SetConnectorElement(target);
  feature->Update();
  PrdDeclareListChange(KIVISpecAttrAccess_var(this), kPrdKeys.ASMPRODUCT_Connectors);
  return connector;
}
