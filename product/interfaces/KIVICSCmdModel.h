#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Inserts coordinate systems into an assembly. Create it by the name "CSCmd". `kind` is
/// PrdCSMaster or PrdCSSlave (KIVIPSCoordinateSystem.h).
KIV_INTERFACE(KIVICSCmdModel, "")
class KIVICSCmdModel : public virtual KIVBaseUnknown {
 public:
  /// The names of the coordinate systems in the documents that are open. Insert and InsertUnder
  /// know only the systems that this has listed, and those that CreateAndInsert has made.
  virtual HRESULT ListNames(KIVListValKIVUnicodeString& names) = 0;

  /// Inserts the coordinate system `name` below the root product of the current editor. `suffix`
  /// becomes the instance name, after "MASTER_" or "SLAVE_".
  virtual HRESULT Insert(const KIVUnicodeString& suffix, int kind,
                         const KIVUnicodeString& name) = 0;

  virtual HRESULT InsertUnder(KIVIProduct* father, const KIVUnicodeString& suffix, int kind,
                              const KIVUnicodeString& name) = 0;

  /// Makes a new coordinate system from the document that SetTemplate names, and inserts it. When
  /// this fails, nothing of it is left.
  virtual HRESULT CreateAndInsert(KIVIProduct* father, const KIVUnicodeString& name,
                                  const KIVUnicodeString& suffix, int kind) = 0;

  virtual HRESULT SetTemplate(const KIVUnicodeString& name) = 0;
};
