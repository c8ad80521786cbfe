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
  /// Drops the link to the original parameter and keeps the value.
  virtual HRESULT Break() = 0;
};

/// A feature with data in memory that must be built again after its document is loaded. Relations
/// answer it.
KIV_INTERFACE(KIVIParmRestore, "")
class KIVIParmRestore : public virtual KIVBaseUnknown {
 public:
  virtual void Restore() = 0;
};

/// The places at which a relation has its operands, when they lie in other documents. Whoever puts
/// documents together answers it for relations.
KIV_INTERFACE(KIVIOperandPlaces, "")
class KIVIOperandPlaces : public virtual KIVBaseUnknown {
 public:
  /// Whether something else stands at one of these places now. Loads nothing.
  virtual bool HaveSuccessors() = 0;
  /// Makes the relation use what stands there now. Undoable.
  virtual void Follow() = 0;
};

class KIVKweServices {
 public:
  /// Calls Restore of those `members` that answer `KIVIParmRestore`; `members` may be null. The
  /// root container of a document calls this with its features after they were loaded.
  static HRESULT RestoreLiteralForInit(KIVListPtrKIVBaseUnknown* members);
  /// The imported parameters (`KIVIBreak`) of a publisher and of its sets, in a new list; null when
  /// there are none.
  static KIVListValKIVBaseUnknown_var* ListContextualParameters(KIVIParmPublisher* publisher);
  /// The container in which a document keeps its proxies: features that stand for published
  /// parameters of other documents.
  static KIVIContainer_var GetKweProxyContainer(KIVDocument* document);
};

class KIVUpdateKnowledgeSolver {
 public:
  /// Tells that a feature was updated. It has no effect, since relations evaluate nothing.
  static void Send(KIVISpecObject* updated);
};
