#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIParmPublisher)
KIV_DECLARE(KIVISpecObject)

/// A parameter that another application imported through a context.
KIV_INTERFACE(KIVIBreak, "")
class KIVIBreak : public virtual KIVBaseUnknown {
 public:
  /// Drops the link and keeps the value.
  virtual HRESULT Break() = 0;
};

/// A feature that has session state to rebuild after a load: a relation.
KIV_INTERFACE(KIVIParmRestore, "")
class KIVIParmRestore : public virtual KIVBaseUnknown {
 public:
  virtual void Restore() = 0;
};

class KIVKweServices {
 public:
  /// Restores the members of a loaded container that answer `KIVIParmRestore`; the start-up of
  /// the container calls it. Null: there are none.
  static HRESULT RestoreLiteralForInit(KIVListPtrKIVBaseUnknown* members);
  /// A new list of the imported parameters (`KIVIBreak`) of a publisher and its sets; null when
  /// there is none.
  static KIVListValKIVBaseUnknown_var* ListContextualParameters(KIVIParmPublisher* publisher);
  /// Where a document keeps its proxies of published parameters.
  static KIVIContainer_var GetKweProxyContainer(KIVDocument* document);
};

class KIVUpdateKnowledgeSolver {
 public:
  /// Announces an updated feature. Relations here evaluate nothing, so nothing follows from it.
  static void Send(KIVISpecObject* updated);
};
