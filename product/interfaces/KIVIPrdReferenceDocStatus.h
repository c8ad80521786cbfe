#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Tells whether a product's reference has a document of its own, and gives it one.
KIV_INTERFACE(KIVIPrdReferenceDocStatus, "")
class KIVIPrdReferenceDocStatus : public virtual KIVBaseUnknown {
 public:
  /// 1: the reference is the root of its document; 2: it lies inside another product's document.
  /// Read the value: the returned code says nothing.
  virtual HRESULT GetStatus(int* status) = 0;

  /// Moves the reference into a new document. Every instance then shows the moved reference, and
  /// keeps its name, its activation and its positions, also those inside a flexible instance. The
  /// document is named after the part number and not saved; the clipboard is emptied. S_FALSE when
  /// the rest of the document also uses a reference that lies below this one, or when the catalog
  /// "KIVPrdExcludeFeatFromExternalize" excludes its type. E_INVALIDARG when the reference is the
  /// root of a document already. E_FAIL, with nothing changed, when the copy fails. As after any
  /// replacement, a constraint from outside finds its target in the moved structure again only when
  /// the target is published.
  virtual HRESULT Externalize(KIVIProduct_var& newRoot) = 0;

  /// Moves each reference below this product that has no document of its own into a new one, as far
  /// as Externalize can. Appends the new roots to the list. When part numbers are taken, the
  /// pending error is the last conflict, and leads to the others.
  virtual HRESULT ExternalizeAll(KIVListValKIVBaseUnknown_var& newRoots) = 0;
};
