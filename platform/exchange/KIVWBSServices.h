#pragma once

// Work breakdown: another application's views of an assembly. Without that application the mode
// is WBS_OFF and no product answers these interfaces.

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIProduct)
class KIVPathElement;

/// What is shown below a root product.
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
  /// The tree shows the first one.
  virtual KIVListValKIVBaseUnknown_var ListRoots() = 0;
};

/// A product that takes part in a breakdown.
KIV_INTERFACE(KIVIProductPCO, "")
class KIVIProductPCO : public virtual KIVBaseUnknown {
 public:
  virtual void AfterClipboardUpdate() = 0;
};

/// The platform has the mode, but no views: every product belongs to the active one.
class KIVWBSServices {
 public:
  static KIVWBSNavigMode GetWBSNavigMode();
  /// For the session.
  static void SetWBSNavigMode(KIVWBSNavigMode mode);
  /// 0: the child belongs to the active view.
  static int ProductFromActiveView(const KIVIProduct_var& child, KIVIPCOManager* manager);
  /// The path without the nodes of breakdowns.
  static HRESULT FilterPathElementForWBS(const KIVPathElement& path, KIVPathElement& filtered);
  /// No document has a container of breakdowns: E_FAIL and empty.
  static HRESULT GetPCOContainer(KIVDocument* document, KIVIContainer_var& container);
};
