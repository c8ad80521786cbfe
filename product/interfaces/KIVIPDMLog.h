#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

/// Records changes for the data-management side, which answers it on its documents. A document
/// without a log needs no entries. Undo and redo make none: what they bring back or take away shows
/// in the document alone.
KIV_INTERFACE(KIVIPDMLog, "{5CD86A66-8596-11D4-9061-0004AC96DDDE}")
class KIVIPDMLog : public virtual KIVBaseUnknown {
 public:
  /// `object` is the implementation of a new feature.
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
