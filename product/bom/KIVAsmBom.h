#pragma once

#include "product/interfaces/KIVAsmBomLine.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVISpecObject)

/// Builds a bill of materials row by row and turns it into text, HTML or a sheet. KIVIAsmBom drives
/// it for a product.
class KIVAsmBom {
 public:
  explicit KIVAsmBom(const KIVUnicodeString& title);
  KIVAsmBom(const KIVAsmBom&);
  KIVAsmBom& operator=(const KIVAsmBom&);
  ~KIVAsmBom();

  // Building, in this order (KIVAsmBom.cpp).

  /// The three leading rows, for the top bill only.
  void InitMotif();

  /// The products that have no number.
  void SetNoNumber(KIVListValKIVBaseUnknown_var& products);

  /// Opens the frame of one assembly.
  void GenerateFrameHeader(const KIVUnicodeString& title);

  /// `kind`: 1 a sub-assembly, 0 a product without children, -1 one whose children are all
  /// excluded.
  void AddOneLineInFrame(KIVIProduct_var product, int kind, int quantity);

  /// Appends the rows of a sub-assembly's bill, without its end row.
  void AppendBom(const KIVListValKIVAsmBomLine& lines);

  void GenerateInstanceList(KIVListValKIVISpecObject_var& instances);

  /// The distinct parts, with their counts in the same order.
  void GenerateRecapitulation(KIVListValKIVISpecObject_var parts, KIVRawCollint counts);

  void EndBom();

  /// The lines of the last conversion.
  KIVListValKIVUnicodeString GetBom();

  /// The rows as they stood at the last ConvertFromGenericToMotif.
  KIVListValKIVAsmBomLine GetBomLine();

  /// Makes the lines for a dialog.
  void ConvertFromGenericToMotif();

  // Text (KIVAsmBomText.cpp).

  void InitTxt();
  void ConvertFromGenericToTxt();
  void GenerateFrameHeaderTxt(const KIVUnicodeString& title);
  void GenerateFrameEndTxt();

  // HTML (KIVAsmBomHtml.cpp).

  void InitHtml();
  void ConvertFromGenericToHtml();
  void GenerateFrameHeaderHtml(const KIVUnicodeString& title);
  void GenerateFrameEndHtml();

  // Sheet (KIVAsmBomXls.cpp). `row` is the next free row.

  /// Has the next PrintBom write a sheet.
  void InitXls();

  void ConvertFromGenericToXls(int& row);
  void GenerateFrameHeaderXls(const KIVUnicodeString& title, int& row);
  void GenerateRecapXls(int& row);
  void GenerateFrameEndXls(int& row);

  /// Writes the lines, or the sheet. After E_FAIL, GetBomError tells why.
  HRESULT PrintBom(const KIVUnicodeString& path, KIVBaseUnknown* productFeature);

  // Settings of the session, shared with the listing report.

  /// The columns of the frames, of the recapitulation and of the report.
  static KIVListValKIVUnicodeString GetProperties();
  static KIVListValKIVUnicodeString GetPropertiesRecap();
  static KIVListValKIVUnicodeString GetPropertiesReport();
  static KIVListValKIVUnicodeString GetQuantityFormat();
  static void SetProperties(const KIVListValKIVUnicodeString& list);
  static void SetPropertiesRecap(const KIVListValKIVUnicodeString& list);
  static void SetPropertiesReport(const KIVListValKIVUnicodeString& list);
  static void SetQuantityFormat(const KIVListValKIVUnicodeString& list);

  /// The width of each column.
  static KIVRawCollint GetPropertiesLength();
  static KIVRawCollint GetPropertiesRecapLength();

  static int GetBomOption();
  static int GetReportOption();
  static void SetBomOption(int option);
  static void SetReportOption(int option);

  /// The outcome of the last print.
  static KIVBomError GetBomError();
  static void SetBomError(KIVBomError error);
};
