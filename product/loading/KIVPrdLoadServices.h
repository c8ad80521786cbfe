#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;
KIV_DECLARE(KIVDocument)

/// Brings the documents of components into the session and takes them out again.
class KIVPrdLoadServices {
 public:
  // Loading (KIVPrdLoadServices.cpp).

  /// Loads the reference of a component and the components below it, and shows them. E_FAIL for an
  /// empty handle.
  static HRESULT Load(KIVIProduct_var& product);

  /// Loads the products down to `depth` levels.
  static void NewLoadPrincipal(KIVListValKIVBaseUnknown_var* products, unsigned int depth);

  /// Shows what was loaded; S_FALSE when the feature's reference is in `seen` already.
  static HRESULT NewVisualizeAfterLoad(KIVISpecObject* feature, KIVListValKIVBaseUnknown_var& seen);

  /// Loads the feature's reference whatever its bind mode.
  static void ForceRefLoad(KIVISpecObject* feature);

  // Unloading (KIVPrdUnloadServices.cpp).

  /// Unloads the document of the product's reference, or `document`. E_FAIL when there is nothing
  /// to unload, E_INVALIDARG when both are null.
  static HRESULT Unload(KIVIProduct_var& product, KIVDocument* document);

  /// The session calls these two before and after it unloads documents.
  static void PrepareUnload(KIVHashTabKIVDocument* documents);
  static void ProcessAfterUnload(unsigned char ok);

  /// Redraws the tree nodes of the objects.
  static void RefreshNavigation(KIVListValKIVBaseUnknown_var* objects);
};

KIV_DECLARE(KIVPrdUnloadData)

/// The instances of one document that is being unloaded.
class KIVPrdUnloadData : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdUnloadData)

 public:
  KIVListValKIVBaseUnknown_var instances;
  unsigned char isPart = 0;
};

/// As KIVPrdLoadServices::Load, for a product that is on display.
HRESULT KIVPrdLoadVisualizedProduct(KIVIProduct_var& product);
