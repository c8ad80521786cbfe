/*
 * Stores the geometry stamp of a connector feature for the adapter that compares stamps, and marks
 * the feature out of date when they differ. A mismatch arrives in OnStampMismatch, and a reset of
 * the status is handed on to the instances by OnResetGeomStatus. If the mismatch turned an
 * up-to-date feature out of date, an undo record is left, whose replay starts the comparison
 * again.
 */
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/paths/KIVGeoSynchronizeAdapter.h"

/// Undo record: after an undo or a redo, the connector compares the stamp of its geometry with the
/// stored one again.
class KIVProdUndoConnector final : public KIVPrdSmallRecord {
  KIV_CLASS(KIVProdUndoConnector)

 public:
  explicit KIVProdUndoConnector(KIVIPrdGeoSynchronize_var connector)
      : m_connector(std::move(connector)) {}

  // Both directions do the same, since the record holds no old status: the comparison uses the
  // geometry present after the replay.
  void Redo() override { Refuse(); }
  void Refuse() override {
    // The connector may have gone since the record was made.
    if (m_connector->IsNull()) return;
    m_connector->UnsetSynchronizationStatus(m_connector->GetGeometryAvailably(),
                                            KIVGeoSynchronizeAdapter::kAfterReplay);
  }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  const KIVIPrdGeoSynchronize_var m_connector;
};

KIV_DEFINE_CLASS(KIVProdUndoConnector, KIVSpecModification, KIVImplementation)

/// A connector feature keeps one stamp of its geometry, in "_geosynchrots".
class KIVEPrdCtorGeoSynchronize final : public KIVGeoSynchronizeAdapter {
  KIV_CLASS(KIVEPrdCtorGeoSynchronize)

 public:
  HRESULT GetStoredStamp(int& stamp) override {
    const KIVISpecAttrAccess_var attributes(this);
    stamp = attributes->GetInteger(kPrdKeys.CONNECTOR_geosynchrots);
    // The stamp is meaningful only with S_OK; a feature without the attribute gives E_FAIL.
    return attributes->HasAttribute(kPrdKeys.CONNECTOR_geosynchrots) ? S_OK : E_FAIL;
  }

  HRESULT SetStoredStamp(int stamp) override {
    return KIVISpecAttrAccess_var(this)->SetInteger(kPrdKeys.CONNECTOR_geosynchrots, stamp);
  }

  // Each instance is asked for its own geometry, as it may be available for one and not for
  // another; the mode is passed on unchanged.
  void OnResetGeomStatus(int mode) override {
    for (const KIVIPrdGeoSynchronize_var instance : TakeAll(KIVSpecListInstances(Feature()))) {
      if (instance) instance->UnsetSynchronizationStatus(instance->GetGeometryAvailably(), mode);
    }
  }

  void OnStampMismatch() override {
    // A replay runs the comparison itself and must not add new records while it does.
    if (KIVSpecGetUndoRedoMode() != 0) return;
    const KIVISpecObject_var feature = Feature();
    // Read before the mark changes it. A feature that was already out of date gets no second
    // record.
    const bool wasUpToDate = feature->IsUpToDate();
    KIVSpecMarkAsFound(feature, false);
    if (wasUpToDate) {
      PrdRecordForUndo<KIVProdUndoConnector>(feature, this);
    }
  }

  unsigned char IsTimeStampLocal() override {
    // Compared with S_OK itself, because S_FALSE is also a success code.
    return KIVSpecIsLocalValue(Feature(), kPrdKeys.CONNECTOR_geosynchrots) == S_OK;
  }

  HRESULT StartStampIteration() override {
    m_isBeforeStamp = true;
    return S_OK;
  }

  // There is one stamp, so after a start the first call gives true and the next ones false.
  unsigned char NextStamp() override { return std::exchange(m_isBeforeStamp, false); }

 private:
  KIVISpecObject_var Feature() const { return this; }

  bool m_isBeforeStamp = true;
};

KIV_DEFINE_CLASS(KIVEPrdCtorGeoSynchronize, KIVGeoSynchronizeAdapter, KIVDataExtension, "CONNECTOR")
KIV_TIE(KIVIPrdGeoSynchronize, KIVEPrdCtorGeoSynchronize)
