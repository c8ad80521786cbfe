#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPathElement)

/// A path of objects from the top of an assembly down to a leaf. It holds a reference on each
/// object, and hands the objects out borrowed, as components. A path is a component itself, so that
/// it can stand in a selection. It may also live on the stack.
class KIVPathElement : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPathElement)

 public:
  /// A path of one object, or an empty one when `top` is null.
  explicit KIVPathElement(KIVBaseUnknown* top = nullptr);
  KIVPathElement(const KIVPathElement& other);
  KIVPathElement& operator=(const KIVPathElement& other);
  /// A new copy; the caller releases it.
  KIVPathElement* Clone() const;

  int GetSize() const { return static_cast<int>(m_elements.size()); }
  /// The lowest object; null when the path is empty.
  KIVBaseUnknown* GetLeafElement() const;
  /// Iterates from the top down. The cursor stays where it is.
  auto begin() const { return m_elements.begin(); }
  auto end() const { return m_elements.end(); }

  // Walking with the cursor. After InitToTopElement, NextChildElement gives the top, then each
  // element below it; after InitToLeafElement, NextFatherElement gives the leaf, then each element
  // above it. Both give null at the end.
  void InitToTopElement();
  KIVBaseUnknown* NextChildElement();
  void InitToLeafElement();
  KIVBaseUnknown* NextFatherElement();

  // Searches, from the leaf up, wherever the cursor is: the element that answers an interface, or
  // the given object. Null when there is none.
  KIVBaseUnknown* FindElement(const IID& answered) const;
  KIVBaseUnknown* FindElement(const char* interfaceName) const;
  KIVBaseUnknown* FindElement(KIVBaseUnknown* object) const;

  // Changes. A null object is ignored. If an element is added or removed during a walk with the
  // cursor, the walk goes on with the element that was next.
  void AddChildElement(KIVBaseUnknown* object);
  void AddFatherElement(KIVBaseUnknown* object);
  /// Inserts `object` right below `beside`, or below the top when `beside` is not in the path.
  void AddBrotherElement(KIVBaseUnknown* object, KIVBaseUnknown* beside = nullptr);
  void RemoveElement(KIVBaseUnknown* object);
  void Reverse();

 private:
  int IndexOf(const KIVBaseUnknown* object) const;
  void Insert(int index, KIVBaseUnknown* object);

  std::vector<KIVBaseUnknown_var> m_elements;
  int m_cursor = 0;  // number of elements above the cursor
};
