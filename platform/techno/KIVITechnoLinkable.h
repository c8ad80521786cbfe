#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Meant to hear of changes along a path, but no step supports it: the two Listen operations answer
/// E_NOTIMPL.
KIV_INTERFACE(KIVITechnoLinkListener, "")
class KIVITechnoLinkListener : public virtual KIVBaseUnknown {};

/// One step of a techno path: an object that knows other objects by name.
///
/// The interface of the protocol P is `KIVITechnoLinkable` followed by P. It derives *virtually*
/// from this one and adds nothing. One object may be several steps (a product is six), so a step
/// is always asked for by the interface of its protocol; a query for `KIVITechnoLinkable` itself
/// gives any one of them.
///
/// Texts handed out are zero-terminated and `new[]`; objects handed out carry a reference.
KIV_INTERFACE(KIVITechnoLinkable, "")
class KIVITechnoLinkable : public virtual KIVBaseUnknown {
 public:
  /// Writes the path that starts with this step and goes on through `steps`. Each step names the
  /// object of the next one, the last names `pointed`. When a step fails, or gives no name that
  /// could be read back, the writing fails and `text` stays as it was.
  virtual HRESULT GetPathName(KIVListPtrKIVITechnoLinkable steps, const IUnknown* pointed,
                              KIVWChar** text) = 0;
  /// Finds the object that the path `text` leads to from the object of this step. Success always
  /// comes with an object, failure with null. May load documents, and may throw what their loading
  /// throws.
  virtual HRESULT GetObject(const KIVWChar* text, GUID iid, IUnknown** object) = 0;
  /// Does what GetObject does, and appends the steps between this one and the object, each with a
  /// reference for the caller. After a failure the list holds the steps that were reached.
  virtual HRESULT GetPathObject(const KIVWChar* text, GUID iid, KIVListPtrKIVITechnoLinkable& steps,
                                IUnknown** object) = 0;
  virtual HRESULT GetProtocol(KIVWChar** protocol) = 0;
  /// Appends the objects that paths start from, without a reference.
  virtual HRESULT ListRootObjects(KIVListPtrIUnknown& roots) = 0;
  /// The name under which GetNamedObject of this step finds the object.
  virtual HRESULT GetName(IUnknown* object, KIVWChar** name) = 0;
  /// The object of that name, as the interface `iid`. `KIVTechnoRootExt::HandOut` writes the
  /// answer.
  virtual HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) = 0;
  /// ListenPathObject and ListenNamedObject always answer E_NOTIMPL.
  virtual HRESULT ListenPathObject(const KIVWChar* text, GUID iid, KIVITechnoLinkListener* listener,
                                   KIVListPtrKIVITechnoLinkable& steps, IUnknown** object) = 0;
  virtual HRESULT ListenNamedObject(const KIVWChar* name, GUID iid,
                                    KIVITechnoLinkListener* listener, IUnknown** object) = 0;
};

/// The step "Geometry" of a path: a shape or shape document, which knows its elements by name
/// ("Face.3").
KIV_INTERFACE(KIVITechnoLinkableGeometry, "", KIVITechnoLinkable)
class KIVITechnoLinkableGeometry : public virtual KIVITechnoLinkable {};

/// The step "Parameters" of a path: a product, shape or shape document, which knows the parameters
/// that it publishes by name.
KIV_INTERFACE(KIVITechnoLinkableParameters, "", KIVITechnoLinkable)
class KIVITechnoLinkableParameters : public virtual KIVITechnoLinkable {};

/// The step "KWSets" of a path: a product, which knows its parameters by the same names as in the
/// step "Parameters".
KIV_INTERFACE(KIVITechnoLinkableKWSets, "", KIVITechnoLinkable)
class KIVITechnoLinkableKWSets : public virtual KIVITechnoLinkable {};
