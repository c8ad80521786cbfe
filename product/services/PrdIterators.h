#pragma once

// The iterators behind KIVPrdServices::GetAllInstances and its kin. Each takes over the iterators
// that it is given.

#include "platform/feature/KIVSpecIterator.h"
#include "platform/system/KIVBaseUnknown.h"

/// Yields `start`, then what `inner` yields.
class KIVPrdAllInstancesIterator : public KIVSpecIterator {
 public:
  KIVPrdAllInstancesIterator(const KIVBaseUnknown_var& start, KIVSpecIterator* inner);
  HRESULT Next(KIVBaseUnknown_var& object) override;
};

/// The same for stored features.
class KIVPrdAllConcreteInstancesIterator : public KIVSpecIterator {
 public:
  KIVPrdAllConcreteInstancesIterator(const KIVBaseUnknown_var& start, KIVSpecIterator* inner);
  HRESULT Next(KIVBaseUnknown_var& object) override;
};

/// Yields what one iterator does, then what a second one does.
class KIVPrdChainedSpecIterator : public KIVSpecIterator {
 public:
  explicit KIVPrdChainedSpecIterator(KIVSpecIterator* first);

  /// E_INVALIDARG for null, E_FAIL when there is one already.
  HRESULT SetSecondIterator(KIVSpecIterator* second);
  HRESULT Next(KIVBaseUnknown_var& object) override;
};
