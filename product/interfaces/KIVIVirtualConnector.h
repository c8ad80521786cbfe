#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A connector that is never stored. It is made again in each session, from the paths that end at
/// it.
KIV_INTERFACE(KIVIVirtualConnector, "{60C36090-D86D-45AC-9059-8936BFABCA14}")
class KIVIVirtualConnector : public virtual KIVBaseUnknown {
 public:
  /// Whether the connector has lost its target. KIVIConnector::GiveReferenceObject then answers
  /// nothing.
  virtual unsigned char IsTargetLost() = 0;
  virtual HRESULT SetTargetLost(unsigned char lost) = 0;

  virtual HRESULT ResolveTarget() = 0;

  /// Does nothing.
  virtual void Reserved() = 0;

  virtual int GetNumber() = 0;
};
