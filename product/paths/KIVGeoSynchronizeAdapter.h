#pragma once

#include "product/interfaces/KIVIPrdGeoSynchronize.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVILinkableObject;

KIV_DECLARE(KIVGeoSynchronizeAdapter)

/// Base of the classes that answer KIVIPrdGeoSynchronize. The derived class stores the stamps, and
/// lists them through a cursor.
class KIVGeoSynchronizeAdapter : public KIVIPrdGeoSynchronize {
  KIV_CLASS(KIVGeoSynchronizeAdapter)

 public:
  /// Modes of UnsetSynchronizationStatus: why the stored stamps may differ from that of the
  /// geometry. After an undo or redo (kAfterReplay) they have to be compared again.
  static constexpr int kGeometryChanged = 0;
  static constexpr int kAfterReplay = 17;

  /// Gives the geometry, which the caller releases. The default asks the connector. E_FAIL when
  /// there is none.
  virtual HRESULT RetrievePointedObject(KIVILinkableObject*& object);

  /// The stored stamp at which the cursor stands.
  virtual HRESULT GetStoredStamp(int& stamp) = 0;
  virtual HRESULT SetStoredStamp(int stamp) = 0;

  /// Called after the status was unset.
  virtual void OnResetGeomStatus(int mode) = 0;

  /// Called when the stamp at the cursor differs from the geometry's.
  virtual void OnStampMismatch() = 0;

  /// Whether the stored stamp is the connector's own, and not inherited from its reference. An own
  /// stamp that equals the geometry's need not be written again.
  virtual unsigned char IsTimeStampLocal() = 0;

  /// Puts the cursor before the first stamp.
  virtual HRESULT StartStampIteration() = 0;

  /// False after the last one.
  virtual unsigned char NextStamp() = 0;

  /// The result of the last check.
  KIVPrsGeoInternalState GetCheckState() const { return m_state; }

  /// Forgets the result of the last check.
  void ResetGeoWasChecked(int unused);

  /// Whether the object is geometry. False for null, a product and a discipline.
  unsigned char IsPointedAGeometry(KIVILinkableObject* object);

  // KIVIPrdGeoSynchronize
  HRESULT Synchronize(KIVPrsGeoSynchroState& state) override;
  HRESULT IsSynchronized(KIVPrsGeoSynchroState& state) override;
  HRESULT ManageSynchronizationWhenBroken(KIVILinkableObject* pointed) override;
  void UnsetSynchronizationStatus(unsigned char geometryAvailable, int mode) override;
  unsigned char GetGeometryAvailably() override;

 protected:
  /// What it does depends on `operation` (PrsSynchro…). Read answers the result of the last check.
  /// Do stores the present stamp of the geometry. Check compares the stored stamps with it.
  /// Invalidate marks them all as out of step. After a check, Check and Invalidate only answer its
  /// result.
  HRESULT SynchroGeo(KIVPrsSynchroOperation operation, KIVPrsGeoSynchroState& answer);

  /// Marks every stored stamp as out of step, except during an undo or redo.
  void ResetGeomStatus(int mode);

  KIVPrsGeoInternalState m_state = PrsGeoNotChecked;
  int m_cursor = 0;  ///< For the derived class alone.

 private:
  HRESULT VisitStamps(KIVPrsSynchroOperation operation, int current, KIVPrsGeoSynchroState& answer);
  void CheckAfresh(KIVPrsSynchroOperation operation);
  void ForgetAfterReplay();
  void MarkStamp();
  /// 0 when `pointed` is no geometry.
  int StampOf(KIVILinkableObject* pointed);

  bool m_isGeometryAvailable = true;
  std::uint64_t m_seenReplays = 0;  ///< KIVSpecCountReplays, when the state was last asked for.
};
