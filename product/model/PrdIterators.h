#pragma once

// The iterators of KIVPrdServices::GetAllInstances and similar functions. Each deletes the
// iterators that it was given. These may be null.

#include <memory>

#include "platform/feature/KIVSpecIterator.h"

/// Gives `start`, then all that `inner` gives.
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

/// Does the same as KIVPrdAllInstancesIterator, but gives `start` only when it is a stored feature.
class KIVPrdAllConcreteInstancesIterator : public KIVPrdAllInstancesIterator {
 public:
  using KIVPrdAllInstancesIterator::KIVPrdAllInstancesIterator;

 private:
  bool Yields(const KIVBaseUnknown_var& start) const override;
};

/// Gives all that one iterator gives, then all that a second one gives.
class KIVPrdChainedSpecIterator : public KIVSpecIterator {
 public:
  explicit KIVPrdChainedSpecIterator(KIVSpecIterator* first) : m_first(first) {}

  /// Sets the iterator that is used after the first one. E_INVALIDARG for null. E_FAIL when there
  /// is a second iterator already; the caller then keeps `second`.
  HRESULT SetSecondIterator(KIVSpecIterator* second);
  HRESULT Next(KIVBaseUnknown_var& object) override;

 private:
  const std::unique_ptr<KIVSpecIterator> m_first;
  std::unique_ptr<KIVSpecIterator> m_second;
};
