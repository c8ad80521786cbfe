#pragma once

// Interfaces that publications and part documents answer. A library that links documents can call
// them; none comes with the platform.

#include "platform/system/KIVUnicodeString.h"
#include "platform/techno/KIVITechnoLinkable.h"

KIV_INTERFACE(KIVIXDLPublication, "")
class KIVIXDLPublication : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPublishedObject(KIVBaseUnknown** object) = 0;
  /// Gives the name as a new text, which the caller deletes.
  virtual HRESULT GetPublicationName(KIVUnicodeString** name) = 0;
};

KIV_INTERFACE(KIVIXDLPublisher, "")
class KIVIXDLPublisher : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT IsObjectPublished(KIVBaseUnknown* object) = 0;
  virtual HRESULT FindPublication(KIVBaseUnknown* object, KIVIXDLPublication** publication) = 0;
};

/// Gives the steps of a link that leads through a publication. The late type
/// "KIVXDLRefRefPublication" answers it.
KIV_INTERFACE(KIVIXDLStrategyLink, "")
class KIVIXDLStrategyLink : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPublicationSteps(KIVListPtrKIVITechnoLinkable** steps,
                                      KIVListValKIVBaseUnknown_var* objects) = 0;
};
