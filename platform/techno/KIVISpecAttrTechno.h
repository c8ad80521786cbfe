#pragma once

#include "platform/system/KIVUnicodeString.h"
#include "platform/techno/KIVITechnoLinkable.h"

KIV_DECLARE(KIVISpecAttrKey)

/// The attributes of a feature that hold a techno path (`tk_techno`). Every feature answers it.
KIV_INTERFACE(KIVISpecAttrTechno, "")
class KIVISpecAttrTechno : public virtual KIVBaseUnknown {
 public:
  /// The attribute is of that kind and has a text, own or inherited.
  virtual unsigned char HasPath(KIVISpecAttrKey* key) = 0;
  /// The text as stored. E_FAIL and `text` unchanged when there is none.
  virtual HRESULT GetPath(KIVISpecAttrKey* key, KIVUnicodeString& text, int position = 0) = 0;
  /// Stores the text without resolving it; undoable. E_FAIL for an attribute of another kind.
  /// `KIVISpecAttrAccess::Unset` takes it away.
  virtual HRESULT SetPath(KIVISpecAttrKey* key, const KIVUnicodeString& text, int position = 0) = 0;
  /// The object that the path leads to, with a reference; null after a failure. The path starts
  /// at the object of `origin`, whichever of its steps that is, or with null at the feature
  /// itself: so an instance resolves an inherited text from its own product.
  virtual HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object, KIVITechnoLinkable* origin,
                          int position = 0) = 0;
  /// The same with the steps walked, as in `KIVITechnoLinkable::GetPathObject`.
  virtual HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object,
                          KIVListPtrKIVITechnoLinkable& steps, KIVITechnoLinkable* origin,
                          int position = 0) = 0;
};
