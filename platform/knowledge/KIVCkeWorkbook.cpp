#include "platform/knowledge/KIVCkeWorkbook.h"

#include <unistd.h>
#include <xlsxwriter.h>

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/knowledge/KIVICkeUnit.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVPointsInNumbers.h"
#include "platform/system/KIVTextWidth.h"
#include "platform/system/KIVUuid.h"

namespace fs = std::filesystem;

namespace {

fs::path DraftFor(const fs::path& file) {
  char name[40] = {};
  KIVUuid().UUID_to_chaine(name);
  return file.parent_path() / (std::string(name) + ".tmp");
}

/// The number of a cell, when a spreadsheet program would show exactly this text for it.
std::optional<double> AsNumber(const KIVUnicodeString& text) {
  const std::string_view digits = text.ToUtf8();
  if (digits.find_last_not_of("-.0123456789") != digits.npos || digits == "-0") return {};
  double number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (KIVCkeNumbersDisplay::DoubleToString(number, nullptr) != text) return {};
  return number;
}

/// XML has no place for two of the units that a name can hold.
KIVUnicodeString Storable(KIVUnicodeString text) {
  for (const std::u16string_view unit : {u"\xFFFE", u"\xFFFF"}) {
    text.ReplaceAll(KIVUnicodeString(unit), KIVUnicodeString(std::u16string_view(u"\xFFFD")));
  }
  return text;
}

}  // namespace

KIVCkeWorkbook::KIVCkeWorkbook(const fs::path& file) : file_(file), draft_(DraftFor(file)) {
  // The writer does not notice that a temporary file finds no room. Beside the draft, that finds
  // none either.
  std::string folder = draft_.parent_path();
  lxw_workbook_options options{};
  if (!folder.empty()) options.tmpdir = folder.data();
  workbook_ = workbook_new_opt(draft_.c_str(), &options);
  if (workbook_) sheet_ = workbook_add_worksheet(workbook_, nullptr);
  if (!sheet_) return;
  worksheet_set_landscape(sheet_);
  worksheet_fit_to_pages(sheet_, /*width=*/1, /*height=*/0);
}

KIVCkeWorkbook::~KIVCkeWorkbook() {
  if (workbook_) lxw_workbook_free(workbook_);
}

bool KIVCkeWorkbook::CanWrite(const fs::path& file) {
  if (!file.has_filename()) return false;
  const fs::path folder = file.has_parent_path() ? file.parent_path() : ".";
  std::error_code ignored;
  if (!fs::is_directory(folder, ignored) || access(folder.c_str(), W_OK | X_OK) != 0) return false;
  return !fs::exists(file, ignored) ||
         (fs::is_regular_file(file, ignored) && access(file.c_str(), W_OK) == 0);
}

HRESULT KIVCkeWorkbook::Write(int row, int column, const KIVUnicodeString& text) {
  if (!sheet_) return E_FAIL;
  if (row < 1 || row > LXW_ROW_MAX || column < 1 || column > LXW_COL_MAX) return E_INVALIDARG;
  const auto y = static_cast<lxw_row_t>(row - 1);
  const auto x = static_cast<lxw_col_t>(column - 1);
  const std::optional<double> number = AsNumber(text);
  const lxw_error error =
      number ? worksheet_write_number(sheet_, y, x, *number, nullptr)
             : worksheet_write_string(sheet_, y, x, Storable(text).ConvertToChar(), nullptr);
  if (error != LXW_NO_ERROR) return E_FAIL;

  const Cell cell{row, column, KIVTextWidth(text)};
  const bool hasNeighbour = last_.row == row;
  if (hasNeighbour) Widen(last_);
  if (hasNeighbour || number) Widen(cell);
  last_ = cell;
  return S_OK;
}

void KIVCkeWorkbook::Widen(const Cell& cell) {
  constexpr int kNarrowest = 8, kWidest = 100, kMargin = 2;
  const int needed = std::clamp(cell.width + kMargin, kNarrowest, kWidest);
  if (needed <= widths_[cell.column]) return;
  widths_[cell.column] = needed;
  const auto column = static_cast<lxw_col_t>(cell.column - 1);
  worksheet_set_column(sheet_, column, column, needed, nullptr);
}

HRESULT KIVCkeWorkbook::Close() {
  if (!std::exchange(sheet_, nullptr) || !CanWrite(file_)) return E_FAIL;
  const KIVPointsInNumbers points;
  const bool isComplete = workbook_close(std::exchange(workbook_, nullptr)) == LXW_NO_ERROR;
  const std::optional<std::string> bytes = isComplete ? KIVReadFile(draft_) : std::nullopt;
  std::error_code ignored;
  fs::remove(draft_, ignored);
  return bytes ? KIVWriteFile(file_, *bytes) : E_FAIL;  // which keeps its links and permissions
}
