/*
 * Passes an undo or redo of a feature's watch on to ResetUpdateCache, and does nothing when the
 * recorded object is no KIVPrdRelayUserUpdate.
 */
#include "product/pointing/KIVPrdUndoUpdateCache.h"

#include "product/pointing/KIVPrdRelayUserUpdate.h"

KIV_DEFINE_CLASS(KIVPrdUndoUpdateCache, KIVSpecModification, KIVImplementation)

KIVPrdUndoUpdateCache::KIVPrdUndoUpdateCache(const KIVISpecObject_var& relay) : m_relay(relay) {}

void KIVPrdUndoUpdateCache::SetWatching(bool watching) {
  if (const KIVPrdRelayUserUpdate_var relay{m_relay}) relay->ResetUpdateCache(watching);
}
