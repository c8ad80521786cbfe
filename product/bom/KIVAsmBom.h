#pragma once

#include <unordered_map>
#include <unordered_set>

#include "product/interfaces/KIVAsmBomLine.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVICkeSheet)
KIV_DECLARE(KIVISpecObject)

/// Builds a bill of materials row by row, and converts it to text, HTML or a sheet. KIVIAsmBom
/// makes the bill of a product with it.
class KIVAsmBom {
 public:
  explicit KIVAsmBom(const KIVUnicodeString& title);

  // Building, in this order (KIVAsmBom.cpp).

  /// Adds the first three rows: the title, the column names of the frames, and those of the
  /// recapitulation. Only the top bill has them.
  void InitMotif();

  /// Tells for which products the bill shows no number.
  void SetNoNumber(KIVListValKIVBaseUnknown_var& products);

  /// Begins the frame that lists the components of one assembly.
  /// `frame` is the name to which the rows of the assembly lead (AddOneLineInFrame).
  void GenerateFrameHeader(const KIVUnicodeString& title, const KIVUnicodeString& frame = "");

  /// Adds the row of one product. `kind`: 1 for a sub-assembly, 0 for a product without children,
  /// -1 for one whose children are all excluded. `name` is its PrdBillNameOf, when that is known.
  /// `frame` is the title of its frame, which has another name when two would have the same.
  void AddOneLineInFrame(KIVIProduct_var product, int kind, int quantity,
                         const KIVUnicodeString& name = "", const KIVUnicodeString& frame = "");

  /// Appends the rows of a sub-assembly's bill, without its end row.
  void AppendBom(const KIVListValKIVAsmBomLine& lines);

  void GenerateInstanceList(KIVListValKIVISpecObject_var& instances);

  /// Adds the recapitulation: `parts` are all different parts, with their counts in the same order.
  void GenerateRecapitulation(KIVListValKIVISpecObject_var parts, KIVRawCollint counts);

  void EndBom();

  /// The lines of the last conversion.
  KIVListValKIVUnicodeString GetBom();

  /// The rows of the bill at the last call of ConvertFromGenericToMotif.
  KIVListValKIVAsmBomLine GetBomLine();

  /// Makes the lines for a dialog.
  void ConvertFromGenericToMotif();

  /// Writes the lines, or the sheet. After E_FAIL, GetBomError tells why.
  HRESULT PrintBom(const KIVUnicodeString& path, KIVBaseUnknown* productFeature);

  // Text (KIVAsmBomText.cpp).

  void InitTxt();
  void ConvertFromGenericToTxt();
  void GenerateFrameHeaderTxt(const KIVUnicodeString& title);
  void GenerateFrameEndTxt();

  // HTML (KIVAsmBomHtml.cpp).

  void InitHtml();
  void ConvertFromGenericToHtml();
  /// Links lead to the frame by its name `frame`, or else by the title.
  void GenerateFrameHeaderHtml(const KIVUnicodeString& title, const KIVUnicodeString& frame = "");
  void GenerateFrameEndHtml();

  // Sheet (KIVAsmBomXls.cpp). `row` is the next free row.

  /// Has the next PrintBom write a sheet, unless another form is chosen first.
  void InitXls();

  void ConvertFromGenericToXls(int& row);
  void GenerateFrameHeaderXls(const KIVUnicodeString& title, int& row);
  void GenerateRecapXls(int& row);
  void GenerateFrameEndXls(int& row);

  // Settings of the session, shared with the listing report (PrdBomSettings.cpp).

  /// The columns of a bill's frames, of its recapitulation and of the listing report, by the names
  /// that the user sees: "Quantity", "Type", a property such as "Revision", or one of the user's
  /// own. Frames and recapitulation have default columns until the columns of one of them are set:
  /// then set both.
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

  /// Why the last failed print has failed. A print that succeeds does not reset it.
  static KIVBomError GetBomError();
  static void SetBomError(KIVBomError error);

 private:
  /// How the frames, or the recapitulation, are drawn as text or in HTML.
  struct Layout {
    KIVRawCollint lengths;
    int width = 1;
    KIVUnicodeString border, rule, columnTitles;
  };

  /// Adds a row with a value for each column. The row gets the item number of the occurrence
  /// `first`, if that has one; `first` may be empty.
  void AddRow(const KIVUnicodeString& type, const KIVIProduct_var& product,
              const KIVListValKIVUnicodeString& columns, int quantity,
              const KIVBaseUnknown_var& first, const KIVUnicodeString& name,
              const KIVUnicodeString& frame = "");
  KIVUnicodeString NumberOf(const KIVIProduct_var& product, const KIVBaseUnknown_var& first) const;

  /// The column names that InitMotif has added for the frames, and those for the recapitulation.
  /// Empty for a bill without them.
  KIVListValKIVUnicodeString FrameColumnNames() const;
  KIVListValKIVUnicodeString RecapColumnNames() const;

  /// The widths of the columns in text. Quantities, part numbers and revisions are never cut, so
  /// that two different ones cannot look the same. Other columns have a fixed width.
  KIVRawCollint WidthsInText(const KIVListValKIVUnicodeString& columns, KIVRawCollint widths) const;
  static Layout LayOutText(const KIVListValKIVUnicodeString& names, const KIVRawCollint& lengths);
  void GenerateRecapHeaderTxt(const KIVAsmBomLine& row);
  HRESULT PrintSheet(const KIVUnicodeString& path, const KIVISpecObject_var& product);
  bool IsTitleForAll() const;
  void WriteColumnNames(const KIVListValKIVUnicodeString& names, int row);
  void WriteCell(int row, int column, const KIVUnicodeString& text);

  /// The number of the first row below the title and the two rows of column names.
  static constexpr int kFirstBodyRow = 4;

  KIVUnicodeString m_title;
  KIVUnicodeString m_date;
  KIVListValKIVUnicodeString m_searchOrder;
  KIVListValKIVAsmBomLine m_rows;
  int m_frameCount = 0;
  std::unordered_set<KIVBaseUnknown_var> m_noNumber;
  KIVListValKIVISpecObject_var m_firstInstances;

  KIVListValKIVAsmBomLine m_listedRows;
  KIVListValKIVUnicodeString m_text;
  Layout m_frame, m_recap;

  bool m_isXls = false;
  // While a sheet is printed
  KIVICkeSheet_var m_sheet;
  std::unordered_map<KIVUnicodeString, KIVUnicodeString> m_unitOfColumn;
  HRESULT m_sheetResult = S_OK;
};
