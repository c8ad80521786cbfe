#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The kinds of coordinate system, and how the instance names of the first two begin.
enum PrdCoordinateSystemKind { PrdCSMaster = 'm', PrdCSSlave = 's', PrdCSNeither = 'n' };
inline constexpr const char* kPrdMasterTag = "MASTER_";
inline constexpr const char* kPrdSlaveTag = "SLAVE_";

/// A product that serves as a coordinate system. A slave is placed onto the master of the same
/// name.
KIV_INTERFACE(KIVIPSCoordinateSystem, "")
class KIVIPSCoordinateSystem : public virtual KIVBaseUnknown {
 public:
  /// A PrdCoordinateSystemKind. Read from the instance name at the first call, and kept.
  virtual HRESULT GetKind(int& kind) = 0;

  /// The reference stores the name of the coordinate system. On an instance, IsNameSet, GetName and
  /// SetName ask the reference.
  virtual HRESULT IsNameSet(unsigned char& set) = 0;

  virtual HRESULT GetName(KIVUnicodeString& name) = 0;

  /// Sets the name from the instance name, without "MASTER_" or "SLAVE_", and answers it.
  virtual HRESULT DeriveName(KIVUnicodeString& name) = 0;

  virtual HRESULT SetName(const KIVUnicodeString& name) = 0;

  /// Whether KIVPrdCoordSystem::Update places this slave onto the master of the same name. Only an
  /// instance of a slave has this flag: for all others, GetSlaveFlag and SetSlaveFlag return
  /// S_FALSE.
  virtual HRESULT GetSlaveFlag(unsigned char& flag) = 0;
  virtual HRESULT SetSlaveFlag(unsigned char flag) = 0;

  virtual HRESULT SetKind(int kind) = 0;
};
