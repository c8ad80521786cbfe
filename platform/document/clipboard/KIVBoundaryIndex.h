#pragma once

#include <unordered_set>

#include "platform/system/KIVBaseUnknown.h"

/// Answers "is it in the boundary already?" in constant time. Every feature's adapter asks that,
/// and has to read the whole boundary for it unless its caller holds an index: hold one around a
/// loop over adapters. The boundary may only grow meanwhile.
class KIVBoundaryIndex {
 public:
  explicit KIVBoundaryIndex(KIVListValKIVBaseUnknown_var& boundary);
  ~KIVBoundaryIndex();
  KIVBoundaryIndex(const KIVBoundaryIndex&) = delete;
  KIVBoundaryIndex& operator=(const KIVBoundaryIndex&) = delete;

  bool Contains(const KIVBaseUnknown* object);
  /// Appends the object unless it is there; whether it did.
  bool Add(const KIVBaseUnknown* object);

 private:
  KIVListValKIVBaseUnknown_var& m_boundary;
  KIVBoundaryIndex* const m_outer;
  KIVBoundaryIndex* const m_keeper;  // The outermost index of this boundary.
  std::unordered_set<const KIVBaseUnknown*> m_members;
  int m_indexed = 0;
};
