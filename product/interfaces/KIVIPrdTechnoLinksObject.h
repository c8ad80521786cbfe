#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVILinkableObject;
class KIVPathElement;
KIV_DECLARE(KIVITechnoLinkable)

/// Builds and registers paths into an assembly for applications. Create it by the name
/// "KIVPrdTLObject".
///
/// Lists of steps are handed out also on failure: the caller releases the steps and deletes the
/// list.
KIV_INTERFACE(KIVIPrdTechnoLinksObject, "")
class KIVIPrdTechnoLinksObject : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetStepsToPublication(KIVBaseUnknown* context, KIVBaseUnknown* publisher,
                                        const KIVUnicodeString& publicName,
                                        KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed,
                                        int* depth) = 0;
  virtual HRESULT GetStepsToPublication(KIVBaseUnknown* context, KIVBaseUnknown* publisher,
                                        const KIVUnicodeString& publicName,
                                        KIVListPtrKIVITechnoLinkable** steps,
                                        IUnknown** pointed) = 0;
  virtual HRESULT FindParameterPublication(KIVBaseUnknown_var& publication,
                                           KIVUnicodeString& publicName,
                                           KIVBaseUnknown_var& publisher,
                                           KIVPathElement& selection) = 0;
  virtual HRESULT AddToInverseLinks(const KIVBaseUnknown_var& pointing,
                                    const KIVBaseUnknown_var& pointed, int depth) = 0;

  /// Makes the object look for its target again at the end of the transaction. Always E_FAIL, also
  /// when this has worked.
  virtual HRESULT QueueWarnOrDelete(const KIVBaseUnknown_var& pointing) = 0;

  virtual HRESULT GetStepsToGeometry(KIVBaseUnknown* context, KIVBaseUnknown* target,
                                     KIVUnicodeString& representation, KIVILinkableObject* geometry,
                                     KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed,
                                     int* depth) = 0;
  virtual HRESULT RemoveFromInverseLinks(const KIVBaseUnknown_var& pointing,
                                         const KIVBaseUnknown_var& pointed) = 0;
  virtual HRESULT CheckContextualLink(KIVBaseUnknown*, KIVBaseUnknown*,
                                      const KIVUnicodeString&) = 0;
};
