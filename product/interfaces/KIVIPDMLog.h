#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

/// Logs changes for data management, which answers this interface on its documents. Other documents
/// need no log. Undo and redo are not logged: data management compares the document itself.
KIV_INTERFACE(KIVIPDMLog, "{5CD86A66-8596-11D4-9061-0004AC96DDDE}")
class KIVIPDMLog : public virtual KIVBaseUnknown {
 public:
  /// A feature was made. `object` is its component (GetComponent of a handle).
  virtual HRESULT LogCreation(KIVBaseUnknown* object) = 0;

  virtual HRESULT LogModification(KIVBaseUnknown* object, KIVPDMModType type,
                                  const KIVUnicodeString& text) = 0;
  virtual HRESULT LogRemoval(KIVBaseUnknown* object) = 0;
  virtual HRESULT LogReplace(KIVBaseUnknown* identifier, KIVBaseUnknown* object) = 0;
  virtual HRESULT LogObject(KIVBaseUnknown* object) = 0;
  virtual HRESULT Reserved5() = 0;
  virtual HRESULT Reserved6() = 0;
  virtual HRESULT GetState(int& state) = 0;
  virtual HRESULT SetState(int state) = 0;
  virtual HRESULT Reserved9() = 0;
  virtual HRESULT Reserved10() = 0;
  virtual HRESULT Reserved11() = 0;
  virtual HRESULT Reserved12() = 0;
  virtual HRESULT Reserved13() = 0;
  virtual HRESULT Reserved14() = 0;
};
