#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An indented listing of a product's structure. Every product answers it.
KIV_INTERFACE(KIVIAsmListingReport, "")
class KIVIAsmListingReport : public virtual KIVBaseUnknown {
 public:
  /// Lists the products of `selection`, or this product when it is null; with `listAll` also the
  /// components that bills leave out. Returns 0, or 2 when an object is no product.
  virtual int ComputeListingReport(unsigned char listAll,
                                   KIVListValKIVBaseUnknown_var* selection) = 0;

  virtual KIVListValKIVUnicodeString GetListingReport() = 0;

  /// Writes the report into a file. E_FAIL when this was not possible. KIVAsmBom::GetBomError tells
  /// why, unless the file itself was refused.
  virtual HRESULT PrintListingReport(const KIVUnicodeString& path) = 0;
};
