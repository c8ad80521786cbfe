/*
 * Builds a one-sheet workbook with libxlsxwriter and brings it to its target only in Close, by way
 * of a draft in the same folder. Write hands a cell to the library and then to Remember, which
 * sizes columns and rows, for texts often one cell late, because only the next cell shows whether
 * a text is alone in its row. A null m_sheet marks a workbook that could not be set up or that
 * Close has already taken, and every further call then returns E_FAIL.
 */
#include "platform/knowledge/KIVCkeWorkbook.h"

#include <fcntl.h>
#include <unistd.h>
#include <xlsxwriter.h>

#include <algorithm>
#include <cerrno>
#include <optional>
#include <vector>

#include "platform/knowledge/KIVICkeUnit.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVTextWidth.h"
#include "platform/system/KIVUuid.h"

namespace fs = std::filesystem;

namespace {

fs::path DraftFor(const fs::path& file) {
  char name[40] = {};
  KIVUuid().UUID_to_chaine(name);
  return file.parent_path() / (std::string(name) + ".tmp");
}

// Rows and columns count from 1 here, so the limits themselves are still allowed. RowOf and
// ColumnOf rely on this check: their unsigned results would wrap around for 0.
bool IsInSheet(int row, int column) {
  return row >= 1 && row <= LXW_ROW_MAX && column >= 1 && column <= LXW_COL_MAX;
}

lxw_row_t RowOf(int row) { return static_cast<lxw_row_t>(row - 1); }
lxw_col_t ColumnOf(int column) { return static_cast<lxw_col_t>(column - 1); }

HRESULT ResultOf(lxw_error error) { return error == LXW_NO_ERROR ? S_OK : E_FAIL; }

constexpr int kWidestColumn = 60;

/// The room that a text needs in its cell: the letters of its longest line, and the number of
/// lines.
struct Room {
  int letters = 0, lines = 0;
};

Room RoomFor(const KIVUnicodeString& text) {
  constexpr int kFilledByWholeWords = kWidestColumn * 4 / 5;
  Room room;
  std::u16string_view rest = text.View();
  for (bool isLast = false; !isLast;) {
    // Without a further line break, end is npos and substr takes the whole rest. An empty text
    // therefore still counts as one line.
    const std::size_t end = rest.find(u'\n');
    const int letters = KIVTextWidth(KIVUnicodeString(rest.substr(0, end)));
    room.letters = std::max(room.letters, letters);
    // Wrapping at whole words leaves line ends unused, so a wrapped line counts as full at 48
    // letters instead of 60. 60 letters give 1 line, 61 give 1 + 61 / 48 = 2, and 100 give 3.
    room.lines += letters <= kWidestColumn ? 1 : 1 + letters / kFilledByWholeWords;
    isLast = end == rest.npos;
    rest.remove_prefix(isLast ? rest.size() : end + 1);
  }
  return room;
}

/// The text without two characters that a name can hold, but XML cannot.
KIVUnicodeString Storable(KIVUnicodeString text) {
  for (const std::u16string_view unit : {u"\xFFFE", u"\xFFFF"}) {
    text.ReplaceAll(KIVUnicodeString(unit), KIVUnicodeString(std::u16string_view(u"\xFFFD")));
  }
  return text;
}

/// Whether the disk has room for so many bytes. libxlsxwriter does not notice when there is no room
/// for its temporary files. `file` must not exist yet; afterwards it exists and is empty.
bool HasRoom(const fs::path& file, std::size_t bytes) {
  const KIVOpenFile probe(file, O_WRONLY | O_CREAT | O_EXCL, 0666);
  if (probe < 0) return false;
  // posix_fallocate returns its error instead of setting errno. Only a lack of space, quota or
  // permitted file size counts as no room; a file system that can't reserve space doesn't stop the
  // writing.
  const int error = posix_fallocate(probe, 0, static_cast<off_t>(bytes));
  return error != ENOSPC && error != EDQUOT && error != EFBIG && ftruncate(probe, 0) == 0;
}

/// While it lives, no new file gets the number of a standard file that the program has closed.
/// Otherwise libxlsxwriter's files might get such a number, and the program's messages would end up
/// in them.
class ClosedFilesStayEmpty {
 public:
  ClosedFilesStayEmpty() {
    for (;;) {
      // open returns the lowest free number, so the loop fills the gaps from 0 to 2 and ends at
      // the first number above them.
      const int number = open("/dev/null", O_RDWR | O_CLOEXEC);
      if (number < 0) return;
      m_taken.push_back(number);
      if (number > STDERR_FILENO) return;
    }
  }
  ~ClosedFilesStayEmpty() {
    for (const int number : m_taken) close(number);
  }
  ClosedFilesStayEmpty(const ClosedFilesStayEmpty&) = delete;
  ClosedFilesStayEmpty& operator=(const ClosedFilesStayEmpty&) = delete;

 private:
  std::vector<int> m_taken;
};

}  // namespace

KIVCkeWorkbook::KIVCkeWorkbook(const fs::path& file) : m_file(file), m_draft(DraftFor(file)) {
  std::string folder = m_draft.parent_path();
  lxw_workbook_options options{};
  // The library's temporary files then lie on the disk that HasRoom probes. The pointer leads into
  // the local string, which must live until workbook_new_opt has returned.
  if (!folder.empty()) options.tmpdir = folder.data();
  m_workbook = workbook_new_opt(m_draft.c_str(), &options);
  if (m_workbook) m_sheet = workbook_add_worksheet(m_workbook, nullptr);
  if (!m_sheet) return;
  worksheet_set_landscape(m_sheet);
  worksheet_fit_to_pages(m_sheet, /*width=*/1, /*height=*/0);
  for (lxw_format** const format : {&m_number, &m_text, &m_lines}) {
    *format = workbook_add_format(m_workbook);
    format_set_align(*format, LXW_ALIGN_VERTICAL_TOP);
    if (format != &m_number) format_set_indent(*format, 1);
  }
  format_set_text_wrap(m_lines);
}

KIVCkeWorkbook::~KIVCkeWorkbook() {
  // Still set only when Close has not passed it to workbook_close, which frees the workbook
  // itself.
  if (m_workbook) lxw_workbook_free(m_workbook);
}

bool KIVCkeWorkbook::CanWrite(const fs::path& file) {
  if (!file.has_filename()) return false;
  const fs::path folder = file.has_parent_path() ? file.parent_path() : ".";
  std::error_code ignored;
  // The folder must be writable even when the file exists, because the draft is created in it.
  if (!fs::is_directory(folder, ignored) || access(folder.c_str(), W_OK | X_OK) != 0) return false;
  return !fs::exists(file, ignored) ||
         (fs::is_regular_file(file, ignored) && access(file.c_str(), W_OK) == 0);
}

HRESULT KIVCkeWorkbook::Write(int row, int column, const KIVUnicodeString& text) {
  const Cell cell{row, column, text};
  const HRESULT result = PutText(cell, m_text);
  if (SUCCEEDED(result)) Remember(cell);
  return result;
}

HRESULT KIVCkeWorkbook::Write(int row, int column, double number) {
  if (!m_sheet) return E_FAIL;
  if (!IsInSheet(row, column)) return E_INVALIDARG;
  const lxw_error error =
      worksheet_write_number(m_sheet, RowOf(row), ColumnOf(column), number, m_number);
  if (error != LXW_NO_ERROR) return E_FAIL;
  m_size += kCellSize;
  Remember({row, column, KIVCkeNumbersDisplay::DoubleToString(number, nullptr), true});
  return S_OK;
}

HRESULT KIVCkeWorkbook::RepeatRow(int row) {
  if (!m_sheet) return E_FAIL;
  if (!IsInSheet(row, 1)) return E_INVALIDARG;
  return ResultOf(worksheet_repeat_rows(m_sheet, RowOf(row), RowOf(row)));
}

HRESULT KIVCkeWorkbook::PutText(const Cell& cell, lxw_format* format) {
  if (!m_sheet) return E_FAIL;
  if (!IsInSheet(cell.row, cell.column)) return E_INVALIDARG;
  constexpr std::size_t kLongestLetter = sizeof "&amp;" - 1;
  // Each UTF-8 byte counts as five, the length of an escaped ampersand: a text of 3 bytes adds 200
  // + 5 * 3 = 215.
  m_size += kCellSize + kLongestLetter * cell.text.ToUtf8().size();
  return ResultOf(worksheet_write_string(m_sheet, RowOf(cell.row), ColumnOf(cell.column),
                                         Storable(cell.text).ConvertToChar(), format));
}

void KIVCkeWorkbook::Remember(const Cell& cell) {
  // No cell has row 0, so the first one finds no neighbour. After a title in row 1 and texts in
  // columns 1 and 2 of row 2, the title is never measured, and the first text of row 2 is measured
  // when the second arrives.
  const bool hasNeighbour = m_last.row == cell.row;
  if (hasNeighbour) MakeRoomFor(m_last);
  if (hasNeighbour || cell.isNumber) MakeRoomFor(cell);
  m_last = cell;
}

void KIVCkeWorkbook::MakeRoomFor(const Cell& cell) {
  constexpr int kNarrowest = 8, kMargin = 3;
  constexpr double kLineHeight = LXW_DEF_ROW_HEIGHT;
  const auto [letters, lines] = RoomFor(cell.text);
  if (lines > 1) {
    (void)PutText(cell, m_lines);  // can't fail: the same text was written there before
    int& height = m_heights[cell.row];
    // A new entry starts at 0, and the tallest cell of the row decides, whatever the order of
    // writing.
    height = std::max(height, lines);
    worksheet_set_row(m_sheet, RowOf(cell.row), height * kLineHeight, nullptr);
  }
  // 2 letters give 5, raised to 8; 20 give 23; 100 give 103, cut to 63. Columns only grow, so a
  // narrower cell written later changes nothing.
  const int needed = std::clamp(letters + kMargin, kNarrowest, kWidestColumn + kMargin);
  if (needed <= m_widths[cell.column]) return;
  m_widths[cell.column] = needed;
  worksheet_set_column(m_sheet, ColumnOf(cell.column), ColumnOf(cell.column), needed, nullptr);
}

HRESULT KIVCkeWorkbook::Close() {
  // Clearing m_sheet first makes a second Close fail, even after a failed one.
  if (!std::exchange(m_sheet, nullptr) || !CanWrite(m_file)) return E_FAIL;
  const KIVPlainLocale plain;  // for the numbers in the sheet
  const ClosedFilesStayEmpty closed;
  // HasRoom must run first: it insists on creating the draft itself, and the library then fills
  // that file. If it fails, m_workbook stays set for the destructor to free.
  const bool isComplete = HasRoom(m_draft, m_size) &&
                          workbook_close(std::exchange(m_workbook, nullptr)) == LXW_NO_ERROR;
  const std::optional<std::string> bytes = isComplete ? KIVReadFile(m_draft) : std::nullopt;
  std::error_code ignored;
  // The draft goes whether or not it was completed; its bytes are in memory by now.
  fs::remove(m_draft, ignored);
  return bytes ? KIVWriteFile(m_file, *bytes) : E_FAIL;  // keeps the file's links and permissions
}
