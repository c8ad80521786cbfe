#pragma once

#include "platform/knowledge/KIVCke.h"

KIV_DECLARE(KIVISpecObject)

/// Writes a workbook (Office Open XML) of one sheet. The sheet also answers `KIVICkeOleSheet`,
/// which tells it its file, and `LifeCycleObject`: `remove(0)` drops what is not written yet and
/// deletes the linked object.
KIV_INTERFACE(KIVICkeSheet, "")
class KIVICkeSheet : public virtual KIVBaseUnknown {
 public:
  /// True only when a file can be written at `path`. Changes no file.
  virtual KIVCke::Boolean CheckPath(const KIVUnicodeString& path) = 0;
  /// Fills a cell; rows and columns count from 1. Set `opening` with the first cell and `closing`
  /// with the last one, which writes the file, whole or not at all. The cell holds a text even if
  /// it looks like a number: a spreadsheet program would show the part 4711.25 as 4711,25 to a
  /// German.
  ///
  /// When a cell has failed (no file, outside the sheet, too long), the closing one fails, too: it
  /// is enough to check the last result.
  virtual HRESULT SetCell(int row, int column, const KIVUnicodeString& text,
                          KIVCke::Boolean opening, KIVCke::Boolean closing) = 0;
  /// Fills a cell with a number, with which the sheet can compute. Fill the first and the last cell
  /// with SetCell, which begins and writes the file.
  virtual HRESULT SetNumber(int row, int column, double number) = 0;
  /// Prints this row again at the top of each further page. Of several calls, the last one counts.
  virtual HRESULT SetTitleRow(int row) = 0;
};

KIV_INTERFACE(KIVICkeOleSheet, "")
class KIVICkeOleSheet : public virtual KIVBaseUnknown {
 public:
  /// Gives the sheet the feature that names its file, made by `KIVCreateOleLinkedObject`.
  virtual void SetLinkedObject(const KIVISpecObject_var& site) = 0;
};
