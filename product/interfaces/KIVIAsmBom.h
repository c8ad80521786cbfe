#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVAsmBomLine.h"

/// The bill of materials of a product. Every product answers it.
///
/// Compute the bill, convert it to the form wanted, then read or print it. The int answers are
/// KIVAsmBomStatus values. KIVAsmBom holds the choice of columns.
///
/// A row stands for all components of one part in an assembly. What each may have of its own, such
/// as "Instance Description", is that of the first. The listing report has a row for each.
KIV_INTERFACE(KIVIAsmBom, "")
class KIVIAsmBom : public virtual KIVBaseUnknown {
 public:
  /// Converts the bill to lines of text. BomConverted, or BomNotComputed before ComputeBom.
  virtual int ConvertToTxt() = 0;
  virtual int ConvertToHtml() = 0;

  /// Makes the next PrintBom write a spreadsheet. Later ones write lines of text again.
  virtual int ConvertToXls() = 0;

  /// Lists the products of `selection`, or this product when `selection` is null. BomComputed, or
  /// BomNotAProduct at the first object that is no product. BomNotComputed, with "ProductERR_907"
  /// as last error, for components that lie too deep. A sub-assembly whose document is missing has
  /// only its row in the bill, and is reported to KIVIReporter.
  virtual int ComputeBom(KIVListValKIVBaseUnknown_var* selection) = 0;

  /// The lines in the form chosen last; before a conversion, in the form for a dialog.
  virtual KIVListValKIVUnicodeString GetBom() = 0;

  /// The rows, independent of any form.
  virtual KIVListValKIVAsmBomLine GetBomLine() = 0;

  /// Writes the file in the form that was chosen last. KIVAsmBom::GetBomError tells why it was not
  /// written; a print that succeeds does not reset it. When the file itself is refused, the last
  /// error under E_FAIL tells more.
  virtual void PrintBom(const KIVUnicodeString& path) = 0;
};
