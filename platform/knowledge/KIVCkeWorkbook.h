#pragma once

#include <filesystem>
#include <map>

#include "platform/system/KIVUnicodeString.h"

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

/// Writes a workbook of one sheet. An earlier file is left as it is until `Close` succeeds.
class KIVCkeWorkbook {
 public:
  explicit KIVCkeWorkbook(const std::filesystem::path& file);
  KIVCkeWorkbook(const KIVCkeWorkbook&) = delete;
  KIVCkeWorkbook& operator=(const KIVCkeWorkbook&) = delete;
  ~KIVCkeWorkbook();

  static bool CanWrite(const std::filesystem::path& file);

  /// Fills a cell. Rows and columns count from 1. A column is widened so that its cells can be read
  /// whole, and a long text goes on in a second line. A text that is alone in its row runs on over
  /// the empty cells after it.
  HRESULT Write(int row, int column, const KIVUnicodeString& text);
  HRESULT Write(int row, int column, double number);
  /// Prints this row again at the top of each further page.
  HRESULT RepeatRow(int row);
  /// Writes the file; call it once.
  HRESULT Close();

 private:
  const std::filesystem::path m_file;
  const std::filesystem::path m_draft;  ///< Lies beside the file while `Close` runs.
  lxw_workbook* m_workbook = nullptr;
  lxw_worksheet* m_sheet = nullptr;
  /// The formats of cells. Texts are indented, so that "3" and "0815" in neighbouring columns are
  /// not read as 30815.
  lxw_format *m_number = nullptr, *m_text = nullptr, *m_lines = nullptr;

  struct Cell {
    int row = 0, column = 0;
    KIVUnicodeString text;
    bool isNumber = false;
  };
  HRESULT PutText(const Cell& cell, lxw_format* format);
  /// Widens the column for the cell, and makes its row higher for a second line. Called only for
  /// numbers, and for texts that are not alone in their row.
  void MakeRoomFor(const Cell& cell);
  void Remember(const Cell& cell);
  static constexpr std::size_t kCellSize = 200;
  /// The most bytes that the temporary files of the library libxlsxwriter may take. The first value
  /// stands for styles and other small parts.
  std::size_t m_size = 16 << 10;
  Cell m_last;                             ///< Written last; perhaps alone in its row.
  std::map<int, int> m_widths, m_heights;  ///< Of columns, in letters; of rows, in lines.
};
