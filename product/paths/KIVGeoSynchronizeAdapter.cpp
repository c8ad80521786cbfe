/*
 * Compares the stamps stored for a connector with the update stamp of the geometry it points to,
 * and keeps the outcome in m_state so that a later check can answer without walking the stamps.
 * Checking, synchronizing and invalidating all pass through SynchroGeo, which settles a missing
 * target, a remembered outcome and a zero stamp itself and leaves the rest to VisitStamps. The
 * derived class supplies the storage: StartStampIteration comes first, then NextStamp before each
 * stamp is read or written. An undo or redo makes the remembered outcome void, unless it is
 * PrsGeoBroken.
 */
#include "product/paths/KIVGeoSynchronizeAdapter.h"

#include <optional>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/frame/KIVDiaNoEngine.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/paths/KIVPrdGeoSynchronizeServices.h"
#include "product/pointing/KIVPrdCacheServices.h"

KIV_DEFINE_CLASS(KIVGeoSynchronizeAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVGeoSynchronizeAdapter::RetrievePointedObject(KIVILinkableObject*& object) {
  object = nullptr;
  if (const KIVIConnector_var connector{this}) object = connector->GiveReferenceObject().Detach();
  return object ? S_OK : E_FAIL;
}

// Drops PrsGeoBroken too, which ForgetAfterReplay would keep.
void KIVGeoSynchronizeAdapter::ResetGeoWasChecked(int) { m_state = PrsGeoNotChecked; }

unsigned char KIVGeoSynchronizeAdapter::IsPointedAGeometry(KIVILinkableObject* object) {
  return object && !object->Answers<KIVIProduct>() && !object->Answers<KIVIPrdDiscipline>();
}

unsigned char KIVGeoSynchronizeAdapter::GetGeometryAvailably() { return m_isGeometryAvailable; }

HRESULT KIVGeoSynchronizeAdapter::IsSynchronized(KIVPrsGeoSynchroState& state) {
  return SynchroGeo(PrsSynchroCheck, state);
}

HRESULT KIVGeoSynchronizeAdapter::Synchronize(KIVPrsGeoSynchroState& state) {
  const HRESULT result = SynchroGeo(PrsSynchroDo, state);
  if (!IsTimeStampLocal()) {  // an inherited stamp becomes the connector's own
    // The 1 is what gets stored if GetStoredStamp fails without setting the stamp.
    int stamp = 1;
    (void)GetStoredStamp(stamp);
    (void)SetStoredStamp(stamp);
  }
  return result;
}

// The result is E_FAIL on both paths, so it tells the caller nothing; the effect is in m_state. A
// broken state is left here once there is a target again.
HRESULT KIVGeoSynchronizeAdapter::ManageSynchronizationWhenBroken(KIVILinkableObject* pointed) {
  if (!pointed) {
    m_state = PrsGeoBroken;
  } else if (m_state == PrsGeoBroken) {
    CheckAfresh(PrsSynchroCheck);
  }
  return E_FAIL;
}

void KIVGeoSynchronizeAdapter::UnsetSynchronizationStatus(unsigned char geometryAvailable,
                                                          int mode) {
  // Set before ResetGeomStatus runs, because the hooks it calls can ask GetGeometryAvailably.
  m_isGeometryAvailable = true;
  if (geometryAvailable) return ResetGeomStatus(mode);
  const KIVScopedValue unavailable(m_isGeometryAvailable, false);
  try {
    ResetGeomStatus(mode);
  } catch (const KIVThrownError&) {
    // The geometry is not loaded, and some listeners cannot do without it. Their errors do not
    // matter here.
  }
}

void KIVGeoSynchronizeAdapter::ResetGeomStatus(int mode) {
  if (const KIVIConnector_var connector{this}) {
    KIVPrdCacheServices::ResetTechnoCacheFromApplication(
        connector, 1, "Extra Reset from KIVGeoSynchronizeAdapter::ResetGeomStatus");
  }
  // Has to come before the test of m_state: a PrsGeoDiffers from before an undo would otherwise
  // suppress the new invalidation.
  ForgetAfterReplay();
  if (m_state != PrsGeoDiffers && !KIVDiaNoEngine::GetNoEngine()->GetUndoRedoMode()) {
    CheckAfresh(PrsSynchroInvalidate);
  }
  // Undoes what CheckAfresh may just have set. With mode 17 outside an undo, the invalidation
  // leaves PrsGeoDiffers, and this line turns it into PrsGeoNotChecked, so that the next check
  // compares the stamps again.
  if (mode == kAfterReplay) m_state = PrsGeoNotChecked;
  if (mode == kAfterReplay || mode == kGeometryChanged) OnResetGeomStatus(mode);
}

HRESULT KIVGeoSynchronizeAdapter::SynchroGeo(KIVPrsSynchroOperation operation,
                                             KIVPrsGeoSynchroState& answer) {
  answer = PrsGeoNotComputed;
  KIVILinkableObject_var pointed;
  if (RetrievePointedObject(pointed.Out()) == E_FAIL) {
    // Without a target there is nothing to compare, so only an invalidation counts as out of step.
    // It calls OnStampMismatch once, without starting an iteration.
    const bool invalidates = operation == PrsSynchroInvalidate;
    answer = invalidates ? PrsGeoNotInStep : PrsGeoInStep;
    if (invalidates) MarkStamp();
    return S_OK;
  }
  ForgetAfterReplay();
  // PrsSynchroDo goes on in spite of a remembered outcome, since it has to write. For the others,
  // PrsGeoBroken is answered as in step, just like PrsGeoSame.
  if (m_state != PrsGeoNotChecked && operation != PrsSynchroDo) {
    answer = m_state == PrsGeoDiffers ? PrsGeoNotInStep : PrsGeoInStep;
    return S_OK;
  }
  // Nothing is remembered at this point, so a read leaves the answer at PrsGeoNotComputed.
  if (operation == PrsSynchroRead) return S_OK;

  // An invalidation does not ask the geometry for its stamp, because it marks the stored stamps
  // whatever their value.
  const int current = operation == PrsSynchroInvalidate ? 0 : StampOf(pointed);
  if (current != 0 || operation == PrsSynchroInvalidate) {
    return VisitStamps(operation, current, answer);
  }
  m_state = PrsGeoSame;
  answer = PrsGeoInStep;
  if (operation == PrsSynchroDo && !IsTimeStampLocal()) (void)SetStoredStamp(0);
  return S_OK;
}

HRESULT KIVGeoSynchronizeAdapter::VisitStamps(KIVPrsSynchroOperation operation, int current,
                                              KIVPrsGeoSynchroState& answer) {
  std::optional<KIVSpecUpkeepScope> noChange;  // not to be saved: the next check finds the same
  if (operation == PrsSynchroCheck) noChange.emplace();
  const HRESULT result = StartStampIteration();
  answer = PrsGeoInStep;
  // For a check with current stamp 7 and stored stamps 7 and 5, the first passes and the second is
  // marked, which gives PrsGeoNotInStep. A stamp that cannot be read counts as 0 and so differs,
  // as current is not 0 in a check. If there are no stamps, the answer stays in step.
  while (NextStamp()) {
    int stored = 0;
    if (operation != PrsSynchroInvalidate && FAILED(GetStoredStamp(stored))) stored = 0;
    if (operation == PrsSynchroDo) {
      if (stored != current || !IsTimeStampLocal()) (void)SetStoredStamp(current);
    } else if (operation == PrsSynchroInvalidate || stored != current) {
      answer = PrsGeoNotInStep;
      MarkStamp();
    }
  }
  // In the other case MarkStamp has already set PrsGeoDiffers.
  if (answer == PrsGeoInStep) m_state = PrsGeoSame;
  return result;
}

void KIVGeoSynchronizeAdapter::CheckAfresh(KIVPrsSynchroOperation operation) {
  // Without this, SynchroGeo would answer from the remembered outcome and not look at the stamps.
  m_state = PrsGeoNotChecked;
  KIVPrsGeoSynchroState answer;
  (void)SynchroGeo(operation, answer);
}

/// After an undo or redo, the result of the last check no longer counts: the stamp of the geometry,
/// or the stamps that are compared with it, may have changed.
void KIVGeoSynchronizeAdapter::ForgetAfterReplay() {
  const std::uint64_t replays = KIVSpecCountReplays();
  // The exchange stands first so that the new count is recorded even when the state is broken and
  // stays so.
  if (std::exchange(m_seenReplays, replays) != replays && m_state != PrsGeoBroken) {
    m_state = PrsGeoNotChecked;
  }
}

void KIVGeoSynchronizeAdapter::MarkStamp() {
  // Set before the hook, which therefore already sees PrsGeoDiffers through GetCheckState.
  m_state = PrsGeoDiffers;
  OnStampMismatch();
}

int KIVGeoSynchronizeAdapter::StampOf(KIVILinkableObject* pointed) {
  const KIVISpecUpdate_var geometry(IsPointedAGeometry(pointed) ? pointed : nullptr);
  return geometry ? geometry->GetUpdateStamp() : 0;
}

HRESULT KIVPrdGeoSynchronizeServices::IsCtorCacheReset(KIVIPrdGeoSynchronize_var synchronize) {
  const KIVGeoSynchronizeAdapter_var adapter(synchronize);
  // E_FAIL also when no adapter is found behind the interface, so it does not prove that a check
  // took place.
  return adapter && adapter->GetCheckState() == PrsGeoNotChecked ? S_OK : E_FAIL;
}

HRESULT KIVPrdGeoSynchronizeServices::ResetGeoWasChecked(KIVIPrdGeoSynchronize_var synchronize) {
  const KIVGeoSynchronizeAdapter_var adapter(synchronize);
  if (!adapter) return E_FAIL;
  adapter->ResetGeoWasChecked(0);
  return S_OK;
}
