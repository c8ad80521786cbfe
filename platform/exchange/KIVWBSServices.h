#pragma once

// Work breakdowns: views of an assembly that another application adds. Without that application the
// mode is WBS_OFF, and no product answers these interfaces.

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIProduct)
class KIVPathElement;

/// What the tree shows below a root product.
enum KIVWBSNavigMode { WBS_OFF = 0, WBS_ACTIVE_VIEW = 1, WBS_PRODUCTS = 2, WBS_NO_PRODUCTS = 3 };

/// Marks a node of a breakdown.
KIV_INTERFACE(KIVIBasicPCO, "")
class KIVIBasicPCO : public virtual KIVBaseUnknown {};

/// The top of a breakdown.
KIV_INTERFACE(KIVIPCORoot, "")
class KIVIPCORoot : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetName(KIVUnicodeString& name) = 0;
  virtual KIVListValKIVBaseUnknown_var ListBasicPCO() = 0;
};

/// The breakdowns of a root product.
KIV_INTERFACE(KIVIPCOManager, "")
class KIVIPCOManager : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT AddPCO(const KIVUnicodeString& name, KIVIPCORoot* root) = 0;
  /// The breakdowns; the tree shows the first one.
  virtual KIVListValKIVBaseUnknown_var ListRoots() = 0;
};

/// A product that takes part in a breakdown.
KIV_INTERFACE(KIVIProductPCO, "")
class KIVIProductPCO : public virtual KIVBaseUnknown {
 public:
  virtual void AfterClipboardUpdate() = 0;
};

/// Answers for assemblies without work breakdowns. The mode can be set, but there is no view, and
/// every product counts as part of the active one.
class KIVWBSServices {
 public:
  static KIVWBSNavigMode GetWBSNavigMode();
  /// Sets the mode for this session.
  static void SetWBSNavigMode(KIVWBSNavigMode mode);
  /// Returns 0: the child belongs to the active view.
  static int ProductFromActiveView(const KIVIProduct_var& child, KIVIPCOManager* manager);
  /// Copies the path without the nodes of breakdowns.
  static HRESULT FilterPathElementForWBS(const KIVPathElement& path, KIVPathElement& filtered);
  /// Always E_FAIL and empty: no document has a container for breakdowns.
  static HRESULT GetPCOContainer(KIVDocument* document, KIVIContainer_var& container);
};
