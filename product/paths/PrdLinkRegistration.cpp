/*
 * Keeps track of where one link is registered, so that a single Leave takes it out of all those
 * places. A link is recorded either with a connector and a path, or at the places that its path
 * reaches by name. Moving to another place always goes through Leave first.
 */
#include "product/paths/PrdLinkRegistration.h"

#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/pointing/PrdPointing.h"

class KIVEPrdLinkRegistration final : public KIVIPrdLinkRegistration {
  KIV_CLASS(KIVEPrdLinkRegistration)

 public:
  void MoveTo(const KIVIConnector_var& connector, const KIVUnicodeString& path) override {
    if (connector != m_connector || path != m_path) Leave();
    m_connector = connector;
    m_path = path;
  }

  void MoveTo(const PrdPathReach& reach, const PrdPathReach& named) override {
    Leave();
    m_places.Register(GetImpl(), reach);
    m_places.Register(GetImpl(), named);
  }

  void Leave() override {
    m_places.Leave(GetImpl());
    // The local variable holds the connector while the link is taken out of both kinds of inverse
    // links.
    const KIVIConnector_var connector = std::move(m_connector);
    if (const KIVIDatedInverseLinks_var dated{connector}) (void)dated->RemoveInverseLink(this);
    if (const auto plain = KIVIPrdInverseLink_var::Existing(connector)) {
      plain->RemoveInverseLink(GetImpl());
    }
  }

  void LeaveIfStale(const KIVUnicodeString& path) override {
    // Without a recorded connector nothing happens, so registrations in m_places stay.
    if (m_connector && (path != m_path || m_connector->IsNull())) Leave();
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    to == KIVComponentLive ? PrdFollowPathWhenReplayed(this) : Leave();
    return KIVIPrdLinkRegistration::ChangeComponentState(from, to, context);
  }

 private:
  KIVIConnector_var m_connector;
  KIVUnicodeString m_path;
  PrdPathPlaces m_places;
};

KIV_DEFINE_CLASS(KIVEPrdLinkRegistration, KIVBaseUnknown, KIVDataExtension, "CONNECTORSFAMILY",
                 "PRDCTXINPUT", "PRDLINK")
KIV_TIE(KIVIPrdLinkRegistration, KIVEPrdLinkRegistration)
