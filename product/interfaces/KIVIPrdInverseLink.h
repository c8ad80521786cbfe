#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The objects that point at a product, a connector or a publication.
///
/// The list is not stored: after a load, the pointing objects register again. Two interface
/// pointers to one component count as the same object. When an object is added twice, a product has
/// two entries; connectors and publications keep the first.
KIV_INTERFACE(KIVIPrdInverseLink, "")
class KIVIPrdInverseLink : public virtual KIVBaseUnknown {
 public:
  /// `depth`: how many levels the path of the pointing object descends to its target. Null is
  /// ignored.
  virtual void AddInverseLink(KIVBaseUnknown* pointing, int depth) = 0;

  /// The position of the object, from 1 (on a product, that of its last entry); 0 when the object
  /// is not in the list.
  virtual int FindInverseLink(KIVBaseUnknown* pointing) = 0;

  /// The pointing objects in the order in which they were added, as a new list; null when there are
  /// none.
  virtual KIVListValKIVBaseUnknown_var* GetInverseLinks() = 0;

  /// Forgets all pointing objects; on a product, also those that wait for a name
  /// (KIVIPrdTempoInverseLink).
  virtual HRESULT RemoveAllInverseLinks() = 0;

  /// Removes every entry of the object.
  virtual void RemoveInverseLink(KIVBaseUnknown* pointing) = 0;

  /// The `depth` that AddInverseLink got for each object, as a new list in the order of
  /// GetInverseLinks.
  virtual KIVRawCollint* GetInverseLinkDepths() = 0;

  /// The `depth` that AddInverseLink got for this object; 0 when the object is not in the list.
  virtual int GetInverseLinkDepth(const KIVBaseUnknown_var& pointing) = 0;
};
