#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVAsmBomLine)

/// One row of a bill of materials, independent of any output form: a type and a list of elements,
/// which count from 1. A bill has a *frame* for each assembly, which lists the components of that
/// assembly, and a *recapitulation*, which counts all parts.
class KIVAsmBomLine : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVAsmBomLine)

 public:
  KIVAsmBomLine() = default;

  /// `lineType` is one of the tags below. `product` is the product in this row; it may be empty.
  /// `frame` names the frame to which the row leads, where that is not called by its part number.
  explicit KIVAsmBomLine(const KIVUnicodeString& lineType, const KIVBaseUnknown_var& product = {},
                         const KIVUnicodeString& frame = "")
      : m_type(lineType), m_product(product), m_frame(frame) {}

  /// Copies share their elements. Rows differ unless they have the same type and the very same
  /// elements.
  int operator!=(const KIVAsmBomLine& other) const;

  /// Appends a text parameter.
  void AddOneElement(const KIVUnicodeString& text);
  void Append(const KIVBaseUnknown_var& element) { m_elements.Append(element); }

  /// Appends all elements of the other row.
  void AddOneLine(const KIVAsmBomLine& line) { m_elements.Append(line.m_elements); }
  void RemoveOneElement(int position) { m_elements.RemovePosition(position); }

  /// The text of the element; empty when the element is no parameter.
  KIVUnicodeString GetElement(int position) const;
  KIVBaseUnknown_var operator[](int position) const { return m_elements[position]; }
  const KIVUnicodeString& GetLineType() const { return m_type; }
  const KIVBaseUnknown_var& GetProduct() const { return m_product; }
  const KIVUnicodeString& GetFrame() const { return m_frame; }
  /// Whether this row lists a product, in the frame of an assembly or in the recapitulation of all
  /// parts. Such a row has one element for each column.
  bool IsData() const;
  int Size() const { return m_elements.Size(); }

  /// The texts of all elements, joined without a separator.
  KIVUnicodeString ConvertToString() const;

 private:
  KIVUnicodeString m_type;
  KIVListValKIVBaseUnknown_var m_elements;
  KIVBaseUnknown_var m_product;
  KIVUnicodeString m_frame;
};

using KIVListValKIVAsmBomLine = KIVListVal<KIVAsmBomLine>;

/// The types of row, in the order of a bill, each with the elements of such a row. All frames stand
/// one after the other.
extern const KIVUnicodeString BomHeaderTag;             ///< title
extern const KIVUnicodeString BomTitleTag;              ///< names of the frames' columns
extern const KIVUnicodeString BomRecapTitleTag;         ///< names of the recapitulation's columns
extern const KIVUnicodeString BomFrameHeaderTag;        ///< opens a frame: title of the assembly
extern const KIVUnicodeString BomFrameLineTag;          ///< component: one for each column
extern const KIVUnicodeString BomFrameLineWithHrefTag;  ///< component with a frame: same elements
extern const KIVUnicodeString BomRecapHeaderTag;        ///< title, number of parts, total count
extern const KIVUnicodeString BomRecapLineTag;          ///< part: one for each column
extern const KIVUnicodeString BomEndTag;                ///< number of frames and recapitulations
