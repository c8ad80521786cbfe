#include "product/model/PrdUpgrade.h"

#include <memory>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdWalks.h"

namespace {

constexpr char kMasterRep[] = "Master3D";

/// The attributes that products of the first model lack.
constexpr struct {
  const char* name;
  TCKind kind;
  bool isList;
} kLaterAttributes[] = {
    {"_InstanceName", tk_string, false},       {"_BagRepsList", tk_specobject, true},
    {"_PrdVersion", tk_integer, false},        {"_PubConnectors", tk_specobject, true},
    {"_CtxRepos", tk_component, true},         {"_AttrForLiterals", tk_specobject, true},
    {"_BOMRefLiterals", tk_specobject, false}, {"_RefProduct", tk_component, false},
    {"_LGnumber", tk_specobject, false},       {"_number", tk_specobject, false}};

using Coefficients = std::unique_ptr<KIVRawColldouble>;

/// The key of the version, found by its name: the attribute can have been added to this one
/// feature, which then has a key of its own. Null when the feature lacks it.
KIVISpecAttrKey* VersionKey(const KIVISpecAttrAccess_var& product) {
  return product->GetAttrKey("_PrdVersion");
}

void CompleteFirstModel(const KIVISpecAttrAccess_var& product) {
  if (!VersionKey(product)) (void)KIVPrdUpdateStructureFromLocalR1(product);
}

KIVISpecAttrAccess_var GeometryOf(const KIVIProduct_var& product) {
  return product ? product->GetDiscipline(ASMGEOMETRY, /*create=*/0) : nullptr;
}

Coefficients PositionOf(const KIVISpecAttrAccess_var& geometry) {
  return Coefficients(geometry ? geometry->GetDoubleList(kPrdKeys.ASMGEOMETRY_Position) : nullptr);
}

KIVISpecAttrAccess_var MainBag(const KIVISpecAttrAccess_var& product, bool create = false) {
  return GetBagRepFeature(product, KIVRep3D, /*inContext=*/1, create, /*ownOnly=*/0);
}

void WritePosition(const KIVISpecAttrAccess_var& bag, const Coefficients& position) {
  if (bag && position) (void)bag->SetDoubleList(bag->GetAttrKey("_Position"), position.get());
}

/// The product that the feature was made from.
KIVIProduct_var SourceOf(const KIVISpecObject_var& instance) {
  return instance ? instance->GetReference() : nullptr;
}

KIVILinkableObject_var MasterShapeOf(const KIVISpecAttrAccess_var& geometry) {
  const KIVISpecAttrAccess_var master =
      geometry->GetSpecObject(kPrdKeys.ASMGEOMETRY_MasterShapeRep, 1);
  return master ? master->GetObject(kPrdKeys.ASMSHAPEREP_Shape) : nullptr;
}

/// The stored link to the shape of the product. It is known also while the document of the shape is
/// missing.
_SEQUENCE_octet MasterShapeLinkOf(const KIVISpecAttrAccess_var& geometry) {
  const KIVISpecAttrAccess_var master =
      geometry->GetSpecObject(kPrdKeys.ASMGEOMETRY_MasterShapeRep, 1);
  return master ? master->GetLink(kPrdKeys.ASMSHAPEREP_Shape) : _SEQUENCE_octet();
}

/// A bag of the current format, with the shapes of the old bag. Empty when one of the shapes is
/// refused.
KIVISpecObject_var ConvertBag(const KIVISpecObject_var& old) {
  const KIVIAsmPiecesFactory_var factory(old->GetFeatContainer());
  const KIVISpecObject_var bag = factory ? factory->CreateBagRep(old->GetName()) : nullptr;
  if (!bag) return nullptr;

  const KIVISpecAttrAccess_var stored(old);
  const KIVIProductRep_var shapes(old);
  for (int i = 1, count = shapes->GetSize(); i <= count; ++i) {
    const KIVUnicodeString name = stored->GetString(kPrdKeys.PRDBAGOFREPS_ShapeNames, i);
    const _SEQUENCE_octet link = stored->GetLink(kPrdKeys.PRDBAGOFREPS_Shapes, i);
    const KIVIPrsRep_var representation = factory->CreateRep(name);
    representation->SetName(name);
    HRESULT result =
        KIVISpecAttrAccess_var(bag)->AppendSpecObject(kPrdKeys.PRDBAGREP_Reps, representation);
    if (SUCCEEDED(result) && !link.empty()) result = representation->AddLink(link);
    if (FAILED(result)) {
      bag->remove(0);
      return nullptr;
    }
  }
  (void)KIVIProductRep_var(bag)->SetDefaultRep(shapes->GetDefaultName());
  return bag;
}

/// A product that shows a bag, and the settings that it gets back after the bag is replaced.
struct BagUser {
  KIVISpecObject_var product;
  KIVUnicodeString activeName;
  Coefficients position;  ///< Null when inherited: writing it would make a rigid assembly flexible.
};

std::vector<BagUser> ListUsers(const KIVISpecObject_var& old) {
  const KIVUnicodeString defaultName = KIVIProductRep_var(old)->GetDefaultName();
  std::vector<BagUser> users;
  PrdForEachInstance(old, [&](const KIVISpecObject_var& bag) {
    BagUser user{bag->GetFather(), KIVIProductRep_var(bag)->GetActiveName(), nullptr};
    if (!user.product) return;
    if (user.activeName.IsEmpty() || user.activeName == defaultName) user.activeName = "Default";
    if (KIVSpecIsLocalValue(bag, kPrdKeys.PRDBAGOFREPS_Position) == S_OK) {
      user.position.reset(
          KIVISpecAttrAccess_var(bag)->GetDoubleList(kPrdKeys.PRDBAGOFREPS_Position));
    }
    users.push_back(std::move(user));
  });
  return users;
}

void ReplaceBag(const KIVISpecAttrAccess_var& product, int rank, const KIVISpecObject_var& old) {
  const KIVISpecObject_var bag = ConvertBag(old);
  if (!bag) return;
  const bool isShown = old == MainBag(product);
  const std::vector<BagUser> users = ListUsers(old);
  for (const BagUser& user : users) {
    if (const KIVIProductInSession_var shown = user.product; shown && isShown) {
      (void)shown->SetActiveShapeRep(KIVILinkableObject_var(), 0, 0, KIVRep3D, 1, "");
    }
  }

  if (FAILED(product->SetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, bag, rank))) bag->remove(0);
  PrdCountAsChanged(PrdDocumentOf(product));

  for (const BagUser& user : users) {
    const KIVISpecAttrAccess_var values(user.product);
    WritePosition(values->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, rank), user.position);
    if (const KIVIProductInSession_var shown = user.product; shown && isShown) {
      (void)shown->SetActiveShapeRep(user.activeName, 0, 0, KIVRep3D, 1, /*persist=*/0);
    }
  }
}

}  // namespace

void PrdCountAsChanged(KIVDocument* upgraded) {
  if (!upgraded || upgraded->IsReadOnly() || upgraded->GetDirty()) return;
  upgraded->SetDirty(KIVDocument::ByStartUp);
}

HRESULT KIVPrdUpdateStructureFromLocalR1(const KIVIProduct_var& product) {
  const KIVISpecObject_var feature(product);
  const KIVISpecAttrAccess_var values(product);
  if (!feature || !values) return E_FAIL;

  KIVListValKIVISpecAttribute_var added;
  for (const auto& [name, kind, isList] : kLaterAttributes) {
    if (feature->GetAttribute(name)) continue;
    const KIVISpecAttribute_var attribute =
        isList ? feature->AddAttribute(name, tk_list, kind, KIVAttrIn)
               : feature->AddAttribute(name, kind, KIVAttrIn);
    if (attribute) added.Append(attribute);
  }
  if (!added.IsEmpty()) (void)feature->SynchronizeAllInstances(&added);
  return S_OK;
}

HRESULT KIVPrdBackDownStrings(const KIVIProduct_var& product) {
  if (const KIVISpecAttrAccess_var values = product) {
    (void)values->SetInteger(VersionKey(values), KIVPrdVersion3);
  }
  return S_OK;
}

HRESULT KIVPrdBackPlugPos(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var values(product);
  if (!values || VersionKey(values)) return E_FAIL;
  (void)KIVPrdUpdateStructureFromLocalR1(product);
  return S_FALSE;
}

HRESULT KIVPrdBackupPos(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var values(product);
  if (!values) return E_FAIL;
  CompleteFirstModel(values);
  const KIVISpecAttrAccess_var geometry = GeometryOf(product);
  const KIVISpecAttrAccess_var bag = geometry ? MainBag(values, /*create=*/true) : nullptr;
  if (!bag) return S_OK;

  WritePosition(bag, PositionOf(geometry));
  KIVISpecAttrKey* const version = VersionKey(values);
  if (!values->HasValue(version)) (void)values->SetInteger(version, KIVPrdVersion2);
  return S_OK;
}

HRESULT KIVPrdTranslate(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var values(product);
  if (!values) return E_FAIL;
  CompleteFirstModel(values);
  if (values->GetInteger(VersionKey(values)) == KIVPrdVersion3) return S_OK;
  const KIVISpecAttrAccess_var geometry = GeometryOf(product);
  if (!geometry) return S_OK;

  // Write the version first: the product reads it at its first use, and remembers it.
  (void)values->SetInteger(VersionKey(values), KIVPrdVersion3);
  const KIVIProductRep_var bag = GetBagOfReps(product, KIVRep3D, /*inContext=*/1, /*create=*/1);
  const _SEQUENCE_octet link = MasterShapeLinkOf(geometry);
  if (!bag || link.empty()) return S_OK;

  KIVILinkableObject_var shape = MasterShapeOf(geometry);
  const HRESULT result = shape ? bag->AddShape(shape, "", "", kMasterRep, /*force=*/1)
                               : bag->AddShape(link, kMasterRep);
  if (SUCCEEDED(result)) (void)bag->SetDefaultRep(kMasterRep);
  return S_OK;
}

HRESULT KIVPrdUpgradeBag(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var values(product);
  const int count = values ? values->GetListSize(kPrdKeys.ASMPRODUCT_BagRepsList) : 0;
  for (int rank = 1; rank <= count; ++rank) {
    const KIVIProductRep_var bag = values->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, rank);
    if (bag && bag->GetVersion() == KIVPrdVersion2) ReplaceBag(values, rank, bag);
  }
  return S_OK;
}

// The reference has a bag of its own now, which all its instances show. Removes the bag that this
// instance got earlier.
HRESULT PrdUpgradeBagRepLinks(const KIVIProduct_var& instance) {
  const KIVISpecObject_var original = MainBag(SourceOf(instance));
  if (!original) return S_OK;

  const KIVISpecAttrAccess_var values(instance);
  for (int rank = values->GetListSize(kPrdKeys.ASMPRODUCT_BagRepsList); rank >= 1; --rank) {
    const KIVISpecObject_var bag = values->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, rank);
    if (!bag || bag->GetName() != original->GetName()) continue;
    if (bag == original || bag->GetReference() == original) continue;
    if (FAILED(KIVISpecObject_var(instance)->RemoveComponent(bag))) continue;
    if (KIVDocument* document = PrdDocumentOf(instance)) document->SetModificationTimer(KIVTime());
  }
  return S_OK;
}

HRESULT PrdUpgradeInstanceFromRef(const KIVIProduct_var& instance) {
  (void)PrdUpgradeBagRepLinks(instance);
  if (const KIVISpecAttrAccess_var source = SourceOf(instance)) {
    const KIVISpecAttrAccess_var values(instance);
    (void)values->SetInteger(VersionKey(values), source->GetInteger(VersionKey(source)));
  }
  return S_OK;
}

HRESULT PrdUpgradeGeometryToBag(const KIVIProduct_var& instance) {
  const Coefficients position = PositionOf(GeometryOf(instance));
  (void)PrdUpgradeInstanceFromRef(instance);
  WritePosition(MainBag(instance), position);
  return S_OK;
}
