#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIPrdRepresentation)

/// The representations that a product shows at the same time. Each list is emptied first.
KIV_INTERFACE(KIVIPrd3DVisuRepresentations, "")
class KIVIPrd3DVisuRepresentations : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ListActiveRepLinks(KIVListValKIVBaseUnknown_var& links) = 0;

  /// An unnamed representation is listed as "Default".
  virtual HRESULT ListActiveRepLinksNames(KIVListValKIVUnicodeString& names) = 0;

  /// The shapes of all active representations.
  virtual HRESULT ListAccessibleShapes(KIVListValKIVBaseUnknown_var& shapes) = 0;

  /// Activates the representation of that name. E_FAIL when there is none.
  virtual HRESULT ActivateRepLink(const KIVUnicodeString& name, unsigned char deactivateOthers) = 0;

  virtual HRESULT DeactivateRepLink(const KIVIPrdRepresentation_var& representation) = 0;
  virtual HRESULT DeactivateAllLinks() = 0;
};
