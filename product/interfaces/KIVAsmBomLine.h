#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVAsmBomLine)

/// One row of a bill of materials, independent of any output form: a type and a list of elements,
/// which count from 1.
class KIVAsmBomLine : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVAsmBomLine)

 public:
  KIVAsmBomLine();

  /// `lineType` is one of the tags below.
  explicit KIVAsmBomLine(const KIVUnicodeString& lineType);
  KIVAsmBomLine(const KIVAsmBomLine&);

  KIVAsmBomLine& operator=(const KIVAsmBomLine&);
  int operator!=(const KIVAsmBomLine&) const;
  void AddOneElement(const KIVUnicodeString& text);
  void Append(const KIVBaseUnknown_var& element);

  /// Appends all elements of the other row.
  void AddOneLine(const KIVAsmBomLine& line);

  void RemoveOneElement(int position);
  KIVUnicodeString GetElement(int position);
  KIVBaseUnknown_var operator[](int position);
  KIVUnicodeString GetLineType();
  int Size();

  /// The texts of all elements, joined without a separator.
  KIVUnicodeString ConvertToString();
};

using KIVListValKIVAsmBomLine = KIVListVal<KIVAsmBomLine>;

/// The types of row.
extern const KIVUnicodeString BomHeaderTag;
extern const KIVUnicodeString BomTitleTag;
extern const KIVUnicodeString BomRecapTitleTag;
extern const KIVUnicodeString BomFrameHeaderTag;
extern const KIVUnicodeString BomFrameLineTag;
extern const KIVUnicodeString BomFrameLineWithHrefTag;
extern const KIVUnicodeString BomRecapHeaderTag;
extern const KIVUnicodeString BomRecapLineTag;
extern const KIVUnicodeString BomEndTag;
