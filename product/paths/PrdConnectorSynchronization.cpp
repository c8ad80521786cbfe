// How virtual connectors take part in the update, and connectors in a synchronization.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVISpecSynchronize.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIVirtualLinkUpdate.h"
#include "product/paths/KIVGeoSynchronizeAdapter.h"

/// Compares the stamps of the links that end at a virtual connector with that of the geometry. A
/// link with another stamp is put out of date, and stores the new one in its next update.
class KIVEPrdVCtorGeoSynchronize final : public KIVGeoSynchronizeAdapter {
  KIV_CLASS(KIVEPrdVCtorGeoSynchronize)

 public:
  /// Stores nothing, as a virtual connector has no stamp of its own. Nor does it update the links
  /// that end at the connector: each of them calls this function when somebody asks whether the
  /// link is up to date.
  HRESULT Synchronize(KIVPrsGeoSynchroState& state) override {
    KIVILinkableObject_var pointed;
    if (RetrievePointedObject(pointed.Out()) != E_FAIL) m_state = PrsGeoSame;
    state = PrsGeoInStep;
    return S_OK;
  }

  HRESULT StartStampIteration() override {
    const KIVIDatedInverseLinks_var links(this);
    m_cursor = 0;
    m_count = links ? links->GetInverseLinkCount() : 0;
    return S_OK;
  }

  unsigned char NextStamp() override { return ++m_cursor <= m_count; }

  HRESULT GetStoredStamp(int& stamp) override {
    const KIVIDatedInverseLinks_var links(this);
    return links ? links->GetStamp(m_cursor, stamp) : E_FAIL;
  }

  void OnStampMismatch() override {
    KIVBaseUnknown_var link;
    if (const KIVIDatedInverseLinks_var links{this}) (void)links->GetInverseLink(m_cursor, link);
    if (const KIVIVirtualLinkUpdate_var update{link}) (void)update->SetVirtualLinkToUpdate();
  }

  HRESULT SetStoredStamp(int) override { return S_OK; }
  void OnResetGeomStatus(int) override {}
  unsigned char IsTimeStampLocal() override { return 1; }

 private:
  int m_count = 0;
};

KIV_DEFINE_CLASS(KIVEPrdVCtorGeoSynchronize, KIVGeoSynchronizeAdapter, KIVDataExtension,
                 "KIVPrdVConnector")
KIV_TIE(KIVIPrdGeoSynchronize, KIVEPrdVCtorGeoSynchronize)

/// A virtual connector is never out of date itself: a check marks its links instead.
class KIVEVCtorSpecUpdate final : public KIVISpecUpdate, public KIVIBuild {
  KIV_CLASS(KIVEVCtorSpecUpdate)

 public:
  /// Returns 1 when the update was done. A feature would return 0.
  int Update(const KIVBaseUnknown_var& domain) override {
    IsUpToDate(domain);
    return Build() == 0;
  }

  unsigned char IsUpToDate(const KIVBaseUnknown_var&) override {
    KIVPrsGeoSynchroState state;
    return SUCCEEDED(KIVIPrdGeoSynchronize_var(this)->IsSynchronized(state));
  }

  int GetUpdateStamp() override {
    const KIVISpecUpdate_var target = KIVIConnector_var(this)->GiveReferenceObject();
    return target ? target->GetUpdateStamp() : -1;
  }

  void SetUpToDate(unsigned char) override {}
  int IsInactive() override { return 0; }

  int Build() override {
    KIVPrsGeoSynchroState state = PrsGeoNotComputed;
    const HRESULT result = KIVIPrdGeoSynchronize_var(this)->Synchronize(state);
    return static_cast<int>(state == PrsGeoInStep ? result : E_FAIL);
  }
};

KIV_DEFINE_CLASS(KIVEVCtorSpecUpdate, KIVBaseUnknown, KIVCodeExtension, "KIVPrdVConnector")
KIV_TIE(KIVISpecUpdate, KIVEVCtorSpecUpdate)
KIV_TIE(KIVIBuild, KIVEVCtorSpecUpdate)

/// Synchronizes a connector with its reference. A connector that was made from the start-up has no
/// reference.
class KIVPrdConnectorSynchronize final : public KIVISpecSynchronize {
  KIV_CLASS(KIVPrdConnectorSynchronize)

 public:
  HRESULT OnBeforeSynchronize() override {
    const KIVISpecObject_var connector(this);
    const KIVISpecObject_var reference = connector->GetReference();
    return reference && reference == connector->GetStartUp() ? E_FAIL : S_OK;
  }

  HRESULT OnAfterSynchronize() override { return S_OK; }
};

KIV_DEFINE_CLASS(KIVPrdConnectorSynchronize, KIVBaseUnknown, KIVCodeExtension, "CONNECTOR")
KIV_TIE(KIVISpecSynchronize, KIVPrdConnectorSynchronize)
