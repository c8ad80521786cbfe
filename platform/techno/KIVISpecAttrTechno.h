#pragma once

#include "platform/system/KIVUnicodeString.h"
#include "platform/techno/KIVITechnoLinkable.h"

KIV_DECLARE(KIVISpecAttrKey)

/// The attributes of a feature that hold a techno path (`tk_techno`). Every feature answers it.
KIV_INTERFACE(KIVISpecAttrTechno, "")
class KIVISpecAttrTechno : public virtual KIVBaseUnknown {
 public:
  /// Whether the attribute is of the kind `tk_techno` and has a text, own or inherited.
  virtual unsigned char HasPath(KIVISpecAttrKey* key) = 0;
  /// Gives the text as stored. E_FAIL, and `text` unchanged, when there is none.
  virtual HRESULT GetPath(KIVISpecAttrKey* key, KIVUnicodeString& text, int position = 0) = 0;
  /// Stores the text without resolving it; undoable. E_FAIL for an attribute of another kind.
  /// `KIVISpecAttrAccess::Unset` takes it away.
  virtual HRESULT SetPath(KIVISpecAttrKey* key, const KIVUnicodeString& text, int position = 0) = 0;
  /// Finds the object that the path leads to, and gives it with a reference; null after a failure.
  /// The path starts at the component `origin`, whichever of its step interfaces is given, or, when
  /// that is null, at the feature itself. So an instance that inherits a path resolves it from
  /// itself, not from its reference.
  virtual HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object, KIVITechnoLinkable* origin,
                          int position = 0) = 0;
  /// Resolves the path and also appends the steps on the way, as
  /// `KIVITechnoLinkable::GetPathObject` does.
  virtual HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object,
                          KIVListPtrKIVITechnoLinkable& steps, KIVITechnoLinkable* origin,
                          int position = 0) = 0;
};
