#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The objects of a document that were moved in this session, so that the moves can be taken back.
/// A null object gives E_FAIL.
KIV_INTERFACE(KIVIInitialPositionManager, "")
class KIVIInitialPositionManager : public virtual KIVBaseUnknown {
 public:
  /// Call it before an object is moved. Only the first call for an object stores its position.
  virtual HRESULT RecordInitialPosition(KIVBaseUnknown* object) = 0;

  /// Moves the object back to its initial position. It stays recorded.
  virtual HRESULT RestoreInitialPosition(KIVBaseUnknown* object) = 0;

  /// Moves all objects back, and forgets them. E_FAIL when none is recorded.
  virtual HRESULT RestoreAllInitialPositions() = 0;

  /// Fills the list with the recorded objects. Its former content is removed.
  virtual HRESULT GetRecordedObjects(KIVListValKIVBaseUnknown_var& objects) = 0;

  /// Makes the present position the initial one.
  virtual HRESULT StoreCurrentPosition(KIVBaseUnknown* object) = 0;
};
