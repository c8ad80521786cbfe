#pragma once

#include <filesystem>
#include <map>

#include "platform/system/KIVUnicodeString.h"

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

  /// Rows and columns count from 1. Columns grow so that their texts can be read; one that stands
  /// alone in its row runs on over the empty cells after it.
  HRESULT Write(int row, int column, const KIVUnicodeString& text);
  /// Writes the file; call it once.
  HRESULT Close();

 private:
  const std::filesystem::path file_;
  const std::filesystem::path draft_;  ///< Beside the file, for the time of `Close`.
  lxw_workbook* workbook_ = nullptr;
  lxw_worksheet* sheet_ = nullptr;

  struct Cell {
    int row = 0, column = 0, width = 0;
  };
  void Widen(const Cell& cell);
  Cell last_;  ///< May turn out to be the only one of its row.
  std::map<int, int> widths_;
};
