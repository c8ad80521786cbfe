#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// An input: a feature through which a product uses an object of the assembly it was designed in.
/// The caller releases the objects that it gets.
KIV_INTERFACE(KIVIPrdContextInput, "{5E57DFDD-B1D1-11D2-9433-0008C7194B40}")
class KIVIPrdContextInput : public virtual KIVBaseUnknown {
 public:
  /// The product from which the target is reached.
  virtual HRESULT GetContext(KIVIProduct*& context) = 0;

  /// Drops the context and the target.
  virtual HRESULT UnsetContext() = 0;

  /// Resolves the target; fails without a context.
  virtual HRESULT GetObject(KIVBaseUnknown*& object) = 0;

  /// Points at an object that is reached from the context. The context must be set first.
  virtual HRESULT SetObject(KIVBaseUnknown* object) = 0;

  /// Points at a publication.
  virtual HRESULT SetObject(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) = 0;
};
