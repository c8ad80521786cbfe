#pragma once

#include <unordered_set>

#include "platform/system/KIVBaseUnknown.h"

/// The boundary of a copy lists all objects that are copied. This index tells in constant time
/// whether an object is in it, which each object asks that adds itself. Without an index, it reads
/// the whole list. So hold one while you ask many objects; the list may only grow meanwhile.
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
