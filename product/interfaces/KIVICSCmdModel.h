#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Inserts coordinate systems into an assembly. Create it by the name "CSCmd". `kind` is that of
/// KIVIPSCoordinateSystem.
KIV_INTERFACE(KIVICSCmdModel, "")
class KIVICSCmdModel : public virtual KIVBaseUnknown {
 public:
  /// The coordinate systems of the session.
  virtual HRESULT ListNames(KIVListValKIVUnicodeString& names) = 0;

  /// Inserts an existing coordinate system below the root product of the current editor.
  virtual HRESULT Insert(const KIVUnicodeString& suffix, int kind,
                         const KIVUnicodeString& name) = 0;

  virtual HRESULT InsertUnder(KIVIProduct* father, const KIVUnicodeString& suffix, int kind,
                              const KIVUnicodeString& name) = 0;

  /// Makes a new coordinate system from the template and inserts it. When this fails, nothing of it
  /// is left.
  virtual HRESULT CreateAndInsert(KIVIProduct* father, const KIVUnicodeString& name,
                                  const KIVUnicodeString& suffix, int kind) = 0;

  virtual HRESULT SetTemplate(const KIVUnicodeString& name) = 0;
};
