#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;
KIV_DECLARE(KIVDocument)

/// The depth that means all levels.
inline constexpr unsigned kPrdAllLevels = 0x80000000;

/// Brings the documents of components into the session and takes them out again.
class KIVPrdLoadServices {
 public:
  // Loading (KIVPrdLoadServices.cpp).

  /// Loads the reference of a component and the components below it, and shows them. E_FAIL for an
  /// empty handle and for a reference that stays out of reach. A component that may not be inserted
  /// where it is used is unloaded again, unless it has unsaved changes or a window of its own; the
  /// answer is S_OK, and "ProductERR_907" is among the session's load errors. Empties every undo
  /// stack.
  static HRESULT Load(KIVIProduct_var& product);

  /// Loads the products down to `depth` levels.
  static void NewLoadPrincipal(KIVListValKIVBaseUnknown_var* products, unsigned int depth);

  /// Shows what was loaded; S_FALSE when the feature's reference is in `seen` already.
  static HRESULT NewVisualizeAfterLoad(KIVISpecObject* feature, KIVListValKIVBaseUnknown_var& seen);

  /// Loads the reference of the feature, also when the feature was told not to load it
  /// (SetBindParameter).
  static void ForceRefLoad(KIVISpecObject* feature);

  // Unloading (KIVPrdUnloadServices.cpp).

  /// Unloads the document of the product's reference, or `document`. E_FAIL when there is nothing
  /// to unload. Also E_FAIL, with "ProductERR_934" as last error, when something needs the
  /// document, such as the undo record that has linked it. E_INVALIDARG when both are null. Unsaved
  /// changes are lost, and a window on the document becomes empty.
  static HRESULT Unload(KIVIProduct_var& product, KIVDocument* document);

  /// The session calls these two before and after it unloads documents.
  static void PrepareUnload(KIVHashTabKIVDocument* documents);
  static void ProcessAfterUnload(unsigned char ok);

  /// Redraws the tree nodes of the objects.
  static void RefreshNavigation(KIVListValKIVBaseUnknown_var* objects);
};

/// Does the same as KIVPrdLoadServices::Load, but a component that the cache draws is loaded only
/// while a view shows it.
HRESULT KIVPrdLoadVisualizedProduct(KIVIProduct_var& product);
