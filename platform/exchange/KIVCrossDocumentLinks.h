#pragma once

// What publications and part documents answer, for a library of cross-document links to call.

#include "platform/system/KIVUnicodeString.h"
#include "platform/techno/KIVITechnoLinkable.h"

KIV_INTERFACE(KIVIXDLPublication, "")
class KIVIXDLPublication : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPublishedObject(KIVBaseUnknown** object) = 0;
  /// A new text, deleted by the caller.
  virtual HRESULT GetPublicationName(KIVUnicodeString** name) = 0;
};

KIV_INTERFACE(KIVIXDLPublisher, "")
class KIVIXDLPublisher : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT IsObjectPublished(KIVBaseUnknown* object) = 0;
  virtual HRESULT FindPublication(KIVBaseUnknown* object, KIVIXDLPublication** publication) = 0;
};

/// How a link through a publication finds its steps; on the late type "KIVXDLRefRefPublication".
KIV_INTERFACE(KIVIXDLStrategyLink, "")
class KIVIXDLStrategyLink : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPublicationSteps(KIVListPtrKIVITechnoLinkable** steps,
                                      KIVListValKIVBaseUnknown_var* objects) = 0;
};
