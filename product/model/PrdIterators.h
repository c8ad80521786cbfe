#pragma once

// The iterators behind KIVPrdServices::GetAllInstances and its kin. Each takes over the iterators
// that it is given, which may be null.

#include <memory>

#include "platform/feature/KIVSpecIterator.h"

/// Yields `start`, then what `inner` yields.
class KIVPrdAllInstancesIterator : public KIVSpecIterator {
 public:
  KIVPrdAllInstancesIterator(const KIVBaseUnknown_var& start, KIVSpecIterator* inner);
  HRESULT Next(KIVBaseUnknown_var& object) override;

 protected:
  virtual bool Yields(const KIVBaseUnknown_var&) const { return true; }

 private:
  const KIVBaseUnknown_var m_start;
  const std::unique_ptr<KIVSpecIterator> m_inner;
  bool m_started = false;
};

/// The same, but `start` only when it is a stored feature.
class KIVPrdAllConcreteInstancesIterator : public KIVPrdAllInstancesIterator {
 public:
  using KIVPrdAllInstancesIterator::KIVPrdAllInstancesIterator;

 private:
  bool Yields(const KIVBaseUnknown_var& start) const override;
};

/// Yields what one iterator does, then what a second one does.
class KIVPrdChainedSpecIterator : public KIVSpecIterator {
 public:
  explicit KIVPrdChainedSpecIterator(KIVSpecIterator* first) : m_first(first) {}

  /// E_INVALIDARG for null; E_FAIL when there is one already, and `second` stays the caller's.
  HRESULT SetSecondIterator(KIVSpecIterator* second);
  HRESULT Next(KIVBaseUnknown_var& object) override;

 private:
  const std::unique_ptr<KIVSpecIterator> m_first;
  std::unique_ptr<KIVSpecIterator> m_second;
};
