/*
 * Keeps the result of the base class's target lookup, so that repeated requests need no new one.
 * GiveReferenceObject hands out the kept target only while the version and the place noted with it
 * still match the present state; otherwise it looks the target up again and lets MayKeep decide
 * whether to store it. A change of component state drops both target and place.
 */
#include "product/connectors/KIVEPrdConnectorCache.h"

#include <algorithm>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVEPrdConnectorCache, KIVEPrdConnector, KIVDataExtension, "CONNECTOR")
KIV_TIE(KIVIConnector, KIVEPrdConnectorCache)

KIVILinkableObject_var KIVEPrdConnectorCache::GiveReferenceObject() {
  if (KIVPrdDevelFlags::PS_DisableTechnoCache()) return KIVEPrdConnector::GiveReferenceObject();
  // A deactivated connector must go on to the base class, which sees to the watch and answers
  // null.
  if (m_target && !m_target->IsNull() && m_targetVersion == GetVersion() && IsPlaceThere() &&
      !IsDeactivated()) {
    return m_target;
  }
  // MayKeep writes m_place only for a component other than the father, so an old place would
  // otherwise outlive its target.
  m_target = nullptr;
  m_place = {};
  const KIVILinkableObject_var target = KIVEPrdConnector::GiveReferenceObject();
  if (target && MayKeep(target)) {
    m_target = target;
    // Read after the lookup, so that a count or stamp which the lookup itself changes does not
    // make the new entry stale.
    m_targetVersion = GetVersion();
  }
  return target;
}

// Puts each father's name in front: "C.1" below "B" below "A" gives "A/B/C.1".
KIVUnicodeString KIVEPrdConnectorCache::ConnectorSpecPath() {
  KIVUnicodeString path = GetName();
  if (path.SearchSubString(".") < 0) return {};
  for (KIVISpecObject_var father = GetFather(); father; father = father->GetFather()) {
    path = father->GetName() + "/" + path;
  }
  return path;
}

HRESULT KIVEPrdConnectorCache::ChangeComponentState(int from, int to, const void* context) {
  m_target = nullptr;
  m_place = {};
  return KIVEPrdConnector::ChangeComponentState(from, to, context);
}

// A copy takes its target from the reference connector, so the counts and stamps of both are
// compared.
KIVEPrdConnectorCache::Version KIVEPrdConnectorCache::GetVersion() {
  const KIVNoLoadScope noLoad;
  const KIVEPrdConnector_var reference = _GetReferenceCtor();
  return {KIVSpecStructure::StartUpOf(KIVSpecStructure::FatherOf(reference)), GetResets(),
          reference->GetResets(), GetTimeStamp(), reference->GetTimeStamp()};
}

bool KIVEPrdConnectorCache::IsPlaceThere() {
  const auto& [component, part] = m_place;
  return !component || (!component->IsNull() && component->GetReferenceProduct() == part);
}

/// False for the types of connectors and targets that change their target without a notification,
/// and for a face that the component does not have. Otherwise notes where the target lies.
bool KIVEPrdConnectorCache::MayKeep(const KIVILinkableObject_var& target) {
  constexpr const char* kConnectors[] = {"RoutableConnector", "Fluidic_Connector",
                                         "WRQTagConnector", "ElecPhysicalCtr",
                                         "KIVEleCableRouteCtr"};
  if (std::ranges::any_of(kConnectors, [&](const char* type) { return IsAKindOf(type) != 0; })) {
    return false;
  }
  const KIVNoLoadScope noLoad;
  const KIVIProduct_var component = FindPartWith(target);
  if (!component) return false;
  if (component != GetFather()) m_place = {component, component->GetReferenceProduct()};
  const KIVISpecObject_var feature(target);
  // A target that is no feature has no type to exclude.
  if (!feature) return true;
  const KIVUnicodeString type = feature->GetType();
  return type != "KIVQRM_UserPattern" && type != "MechanicalTool" && type != "PLVExtract";
}
