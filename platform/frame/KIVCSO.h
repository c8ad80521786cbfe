#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The selection of an editor. Its elements are mostly paths (KIVPathElement), and it holds a
/// reference on each.
class KIVCSO {
 public:
  int GetSize() const { return m_elements.Size(); }
  /// The element at a position from 1, borrowed; null outside the selection.
  KIVBaseUnknown* operator[](int position) const {
    if (position < 1 || position > GetSize()) return nullptr;
    return m_elements[position];
  }
  /// Appends an element; null is ignored.
  void AddElement(KIVBaseUnknown* element) {
    if (element) m_elements.Append(element);
  }
  void Empty() { m_elements.RemoveAll(); }

 private:
  KIVListValKIVBaseUnknown_var m_elements;
};
