#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An indented listing of a product's structure. Every product answers it.
KIV_INTERFACE(KIVIAsmListingReport, "")
class KIVIAsmListingReport : public virtual KIVBaseUnknown {
 public:
  /// Lists the products of `selection`, or this product when it is null. 0, or 2 when an object is
  /// no product.
  virtual int ComputeListingReport(unsigned char listAll,
                                   KIVListValKIVBaseUnknown_var* selection) = 0;

  virtual KIVListValKIVUnicodeString GetListingReport() = 0;

  /// E_FAIL when it was not written. KIVAsmBom::GetBomError tells why, unless the file refused it.
  virtual HRESULT PrintListingReport(const KIVUnicodeString& path) = 0;
};
