#pragma once

#include <unordered_set>

#include "platform/system/KIVBaseUnknown.h"

/// The boundary of a copy lists all objects that are copied. Before an object is added, somebody
/// must look whether it is listed already. This index tells that in constant time; without one,
/// each look reads the whole list. So hold an index while many objects are added. Meanwhile the
/// list may only grow.
class KIVBoundaryIndex {
 public:
  explicit KIVBoundaryIndex(KIVListValKIVBaseUnknown_var& boundary);
  ~KIVBoundaryIndex();
  KIVBoundaryIndex(const KIVBoundaryIndex&) = delete;
  KIVBoundaryIndex& operator=(const KIVBoundaryIndex&) = delete;

  bool Contains(const KIVBaseUnknown* object);
  /// Appends the object to the boundary. False when it is listed already.
  bool Add(const KIVBaseUnknown* object);

 private:
  KIVListValKIVBaseUnknown_var& m_boundary;
  KIVBoundaryIndex* const m_outer;
  KIVBoundaryIndex* const m_keeper;  // The outermost index of this boundary.
  std::unordered_set<const KIVBaseUnknown*> m_members;
  int m_indexed = 0;
};
