/*
 * Undo and redo end in the same call: the synchronization status of the recorded connector is
 * unset, using the geometry that can be had at that moment.
 */
#include "product/paths/KIVProdUndoConnector.h"

#include "platform/feature/KIVIConnector.h"
#include "product/paths/KIVGeoSynchronizeAdapter.h"

KIV_DEFINE_CLASS(KIVProdUndoConnector, KIVSpecModification, KIVImplementation)

KIVProdUndoConnector::KIVProdUndoConnector(KIVIConnector* connector, int)
    : m_connector(connector) {}

void KIVProdUndoConnector::UnsetStatus() {
  const KIVIPrdGeoSynchronize_var synchronization(m_connector);
  // Nothing is reset for an empty connector.
  if (!synchronization || synchronization->IsNull()) return;
  synchronization->UnsetSynchronizationStatus(synchronization->GetGeometryAvailably(),
                                              KIVGeoSynchronizeAdapter::kAfterReplay);
}
