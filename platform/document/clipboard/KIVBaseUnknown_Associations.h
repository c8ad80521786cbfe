#pragma once

#include <unordered_map>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The pairs "source, copy" of one copy or paste, in order, found from either side in constant
/// time. The engine enters the sources without a copy; KIVICutAndPastable::Create completes them.
/// Objects are compared as components. The table may grow while it is walked by position.
class KIVBaseUnknown_Associations {
 public:
  /// A source that is listed keeps its position and gets this copy, which may be null.
  void AddAssociation(KIVBaseUnknown* source, KIVBaseUnknown* copy);

  /// The copy; empty when there is none. Positions count from 1.
  KIVBaseUnknown_var IsAssociatedTo(KIVBaseUnknown* source) const;
  KIVBaseUnknown_var IsAssociatedTo(int position) const;
  /// The source; the first one when several share the copy.
  KIVBaseUnknown_var WasAssociatedTo(KIVBaseUnknown* copy) const;
  KIVBaseUnknown_var WasAssociatedTo(int position) const;

  /// All copies and all sources, by position: a source without a copy has an empty entry there.
  KIVListValKIVBaseUnknown_var GetIsAssociatedTo() const;
  KIVListValKIVBaseUnknown_var GetWasAssociatedTo() const;
  int Size() const { return static_cast<int>(m_pairs.size()); }

 private:
  struct Pair {
    KIVBaseUnknown_var source, copy;
  };
  std::vector<Pair> m_pairs;
  std::unordered_map<const KIVBaseUnknown*, int> m_positionOfSource, m_positionOfCopy;
};
