#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// One publication. KIVIPrdObjectPublisher is the usual way to edit it.
KIV_INTERFACE(KIVIPrdPublication, "")
class KIVIPrdPublication : public virtual KIVBaseUnknown {
 public:
  /// These two answer E_FAIL.
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;

  /// Points at a connector feature; E_FAIL for anything else.
  virtual HRESULT SetObject(const KIVBaseUnknown_var& object) = 0;

  /// Points at a publication of a component, by a path from the publishing product. E_FAIL when the
  /// path is empty.
  virtual HRESULT SetPath(const KIVUnicodeString& path) = 0;

  virtual void GetPublisher(KIVIPrdObjectPublisher_var& publisher) = 0;
  virtual HRESULT UnsetObject() = 0;

  /// Renames the publication. The paths of all objects that point at it get the new name. A name
  /// that is not allowed, or taken, is ignored.
  virtual void Rename(const KIVUnicodeString& name) = 0;

  virtual KIVUnicodeString GetName() = 0;

  /// The published object, which the caller releases; null when there is none. If the publication
  /// points at a publication of a component, this is the object that the component publishes.
  virtual KIVBaseUnknown* GetObject() = 0;

  /// Points the publication at geometry or a parameter. `path` tells the way from the publishing
  /// product, step by step: "Components:Bolt.1!" leads into its component "Bolt.1"
  /// (KIVITechnoLinkableSteps.h).
  virtual HRESULT SetTechnoPath(const KIVUnicodeString& path) = 0;
};
