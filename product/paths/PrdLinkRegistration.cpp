#include "product/paths/PrdLinkRegistration.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVCallbacks.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"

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
    m_breaks.Add(GetImpl(), reach);
    m_breaks.Add(GetImpl(), named);
  }

  void Leave() override {
    m_breaks.Clear(GetImpl());
    const KIVIConnector_var connector = std::move(m_connector);
    if (const KIVIDatedInverseLinks_var dated{connector}) (void)dated->RemoveInverseLink(this);
    if (const auto plain = KIVIPrdInverseLink_var::Existing(connector)) {
      plain->RemoveInverseLink(GetImpl());
    }
  }

  void LeaveIfStale(const KIVUnicodeString& path) override {
    if (m_connector && (path != m_path || m_connector->IsNull())) Leave();
  }

  void RecordChange() override { PrdRecordForUndo<Change>(this, this); }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    to == KIVComponentLive ? ResolveAfterReplay() : Leave();
    return KIVIPrdLinkRegistration::ChangeComponentState(from, to, context);
  }

 private:
  class Change final : public KIVPrdSmallRecord {
   public:
    explicit Change(KIVEPrdLinkRegistration* link) : m_link(link) {}
    void Redo() override { m_link->ResolveAfterReplay(); }
    void Refuse() override { m_link->ResolveAfterReplay(); }

   private:
    KIV_var<KIVEPrdLinkRegistration> m_link;
  };

  // The names on the path may come back later in the step than the path itself.
  void ResolveAfterReplay() {
    if (m_replaySubscription != 0 || IsNull()) return;
    m_replaySubscription =
        AddCallback(this, PrdDocumentOf(GetImpl()), KIVDocument::UNDO_REDO, [this](auto...) {
          const KIVIVirtualLink_var link(this);
          RemoveCallback(this, nullptr, std::exchange(m_replaySubscription, 0));
          const KIVNoLoadScope noLoad;
          if (!link->IsNull()) (void)link->SetState(KIVVirtualLinkResolved);
        });
  }

  KIVIConnector_var m_connector;
  KIVUnicodeString m_path;
  PrdPathBreaks m_breaks;
  int m_replaySubscription = 0;
};

KIV_DEFINE_CLASS(KIVEPrdLinkRegistration, KIVBaseUnknown, KIVDataExtension, "CONNECTORSFAMILY",
                 "PRDCTXINPUT", "PRDLINK")
KIV_TIE(KIVIPrdLinkRegistration, KIVEPrdLinkRegistration)
