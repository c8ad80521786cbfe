#pragma once

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIContainer)

/// The attribute keys of "ProductModel.feat", looked up once: finding a key by name is too slow for
/// code that runs for each component. Read them as `kPrdKeys.ASMPRODUCT_Component`.
class KIVPrdModelAccess {
 public:
  /// Filled when the first product container starts.
  static KIVPrdModelAccess _MA;
  KIVPrdModelAccess();

  /// Copies nothing: the new cache is empty.
  KIVPrdModelAccess(const KIVPrdModelAccess&);
  virtual ~KIVPrdModelAccess();

  /// Fills `_MA` unless it is filled. The catalog must be open; the container is not consulted.
  static void StaticExtract(const KIVIContainer_var& container);

  static bool IsFilled() { return _MA.m_filled; }

  /// Count the users of a filled cache. The last release lets go of the product start-up; the keys
  /// stay, and the next StaticExtract takes it again.
  static void AddRef();
  static void Release();

  /// Whether the object can be a product: 0 for null and for the start-up "ASMPRODUCT" itself, 1
  /// for anything else.
  unsigned char ValidProduct(const KIVBaseUnknown* object);

  // One key for each attribute, named <start-up><attribute>. A key is empty until the cache is
  // filled, and stays so when the catalog lacks the attribute.

  KIVISpecAttrKey_var ASMPRODUCT_Component;
  KIVISpecAttrKey_var ASMPRODUCT_Connectors;
  KIVISpecAttrKey_var ASMPRODUCT_RepresentedBy;
  KIVISpecAttrKey_var ASMPRODUCT_BagRepsList;
  KIVISpecAttrKey_var ASMPRODUCT_CtxRepos;
  KIVISpecAttrKey_var ASMPRODUCT_PubConnectors;
  KIVISpecAttrKey_var ASMPRODUCT_AttrForLiterals;
  KIVISpecAttrKey_var ASMPRODUCT_BOMRefLiterals;
  KIVISpecAttrKey_var ASMPRODUCT_RefProduct;
  KIVISpecAttrKey_var ASMPRODUCT_PartNumber;
  KIVISpecAttrKey_var ASMPRODUCT_Revision;
  KIVISpecAttrKey_var ASMPRODUCT_Source;
  KIVISpecAttrKey_var ASMPRODUCT_Definition;
  KIVISpecAttrKey_var ASMPRODUCT_Nomenclature;
  KIVISpecAttrKey_var ASMPRODUCT_DescriptionRef;
  KIVISpecAttrKey_var ASMPRODUCT_InstanceName;
  KIVISpecAttrKey_var ASMPRODUCT_Renames;
  KIVISpecAttrKey_var ASMPRODUCT_ComponentActivationState;
  KIVISpecAttrKey_var ASMPRODUCT_DescriptionInst;
  KIVISpecAttrKey_var ASMPRODUCT_PrdVersion;
  KIVISpecAttrKey_var ASMPRODUCT_LGnumber;
  KIVISpecAttrKey_var ASMPRODUCT_number;

  KIVISpecAttrKey_var PRDBAGOFREPS_Position;
  KIVISpecAttrKey_var PRDBAGOFREPS_Shapes;
  KIVISpecAttrKey_var PRDBAGOFREPS_ShapeNames;
  KIVISpecAttrKey_var PRDBAGOFREPS_DefaultShape;
  KIVISpecAttrKey_var PRDBAGOFREPS_DftName;

  KIVISpecAttrKey_var PRDBAGREP_Version;
  KIVISpecAttrKey_var PRDBAGREP_Position;
  KIVISpecAttrKey_var PRDBAGREP_Reps;
  KIVISpecAttrKey_var PRDBAGREP_DftRep;

  KIVISpecAttrKey_var PRDREP_Name;
  KIVISpecAttrKey_var PRDREP_FormerNames;
  KIVISpecAttrKey_var PRDREP_Shapes;
  KIVISpecAttrKey_var PRDREP_Version;

  KIVISpecAttrKey_var CONNECTION_ShapeConnector;
  KIVISpecAttrKey_var CONNECTION_ToConnectorsFamily;
  KIVISpecAttrKey_var CONNECTION_MatchingTypes;
  KIVISpecAttrKey_var CONNECTION_hasProxies;

  KIVISpecAttrKey_var CONNECTOR_ShapeConnector;
  KIVISpecAttrKey_var CONNECTOR_Connections;
  KIVISpecAttrKey_var CONNECTOR_FamiliesList;
  KIVISpecAttrKey_var CONNECTOR_geosynchrots;
  KIVISpecAttrKey_var CONNECTOR_TechnoLinkAttr;

  KIVISpecAttrKey_var PUBLISHING_PubName;
  KIVISpecAttrKey_var PUBLISHING_Pointage;
  KIVISpecAttrKey_var PUBLISHING_Etiquette;
  KIVISpecAttrKey_var PUBLISHING_ToProxy;
  KIVISpecAttrKey_var PUBLISHING_PointageTechno;
  KIVISpecAttrKey_var PUBLISHING_ModifiersTS;

  KIVISpecAttrKey_var PRDCTXINPUT_Ctx;
  KIVISpecAttrKey_var PRDCTXINPUT_CntrPtr;
  KIVISpecAttrKey_var PRDCTXINPUT_CntrName;
  KIVISpecAttrKey_var PRDCTXINPUT_ModifiersTS;
  KIVISpecAttrKey_var PRDCTXINPUT_ToProxy;
  KIVISpecAttrKey_var PRDCTXINPUT_TechnoPath;

  KIVISpecAttrKey_var PRDCTXREPO_Ctx;
  KIVISpecAttrKey_var PRDCTXREPO_Inputs;
  KIVISpecAttrKey_var PRDCTXREPO_AggrInputs;
  KIVISpecAttrKey_var PRDCTXREPO_LinkType;

  KIVISpecAttrKey_var INPUT_TechnoPath;
  KIVISpecAttrKey_var INPUT_ModifiersTS;

  KIVISpecAttrKey_var ASMDISCIPLINE_hasConnections;

  KIVISpecAttrKey_var ASMGEOMETRY_Position;
  KIVISpecAttrKey_var ASMGEOMETRY_MasterShapeRep;

  KIVISpecAttrKey_var ASMSHAPEREP_Shape;

  KIVISpecAttrKey_var CONNECTORSFAMILY_ToConnectors;
  KIVISpecAttrKey_var CONNECTORSFAMILY_ToPublicNames;
  KIVISpecAttrKey_var CONNECTORSFAMILY_TechnoPath;
  KIVISpecAttrKey_var CONNECTORSFAMILY_ToProxies;

  KIVISpecAttrKey_var PRDCONNECTION_Connections;
  KIVISpecAttrKey_var PRDCONNECTION_Links;

  KIVISpecAttrKey_var PRDCXLINKS_Connections;

  KIVISpecAttrKey_var PRDCXLINK_Connection;

 protected:
  void Extract(const KIVIContainer_var& container);
  void Unset();

 private:
  KIVBaseUnknown_var m_productStartUp;
  int m_users = 0;
  bool m_filled = false;
};

/// The one cache, under the name by which the module reads it.
inline constexpr const KIVPrdModelAccess& kPrdKeys = KIVPrdModelAccess::_MA;
