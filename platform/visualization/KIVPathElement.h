#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPathElement)

/// Objects from the top of an assembly down to a leaf. The path holds a reference on each and
/// hands them out borrowed, as components. It is a component itself, so that it can stand in a
/// selection, and may live on the stack.
class KIVPathElement : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPathElement)

 public:
  /// Null gives an empty path.
  explicit KIVPathElement(KIVBaseUnknown* top = nullptr);
  KIVPathElement(const KIVPathElement& other);
  KIVPathElement& operator=(const KIVPathElement& other);
  /// A new copy; the caller releases it.
  KIVPathElement* Clone() const;

  int GetSize() const { return static_cast<int>(elements_.size()); }
  /// Null when the path is empty.
  KIVBaseUnknown* GetLeafElement() const;
  /// From the top down, without touching the cursor.
  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }

  // The cursor. After an Init the first Next gives the end it was set on, each further one the
  // next element, and null after the last.
  void InitToTopElement();
  KIVBaseUnknown* NextChildElement();
  void InitToLeafElement();
  KIVBaseUnknown* NextFatherElement();

  // Searches go from the leaf up, wherever the cursor is, and give null when nothing fits.
  KIVBaseUnknown* FindElement(const IID& answered) const;
  KIVBaseUnknown* FindElement(const char* interfaceName) const;
  KIVBaseUnknown* FindElement(KIVBaseUnknown* object) const;

  // Changes. A null object is ignored; a walk with the cursor goes on with the next element.
  void AddChildElement(KIVBaseUnknown* object);
  void AddFatherElement(KIVBaseUnknown* object);
  /// Right below `beside`, or below the top when `beside` is not in the path.
  void AddBrotherElement(KIVBaseUnknown* object, KIVBaseUnknown* beside = nullptr);
  void RemoveElement(KIVBaseUnknown* object);
  void Reverse();

 private:
  int IndexOf(const KIVBaseUnknown* object) const;
  void Insert(int index, KIVBaseUnknown* object);

  std::vector<KIVBaseUnknown_var> elements_;
  int cursor_ = 0;  // number of elements above the cursor
};
