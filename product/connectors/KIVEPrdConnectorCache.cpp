#include <algorithm>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/connectors/KIVEPrdConnector.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

/// A connector that remembers its target. Connector features use this class; KIVEPrdConnector is
/// only its base.
class KIVEPrdConnectorCache final : public KIVEPrdConnector {
  KIV_CLASS(KIVEPrdConnectorCache)

 public:
  KIVILinkableObject_var GiveReferenceObject() override {
    if (KIVPrdDevelFlags::PS_DisableTechnoCache()) return KIVEPrdConnector::GiveReferenceObject();
    if (m_target && !m_target->IsNull() && m_targetVersion == GetVersion() && IsPlaceThere() &&
        !IsDeactivated()) {
      return m_target;
    }
    m_target = nullptr;
    m_place = nullptr;
    const KIVILinkableObject_var target = KIVEPrdConnector::GiveReferenceObject();
    if (target && MayKeep(target)) {
      m_target = target;
      m_targetVersion = GetVersion();
    }
    return target;
  }

  /// The names from the topmost father down to the connector, with "/" between them. Empty when
  /// the connector's name holds no ".".
  KIVUnicodeString ConnectorSpecPath() {
    KIVUnicodeString path = GetName();
    if (path.SearchSubString(".") < 0) return {};
    for (KIVISpecObject_var father = GetFather(); father; father = father->GetFather()) {
      path = father->GetName() + "/" + path;
    }
    return path;
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    m_target = nullptr;
    m_place = nullptr;
    return KIVEPrdConnector::ChangeComponentState(from, to, context);
  }

 private:
  /// Tells whether anything has changed since the target was looked up. Undo and redo announce
  /// nothing, so the time stamps and the component are compared each time.
  struct Version {
    KIVBaseUnknown_var part;
    unsigned resets = 0;
    unsigned referenceResets = 0;
    int stamp = 0;
    int referenceStamp = 0;

    bool operator==(const Version&) const = default;
  };

  Version GetVersion() {
    const KIVNoLoadScope noLoad;
    const KIVEPrdConnector_var reference = _GetReferenceCtor();
    return {KIVSpecStructure::StartUpOf(KIVSpecStructure::FatherOf(reference)), GetResets(),
            reference->GetResets(), GetTimeStamp(), reference->GetTimeStamp()};
  }

  /// False for the types of connectors and targets that change their target without a notification.
  bool MayKeep(const KIVILinkableObject_var& target) {
    constexpr const char* kConnectors[] = {"RoutableConnector", "Fluidic_Connector",
                                           "WRQTagConnector", "ElecPhysicalCtr",
                                           "KIVEleCableRouteCtr"};
    if (std::ranges::any_of(kConnectors, [&](const char* type) { return IsAKindOf(type) != 0; })) {
      return false;
    }
    KIVDocument* const document = PrdDocumentOf(target);
    if (target->IsAKindOf("KIVGeometry") && document != PrdReferenceDocumentOf(GetFather())) {
      const KIVNoLoadScope noLoad;
      const KIVIProduct_var part = PrdGiveDocRootProduct(document);
      if (part) m_place = part->FindInstance(GetFather());
      if (part && !m_place) return false;
    }
    const KIVISpecObject_var feature(target);
    if (!feature) return true;
    const KIVUnicodeString type = feature->GetType();
    return type != "KIVQRM_UserPattern" && type != "MechanicalTool" && type != "PLVExtract";
  }

  bool IsPlaceThere() {
    return !m_place ||
           (!m_place->IsNull() && PrdReferenceDocumentOf(m_place) == PrdDocumentOf(m_target));
  }

  KIVILinkableObject_var m_target;
  // The component that has the target, when the target lies below the product.
  KIVIProduct_var m_place;
  Version m_targetVersion;
};

KIV_DEFINE_CLASS(KIVEPrdConnectorCache, KIVEPrdConnector, KIVDataExtension, "CONNECTOR")
KIV_TIE(KIVIConnector, KIVEPrdConnectorCache)
