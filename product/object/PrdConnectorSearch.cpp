#include "product/object/PrdConnectorSearch.h"

#include <algorithm>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

// A connector is mostly found through its target, which lists the connectors that point at it.
// KIVIPrdIndirectConnectors knows the connectors that their target does not list: those of a
// derived type, those that reach the target by a path, and those that find it by its name, because
// the part was replaced by another version.

namespace {

/// Reads the target of a connector also when its product is switched off, and the connector itself
/// no longer answers.
KIVILinkableObject_var TargetOf(const KIVIConnector_var& connector, bool isActive) {
  const KIVEPrdConnectorCalls_var hidden(isActive ? nullptr : connector);
  return hidden ? hidden->GiveTarget() : connector->GiveReferenceObject();
}

}  // namespace

/// Knows which connectors of a product are not listed by their targets, as positions in the
/// product's list of connectors. Only products with a long list have this extension.
KIV_INTERFACE(KIVIPrdIndirectConnectors, "")
class KIVIPrdIndirectConnectors : public virtual KIVBaseUnknown {
 public:
  virtual const std::vector<int>& GetPositions() = 0;
  virtual HRESULT Append(KIVISpecObject* connector) = 0;
};

class KIVEPrdIndirectConnectors final : public KIVIPrdIndirectConnectors {
  KIV_CLASS(KIVEPrdIndirectConnectors)

 public:
  const std::vector<int>& GetPositions() override {
    ForgetIfChanged();
    const KIVISpecAttrAccess_var product(this);
    for (const int count = product->GetListSize(kPrdKeys.ASMPRODUCT_Connectors); m_seen < count;) {
      const KIVISpecObject_var connector =
          product->GetSpecObject(kPrdKeys.ASMPRODUCT_Connectors, ++m_seen);
      if (connector && IsIndirect(connector)) m_positions.push_back(m_seen);
    }
    return m_positions;
  }

  HRESULT Append(KIVISpecObject* connector) override {
    ForgetIfChanged();
    const HRESULT result =
        KIVISpecAttrAccess_var(this)->AppendSpecObject(kPrdKeys.ASMPRODUCT_Connectors, connector);
    m_version = GetVersion();
    return result;
  }

 private:
  /// The product and its references, each with the time stamp of its list of connectors.
  using Version = std::vector<std::pair<const KIVBaseUnknown*, int>>;

  bool IsIndirect(const KIVISpecObject_var& connector) {
    const KIVISpecAttrAccess_var attributes(connector);
    if (connector->GetType() != "CONNECTOR" ||
        attributes->HasAttribute(kPrdKeys.CONNECTOR_TechnoLinkAttr)) {
      return true;
    }
    const KIVILinkableObject_var named =
        attributes->GetObject(kPrdKeys.CONNECTOR_ShapeConnector, 0, IN_SESSION);
    return PrdDocumentOf(named) != PrdReferenceDocumentOf(this) &&
           TargetOf(connector, KIVPrdGhostServices::IsActiveInStructure(GetImpl())) != named;
  }

  Version GetVersion() {
    const KIVNoLoadScope noLoad;
    Version version;
    for (KIVISpecObject_var each(this); each; each = each->GetReference()) {
      version.emplace_back(each->GetImpl(), KIVISpecAttrAccess_var(each)->GetAttrTimeStamp(
                                                kPrdKeys.ASMPRODUCT_Connectors));
    }
    return version;
  }

  void ForgetIfChanged() {
    Version version = GetVersion();
    if (version == m_version) return;
    m_version = std::move(version);
    m_positions.clear();
    m_seen = 0;
  }

  Version m_version;
  std::vector<int> m_positions;
  int m_seen = 0;  ///< The number of connectors, from the first one on, that were searched.
};

KIV_DEFINE_CLASS(KIVEPrdIndirectConnectors, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdIndirectConnectors, KIVEPrdIndirectConnectors)

namespace {

/// For a list of up to this many connectors, asking each of them is cheaper than asking a target
/// that many products point at.
constexpr int kShortList = 32;

/// The positions of the connectors that may lead to the target, ascending.
std::vector<int> ListCandidates(KIVISpecObject* product, const KIVISpecAttrAccess_var& target) {
  std::vector<int> positions = KIVIPrdIndirectConnectors_var(product)->GetPositions();
  const KIVISpecAttrAccess_var attributes(product);
  for (KIVISpecObject_var connector :
       TakeList(target->ListPointingObjects(nullptr, kPrdKeys.CONNECTOR_ShapeConnector))) {
    if (connector->GetFather() != product) connector = KIVSpecCopies::GetCopy(product, connector);
    if (connector) {
      positions.push_back(attributes->GetPosition(kPrdKeys.ASMPRODUCT_Connectors, connector));
    }
  }
  std::ranges::sort(positions);
  return positions;
}

}  // namespace

KIVIConnector_var PrdFindConnector(KIVISpecObject* product, const KIVILinkableObject_var& target) {
  if (!target) return nullptr;
  const KIVISpecAttrAccess_var attributes(product);
  const bool isActive = KIVPrdGhostServices::IsActiveInStructure(product);
  const auto matchAt = [&](int position) {
    const KIVIConnector_var connector(
        attributes->GetObject(kPrdKeys.ASMPRODUCT_Connectors, position));
    return connector && TargetOf(connector, isActive) == target ? connector : nullptr;
  };

  const int count = attributes->GetListSize(kPrdKeys.ASMPRODUCT_Connectors);
  if (const KIVISpecAttrAccess_var feature{target}; feature && count > kShortList) {
    for (const int position : ListCandidates(product, feature)) {
      if (const KIVIConnector_var found = matchAt(position)) return found;
    }
    return nullptr;
  }
  for (int position = 1; position <= count; ++position) {
    if (const KIVIConnector_var found = matchAt(position)) return found;
  }
  return nullptr;
}

HRESULT PrdAppendConnector(KIVISpecObject* product, KIVISpecObject* connector) {
  if (const auto index = KIVIPrdIndirectConnectors_var::Existing(product)) {
    return index->Append(connector);
  }
  return KIVISpecAttrAccess_var(product)->AppendSpecObject(kPrdKeys.ASMPRODUCT_Connectors,
                                                           connector);
}
