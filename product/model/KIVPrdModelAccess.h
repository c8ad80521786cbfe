#pragma once

#include <vector>

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIContainer)

/// The attribute keys of "ProductModel.feat", looked up once: finding a key by name is too slow for
/// code that runs for each component. Read them as `kPrdKeys.ASMPRODUCT_Component`.
class KIVPrdModelAccess {
 public:
  /// The key of one attribute. The cache lists its keys, and finds them by these names.
  struct Key : KIVISpecAttrKey_var {
    Key(KIVPrdModelAccess* cache, const char* startUp, const char* attribute)
        : startUp(startUp), attribute(attribute) {
      cache->m_keys.push_back(this);
    }
    Key(const Key&) = delete;
    using KIVISpecAttrKey_var::operator=;

    const char* const startUp;
    const char* const attribute;
  };

  /// The one cache of attribute keys that the process uses; kPrdKeys reads it. Filled when the
  /// first product container starts.
  static KIVPrdModelAccess _MA;
  KIVPrdModelAccess() = default;

  /// Copies nothing: the new cache is empty.
  KIVPrdModelAccess(const KIVPrdModelAccess&) {}
  virtual ~KIVPrdModelAccess() = default;

  /// Looks up all keys in the open catalog and stores them in the cache `_MA`, unless it is filled.
  /// `container` is not read.
  static void StaticExtract(const KIVIContainer_var& container);

  static bool IsFilled() { return _MA.m_filled; }

  /// Count the users of the cache `_MA`. The last Release makes it let go of the start-up
  /// "ASMPRODUCT", but the keys stay usable. The next StaticExtract fills the cache again.
  static void AddRef();
  static void Release();

  /// Whether the object can be a product: 0 for null and for the start-up "ASMPRODUCT" itself, 1
  /// for anything else.
  unsigned char ValidProduct(const KIVBaseUnknown* object);

 private:
  std::vector<Key*> m_keys;  // before the keys, which enter themselves here

 public:
  // One key for each attribute, named <start-up><attribute>. A key is empty until the cache is
  // filled, and stays so when the catalog lacks the attribute.

  Key ASMPRODUCT_Component{this, "ASMPRODUCT", "_Component"};
  Key ASMPRODUCT_Connectors{this, "ASMPRODUCT", "_Connectors"};
  Key ASMPRODUCT_RepresentedBy{this, "ASMPRODUCT", "_RepresentedBy"};
  Key ASMPRODUCT_BagRepsList{this, "ASMPRODUCT", "_BagRepsList"};
  Key ASMPRODUCT_CtxRepos{this, "ASMPRODUCT", "_CtxRepos"};
  Key ASMPRODUCT_PubConnectors{this, "ASMPRODUCT", "_PubConnectors"};
  Key ASMPRODUCT_AttrForLiterals{this, "ASMPRODUCT", "_AttrForLiterals"};
  Key ASMPRODUCT_BOMRefLiterals{this, "ASMPRODUCT", "_BOMRefLiterals"};
  Key ASMPRODUCT_RefProduct{this, "ASMPRODUCT", "_RefProduct"};
  Key ASMPRODUCT_PartNumber{this, "ASMPRODUCT", "_PartNumber"};
  Key ASMPRODUCT_Revision{this, "ASMPRODUCT", "_Revision"};
  Key ASMPRODUCT_Source{this, "ASMPRODUCT", "_Source"};
  Key ASMPRODUCT_Definition{this, "ASMPRODUCT", "_Definition"};
  Key ASMPRODUCT_Nomenclature{this, "ASMPRODUCT", "_Nomenclature"};
  Key ASMPRODUCT_DescriptionRef{this, "ASMPRODUCT", "_DescriptionRef"};
  Key ASMPRODUCT_InstanceName{this, "ASMPRODUCT", "_InstanceName"};
  Key ASMPRODUCT_Renames{this, "ASMPRODUCT", "_Renames"};
  Key ASMPRODUCT_ComponentActivationState{this, "ASMPRODUCT", "_ComponentActivationState"};
  Key ASMPRODUCT_DescriptionInst{this, "ASMPRODUCT", "_DescriptionInst"};
  Key ASMPRODUCT_PrdVersion{this, "ASMPRODUCT", "_PrdVersion"};
  Key ASMPRODUCT_LGnumber{this, "ASMPRODUCT", "_LGnumber"};
  Key ASMPRODUCT_number{this, "ASMPRODUCT", "_number"};

  Key PRDBAGOFREPS_Position{this, "PRDBAGOFREPS", "_Position"};
  Key PRDBAGOFREPS_Shapes{this, "PRDBAGOFREPS", "_Shapes"};
  Key PRDBAGOFREPS_ShapeNames{this, "PRDBAGOFREPS", "_ShapeNames"};
  Key PRDBAGOFREPS_DefaultShape{this, "PRDBAGOFREPS", "_DefaultShape"};
  Key PRDBAGOFREPS_DftName{this, "PRDBAGOFREPS", "_DftName"};

  Key PRDBAGREP_Version{this, "PRDBAGREP", "_Version"};
  Key PRDBAGREP_Position{this, "PRDBAGREP", "_Position"};
  Key PRDBAGREP_Reps{this, "PRDBAGREP", "_Reps"};
  Key PRDBAGREP_DftRep{this, "PRDBAGREP", "_DftRep"};

  Key PRDREP_Name{this, "PRDREP", "_Name"};
  Key PRDREP_FormerNames{this, "PRDREP", "_FormerNames"};
  Key PRDREP_Shapes{this, "PRDREP", "_Shapes"};
  Key PRDREP_Version{this, "PRDREP", "_Version"};

  Key CONNECTION_ShapeConnector{this, "CONNECTION", "_ShapeConnector"};
  Key CONNECTION_ToConnectorsFamily{this, "CONNECTION", "_ToConnectorsFamily"};
  Key CONNECTION_MatchingTypes{this, "CONNECTION", "_MatchingTypes"};
  Key CONNECTION_hasProxies{this, "CONNECTION", "_hasProxies"};

  Key CONNECTOR_ShapeConnector{this, "CONNECTOR", "_ShapeConnector"};
  Key CONNECTOR_Connections{this, "CONNECTOR", "_Connections"};
  Key CONNECTOR_FamiliesList{this, "CONNECTOR", "_FamiliesList"};
  Key CONNECTOR_geosynchrots{this, "CONNECTOR", "_geosynchrots"};
  Key CONNECTOR_TechnoLinkAttr{this, "CONNECTOR", "_TechnoLinkAttr"};

  Key PUBLISHING_PubName{this, "PUBLISHING", "_PubName"};
  Key PUBLISHING_Pointage{this, "PUBLISHING", "_Pointage"};
  Key PUBLISHING_Etiquette{this, "PUBLISHING", "_Etiquette"};
  Key PUBLISHING_ToProxy{this, "PUBLISHING", "_ToProxy"};
  Key PUBLISHING_PointageTechno{this, "PUBLISHING", "_PointageTechno"};
  Key PUBLISHING_ModifiersTS{this, "PUBLISHING", "_ModifiersTS"};

  Key PRDCTXINPUT_Ctx{this, "PRDCTXINPUT", "_Ctx"};
  Key PRDCTXINPUT_CntrPtr{this, "PRDCTXINPUT", "_CntrPtr"};
  Key PRDCTXINPUT_CntrName{this, "PRDCTXINPUT", "_CntrName"};
  Key PRDCTXINPUT_ModifiersTS{this, "PRDCTXINPUT", "_ModifiersTS"};
  Key PRDCTXINPUT_ToProxy{this, "PRDCTXINPUT", "_ToProxy"};
  Key PRDCTXINPUT_TechnoPath{this, "PRDCTXINPUT", "_TechnoPath"};
  Key PRDCTXINPUT_WasUnset{this, "PRDCTXINPUT", "_WasUnset"};

  Key PRDCTXREPO_Ctx{this, "PRDCTXREPO", "_Ctx"};
  Key PRDCTXREPO_Inputs{this, "PRDCTXREPO", "_Inputs"};
  Key PRDCTXREPO_AggrInputs{this, "PRDCTXREPO", "_AggrInputs"};
  Key PRDCTXREPO_LinkType{this, "PRDCTXREPO", "_LinkType"};

  Key INPUT_TechnoPath{this, "INPUT", "_TechnoPath"};
  Key INPUT_ModifiersTS{this, "INPUT", "_ModifiersTS"};

  Key ASMDISCIPLINE_hasConnections{this, "ASMDISCIPLINE", "_hasConnections"};

  Key ASMGEOMETRY_Position{this, "ASMGEOMETRY", "_Position"};
  Key ASMGEOMETRY_MasterShapeRep{this, "ASMGEOMETRY", "_MasterShapeRep"};

  Key ASMSHAPEREP_Shape{this, "ASMSHAPEREP", "_Shape"};

  Key CONNECTORSFAMILY_ToConnectors{this, "CONNECTORSFAMILY", "_ToConnectors"};
  Key CONNECTORSFAMILY_ToPublicNames{this, "CONNECTORSFAMILY", "_ToPublicNames"};
  Key CONNECTORSFAMILY_TechnoPath{this, "CONNECTORSFAMILY", "_TechnoPath"};
  Key CONNECTORSFAMILY_ToProxies{this, "CONNECTORSFAMILY", "_ToProxies"};

  Key PRDCONNECTION_Connections{this, "PRDCONNECTION", "_Connections"};
  Key PRDCONNECTION_Links{this, "PRDCONNECTION", "_Links"};

  Key PRDCXLINKS_Connections{this, "PRDCXLINKS", "_Connections"};

  Key PRDCXLINK_Connection{this, "PRDCXLINK", "_Connection"};

 protected:
  void Extract(const KIVIContainer_var& container);
  void Unset();

 private:
  KIVBaseUnknown_var m_productStartUp;
  int m_users = 0;
  bool m_filled = false;
};

/// The attribute keys of the catalog "ProductModel.feat", as `kPrdKeys.ASMPRODUCT_Component`.
inline constexpr const KIVPrdModelAccess& kPrdKeys = KIVPrdModelAccess::_MA;
