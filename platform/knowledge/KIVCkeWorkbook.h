#pragma once

#include <filesystem>
#include <map>

#include "platform/system/KIVUnicodeString.h"

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

/// A workbook of one sheet that is being filled. The file stays as it is until `Close` succeeds.
class KIVCkeWorkbook {
 public:
  explicit KIVCkeWorkbook(const std::filesystem::path& file);
  KIVCkeWorkbook(const KIVCkeWorkbook&) = delete;
  KIVCkeWorkbook& operator=(const KIVCkeWorkbook&) = delete;
  ~KIVCkeWorkbook();

  static bool CanWrite(const std::filesystem::path& file);

  /// Rows and columns count from 1. Columns grow so that their cells can be read whole, and long
  /// texts go on in a second line. A text that stands alone in its row runs on over the empty cells
  /// after it.
  HRESULT Write(int row, int column, const KIVUnicodeString& text);
  HRESULT Write(int row, int column, double number);
  /// At the top of each further page.
  HRESULT RepeatRow(int row);
  /// Writes the file; call it once.
  HRESULT Close();

 private:
  const std::filesystem::path file_;
  const std::filesystem::path draft_;  ///< Beside the file, for the time of `Close`.
  lxw_workbook* workbook_ = nullptr;
  lxw_worksheet* sheet_ = nullptr;
  /// Texts are indented, so that "3" and "0815" in neighbouring columns are not read as 30815.
  lxw_format *number_ = nullptr, *text_ = nullptr, *lines_ = nullptr;

  struct Cell {
    int row = 0, column = 0;
    KIVUnicodeString text;
    bool isNumber = false;
  };
  HRESULT PutText(const Cell& cell, lxw_format* format);
  /// Widens the column for the cell, and its row for a second line. To be called when the cell is
  /// known to share its row, or to be a number.
  void MakeRoomFor(const Cell& cell);
  void Remember(const Cell& cell);
  static constexpr std::size_t kCellSize = 200;
  /// The most bytes that the temporary files of the writing library take. It begins with the styles
  /// and other small parts.
  std::size_t size_ = 16 << 10;
  Cell last_;                            ///< May turn out to be the only one of its row.
  std::map<int, int> widths_, heights_;  ///< In letters and lines.
};
