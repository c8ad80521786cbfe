#pragma once

#include "platform/knowledge/KIVCke.h"

KIV_DECLARE(KIVISpecObject)

/// Writes a workbook (Office Open XML) of one sheet. It also answers `KIVICkeOleSheet`, which gives
/// it its file, and `LifeCycleObject`, whose `remove(0)` drops what is unwritten and deletes the
/// linked object.
KIV_INTERFACE(KIVICkeSheet, "")
class KIVICkeSheet : public virtual KIVBaseUnknown {
 public:
  /// True only when a file can be written there. Changes no file.
  virtual KIVCke::Boolean CheckPath(const KIVUnicodeString& path) = 0;
  /// Rows and columns count from 1. The first cell comes with `opening`, the last with `closing`,
  /// which writes the file, whole or not at all. The text stays one, also when it reads like a
  /// number: a spreadsheet program would show the part 4711.25 as 4711,25 to a German.
  ///
  /// Once a cell has failed (no file, outside the sheet, too long), so does the closing one: it is
  /// enough to look at the last answer.
  virtual HRESULT SetCell(int row, int column, const KIVUnicodeString& text,
                          KIVCke::Boolean opening, KIVCke::Boolean closing) = 0;
  /// A cell between the first and the last with which the sheet can compute.
  virtual HRESULT SetNumber(int row, int column, double number) = 0;
  /// Has this row printed again at the top of each further page. The last one that is told counts.
  virtual HRESULT SetTitleRow(int row) = 0;
};

KIV_INTERFACE(KIVICkeOleSheet, "")
class KIVICkeOleSheet : public virtual KIVBaseUnknown {
 public:
  /// Takes the feature that names the file, made by `KIVCreateOleLinkedObject`.
  virtual void SetLinkedObject(const KIVISpecObject_var& site) = 0;
};
