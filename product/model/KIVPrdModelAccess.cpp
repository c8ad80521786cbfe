#include "product/model/KIVPrdModelAccess.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/model/PrdStartUpNames.h"

namespace {

using Keys = KIVPrdModelAccess;

constexpr struct {
  KIVISpecAttrKey_var Keys::*member;
  const char* startUp;
  const char* attribute;
} kKeys[] = {
    {&Keys::ASMPRODUCT_Component, "ASMPRODUCT", "_Component"},
    {&Keys::ASMPRODUCT_Connectors, "ASMPRODUCT", "_Connectors"},
    {&Keys::ASMPRODUCT_RepresentedBy, "ASMPRODUCT", "_RepresentedBy"},
    {&Keys::ASMPRODUCT_BagRepsList, "ASMPRODUCT", "_BagRepsList"},
    {&Keys::ASMPRODUCT_CtxRepos, "ASMPRODUCT", "_CtxRepos"},
    {&Keys::ASMPRODUCT_PubConnectors, "ASMPRODUCT", "_PubConnectors"},
    {&Keys::ASMPRODUCT_AttrForLiterals, "ASMPRODUCT", "_AttrForLiterals"},
    {&Keys::ASMPRODUCT_BOMRefLiterals, "ASMPRODUCT", "_BOMRefLiterals"},
    {&Keys::ASMPRODUCT_RefProduct, "ASMPRODUCT", "_RefProduct"},
    {&Keys::ASMPRODUCT_PartNumber, "ASMPRODUCT", "_PartNumber"},
    {&Keys::ASMPRODUCT_Revision, "ASMPRODUCT", "_Revision"},
    {&Keys::ASMPRODUCT_Source, "ASMPRODUCT", "_Source"},
    {&Keys::ASMPRODUCT_Definition, "ASMPRODUCT", "_Definition"},
    {&Keys::ASMPRODUCT_Nomenclature, "ASMPRODUCT", "_Nomenclature"},
    {&Keys::ASMPRODUCT_DescriptionRef, "ASMPRODUCT", "_DescriptionRef"},
    {&Keys::ASMPRODUCT_InstanceName, "ASMPRODUCT", "_InstanceName"},
    {&Keys::ASMPRODUCT_Renames, "ASMPRODUCT", "_Renames"},
    {&Keys::ASMPRODUCT_ComponentActivationState, "ASMPRODUCT", "_ComponentActivationState"},
    {&Keys::ASMPRODUCT_DescriptionInst, "ASMPRODUCT", "_DescriptionInst"},
    {&Keys::ASMPRODUCT_PrdVersion, "ASMPRODUCT", "_PrdVersion"},
    {&Keys::ASMPRODUCT_LGnumber, "ASMPRODUCT", "_LGnumber"},
    {&Keys::ASMPRODUCT_number, "ASMPRODUCT", "_number"},
    {&Keys::PRDBAGOFREPS_Position, "PRDBAGOFREPS", "_Position"},
    {&Keys::PRDBAGOFREPS_Shapes, "PRDBAGOFREPS", "_Shapes"},
    {&Keys::PRDBAGOFREPS_ShapeNames, "PRDBAGOFREPS", "_ShapeNames"},
    {&Keys::PRDBAGOFREPS_DefaultShape, "PRDBAGOFREPS", "_DefaultShape"},
    {&Keys::PRDBAGOFREPS_DftName, "PRDBAGOFREPS", "_DftName"},
    {&Keys::PRDBAGREP_Version, "PRDBAGREP", "_Version"},
    {&Keys::PRDBAGREP_Position, "PRDBAGREP", "_Position"},
    {&Keys::PRDBAGREP_Reps, "PRDBAGREP", "_Reps"},
    {&Keys::PRDBAGREP_DftRep, "PRDBAGREP", "_DftRep"},
    {&Keys::PRDREP_Name, "PRDREP", "_Name"},
    {&Keys::PRDREP_FormerNames, "PRDREP", "_FormerNames"},
    {&Keys::PRDREP_Shapes, "PRDREP", "_Shapes"},
    {&Keys::PRDREP_Version, "PRDREP", "_Version"},
    {&Keys::CONNECTION_ShapeConnector, "CONNECTION", "_ShapeConnector"},
    {&Keys::CONNECTION_ToConnectorsFamily, "CONNECTION", "_ToConnectorsFamily"},
    {&Keys::CONNECTION_MatchingTypes, "CONNECTION", "_MatchingTypes"},
    {&Keys::CONNECTION_hasProxies, "CONNECTION", "_hasProxies"},
    {&Keys::CONNECTOR_ShapeConnector, "CONNECTOR", "_ShapeConnector"},
    {&Keys::CONNECTOR_Connections, "CONNECTOR", "_Connections"},
    {&Keys::CONNECTOR_FamiliesList, "CONNECTOR", "_FamiliesList"},
    {&Keys::CONNECTOR_geosynchrots, "CONNECTOR", "_geosynchrots"},
    {&Keys::CONNECTOR_TechnoLinkAttr, "CONNECTOR", "_TechnoLinkAttr"},
    {&Keys::PUBLISHING_PubName, "PUBLISHING", "_PubName"},
    {&Keys::PUBLISHING_Pointage, "PUBLISHING", "_Pointage"},
    {&Keys::PUBLISHING_Etiquette, "PUBLISHING", "_Etiquette"},
    {&Keys::PUBLISHING_ToProxy, "PUBLISHING", "_ToProxy"},
    {&Keys::PUBLISHING_PointageTechno, "PUBLISHING", "_PointageTechno"},
    {&Keys::PUBLISHING_ModifiersTS, "PUBLISHING", "_ModifiersTS"},
    {&Keys::PRDCTXINPUT_Ctx, "PRDCTXINPUT", "_Ctx"},
    {&Keys::PRDCTXINPUT_CntrPtr, "PRDCTXINPUT", "_CntrPtr"},
    {&Keys::PRDCTXINPUT_CntrName, "PRDCTXINPUT", "_CntrName"},
    {&Keys::PRDCTXINPUT_ModifiersTS, "PRDCTXINPUT", "_ModifiersTS"},
    {&Keys::PRDCTXINPUT_ToProxy, "PRDCTXINPUT", "_ToProxy"},
    {&Keys::PRDCTXINPUT_TechnoPath, "PRDCTXINPUT", "_TechnoPath"},
    {&Keys::PRDCTXREPO_Ctx, "PRDCTXREPO", "_Ctx"},
    {&Keys::PRDCTXREPO_Inputs, "PRDCTXREPO", "_Inputs"},
    {&Keys::PRDCTXREPO_AggrInputs, "PRDCTXREPO", "_AggrInputs"},
    {&Keys::PRDCTXREPO_LinkType, "PRDCTXREPO", "_LinkType"},
    {&Keys::INPUT_TechnoPath, "INPUT", "_TechnoPath"},
    {&Keys::INPUT_ModifiersTS, "INPUT", "_ModifiersTS"},
    {&Keys::ASMDISCIPLINE_hasConnections, "ASMDISCIPLINE", "_hasConnections"},
    {&Keys::ASMGEOMETRY_Position, "ASMGEOMETRY", "_Position"},
    {&Keys::ASMGEOMETRY_MasterShapeRep, "ASMGEOMETRY", "_MasterShapeRep"},
    {&Keys::ASMSHAPEREP_Shape, "ASMSHAPEREP", "_Shape"},
    {&Keys::CONNECTORSFAMILY_ToConnectors, "CONNECTORSFAMILY", "_ToConnectors"},
    {&Keys::CONNECTORSFAMILY_ToPublicNames, "CONNECTORSFAMILY", "_ToPublicNames"},
    {&Keys::CONNECTORSFAMILY_TechnoPath, "CONNECTORSFAMILY", "_TechnoPath"},
    {&Keys::CONNECTORSFAMILY_ToProxies, "CONNECTORSFAMILY", "_ToProxies"},
    {&Keys::PRDCONNECTION_Connections, "PRDCONNECTION", "_Connections"},
    {&Keys::PRDCONNECTION_Links, "PRDCONNECTION", "_Links"},
    {&Keys::PRDCXLINKS_Connections, "PRDCXLINKS", "_Connections"},
    {&Keys::PRDCXLINK_Connection, "PRDCXLINK", "_Connection"},
};

KIVISpecAttrAccess_var FindStartUp(const KIVUnicodeString& name) {
  return KIVOsmSUHandler(name, "", kPrdModelCatalog).RetrieveSU();
}

KIVISpecAttrKey_var RetrieveProductModelAttrKey(const char* startUp, const char* attribute) {
  const KIVISpecAttrAccess_var access = FindStartUp(startUp);
  return access ? access->GetAttrKey(attribute) : nullptr;
}

}  // namespace

// A global object: catalogs and their keys last as long as the process, and not only for a session.
KIVPrdModelAccess KIVPrdModelAccess::_MA;

KIVPrdModelAccess::KIVPrdModelAccess() = default;

KIVPrdModelAccess::KIVPrdModelAccess(const KIVPrdModelAccess&) {}

KIVPrdModelAccess::~KIVPrdModelAccess() = default;

void KIVPrdModelAccess::StaticExtract(const KIVIContainer_var& container) {
  _MA.Extract(container);
}

void KIVPrdModelAccess::Extract(const KIVIContainer_var&) {
  if (m_productStartUp) return;
  for (const auto& key : kKeys) {
    this->*key.member = RetrieveProductModelAttrKey(key.startUp, key.attribute);
  }
  m_productStartUp = FindStartUp(ASMPRODUCT);
  m_filled = true;
}

void KIVPrdModelAccess::Unset() {
  m_productStartUp = nullptr;
  m_filled = false;
}

void KIVPrdModelAccess::AddRef() {
  if (_MA.m_filled) ++_MA.m_users;
}

void KIVPrdModelAccess::Release() {
  if (_MA.m_filled && _MA.m_users > 0 && --_MA.m_users == 0) _MA.Unset();
}

unsigned char KIVPrdModelAccess::ValidProduct(const KIVBaseUnknown* object) {
  return object && !object->IsEqual(m_productStartUp);
}
