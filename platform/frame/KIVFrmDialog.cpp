/*
 * Keeps a dialog's widgets and turns them into the text that KIVDialog logs. Each widget enters
 * itself in its dialog when it is made, and Describe joins their texts in that order. A table
 * grows column by column, and its selection has one entry for each row, which also gives the
 * number of rows.
 */
#include "platform/frame/KIVFrmDialog.h"

KIV_DEFINE_CLASS(KIVFrmDialog, KIVDialog, KIVImplementation)

namespace {

void Join(KIVUnicodeString& text, const char* separator, const KIVUnicodeString& more) {
  // The separator goes only between two texts that are not empty, so widgets without a text leave
  // no gap.
  if (!text.IsEmpty() && !more.IsEmpty()) text += separator;
  text += more;
}

}  // namespace

KIVDlgWidget::KIVDlgWidget(KIVFrmDialog* dialog, const KIVString& name)
    : m_dialog(dialog), m_name(name) {
  KIV_ASSERT(dialog);
  // From here on a unique_ptr of the dialog owns the widget, so a widget must not live on the
  // stack or be deleted by its maker.
  dialog->m_widgets.emplace_back(this);
}

KIVUnicodeString KIVDlgLabel::Describe() const {
  KIVUnicodeString text;
  // A failed lookup leaves the text empty, so a label without either message shows nothing.
  if (!GetDialog().GetResourceValueFromKey((GetName() + ".Title").c_str(), text)) {
    GetDialog().GetResourceValueFromKey(GetName().c_str(), text);
  }
  return text;
}

void KIVDlgMultiList::SetColumnItem(int column, const KIVUnicodeString& text) {
  if (column < 0) return;
  if (std::ssize(m_columns) <= column) m_columns.resize(column + 1);
  m_columns[column].push_back(text);
  // A column grows by one text at a time, so one new entry is enough to keep up with the longest
  // column. After two texts in column 0, the first text in column 1 goes into row 0 and adds no
  // row.
  if (m_selected.size() < m_columns[column].size()) m_selected.push_back(false);
}

KIVUnicodeString KIVDlgMultiList::GetColumnItem(int column, int row) const {
  if (column < 0 || column >= std::ssize(m_columns)) return "";
  return row >= 0 && row < std::ssize(m_columns[column]) ? m_columns[column][row] : "";
}

void KIVDlgMultiList::SelectAll() { m_selected.assign(m_selected.size(), true); }

void KIVDlgMultiList::SetSelection(const KIVRawCollint& rows) {
  m_selected.assign(m_selected.size(), false);
  for (const int row : rows) {
    if (row >= 0 && row < GetLineCount()) m_selected[row] = true;
  }
}

void KIVDlgMultiList::GetSelection(KIVRawCollint& rows) const {
  rows.RemoveAll();
  for (int row = 0; row < GetLineCount(); ++row) {
    if (m_selected[row]) rows.Append(row);
  }
}

// The titles A and B with the rows 1, 2 and 3, 4 give "[A | B; 1 | 2; 3 | 4]".
KIVUnicodeString KIVDlgMultiList::Describe() const {
  KIVUnicodeString table;
  for (const KIVUnicodeString& title : m_titles) Join(table, " | ", title);
  for (int row = 0; row < GetLineCount(); ++row) {
    KIVUnicodeString cells;
    for (int column = 0; column < std::ssize(m_columns); ++column) {
      // Join would drop the separator beside an empty cell and shift the columns, so it is added
      // here in any case.
      cells += (column ? " | " : "") + GetColumnItem(column, row);
    }
    Join(table, "; ", cells);
  }
  return "[" + table + "]";
}

KIVDlgMultiList* KIVFrmDialog::FindList(const KIVString& name) {
  for (const auto& widget : m_widgets) {
    // Widgets of other kinds are passed over, even when they have the same name.
    auto* const list = dynamic_cast<KIVDlgMultiList*>(widget.get());
    if (list && list->GetName() == name) return list;
  }
  return nullptr;
}

KIVUnicodeString KIVFrmDialog::Describe() {
  KIVUnicodeString text;
  for (const auto& widget : m_widgets) Join(text, " ", widget->Describe());
  return text;
}
