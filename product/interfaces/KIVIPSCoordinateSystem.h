#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A product that serves as a coordinate system. A slave is placed onto the master of the same
/// name.
KIV_INTERFACE(KIVIPSCoordinateSystem, "")
class KIVIPSCoordinateSystem : public virtual KIVBaseUnknown {
 public:
  /// 'm' master, 's' slave, 'n' neither.
  virtual HRESULT GetKind(int& kind) = 0;

  /// The name belongs to the reference; instances pass these calls on.
  virtual HRESULT IsNameSet(unsigned char& set) = 0;

  virtual HRESULT GetName(KIVUnicodeString& name) = 0;

  /// Works the name out from the instance name.
  virtual HRESULT DeriveName(KIVUnicodeString& name) = 0;

  virtual HRESULT SetName(const KIVUnicodeString& name) = 0;

  /// S_FALSE for anything but an instance of a slave, here and in SetSlaveFlag.
  virtual HRESULT GetSlaveFlag(unsigned char& flag) = 0;
  virtual HRESULT SetSlaveFlag(unsigned char flag) = 0;

  virtual HRESULT SetKind(int kind) = 0;
};
