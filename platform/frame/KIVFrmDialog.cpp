#include "platform/frame/KIVFrmDialog.h"

KIV_DEFINE_CLASS(KIVFrmDialog, KIVDialog, KIVImplementation)

namespace {

void Join(KIVUnicodeString& text, const char* separator, const KIVUnicodeString& more) {
  if (!text.IsEmpty() && !more.IsEmpty()) text += separator;
  text += more;
}

}  // namespace

KIVDlgWidget::KIVDlgWidget(KIVFrmDialog* dialog, const KIVString& name)
    : dialog_(dialog), name_(name) {
  KIV_ASSERT(dialog);
  dialog->widgets_.emplace_back(this);
}

KIVUnicodeString KIVDlgLabel::Describe() const {
  KIVUnicodeString text;
  if (!GetDialog().GetResourceValueFromKey((GetName() + ".Title").c_str(), text)) {
    GetDialog().GetResourceValueFromKey(GetName().c_str(), text);
  }
  return text;
}

void KIVDlgMultiList::SetColumnItem(int column, const KIVUnicodeString& text) {
  if (column < 0) return;
  if (std::ssize(columns_) <= column) columns_.resize(column + 1);
  columns_[column].push_back(text);
  if (selected_.size() < columns_[column].size()) selected_.push_back(false);
}

KIVUnicodeString KIVDlgMultiList::GetColumnItem(int column, int row) const {
  if (column < 0 || column >= std::ssize(columns_)) return "";
  return row >= 0 && row < std::ssize(columns_[column]) ? columns_[column][row] : "";
}

void KIVDlgMultiList::SelectAll() { selected_.assign(selected_.size(), true); }

void KIVDlgMultiList::SetSelection(const KIVRawCollint& rows) {
  selected_.assign(selected_.size(), false);
  for (const int row : rows) {
    if (row >= 0 && row < GetLineCount()) selected_[row] = true;
  }
}

void KIVDlgMultiList::GetSelection(KIVRawCollint& rows) const {
  rows.RemoveAll();
  for (int row = 0; row < GetLineCount(); ++row) {
    if (selected_[row]) rows.Append(row);
  }
}

KIVUnicodeString KIVDlgMultiList::Describe() const {
  KIVUnicodeString table;
  for (const KIVUnicodeString& title : titles_) Join(table, " | ", title);
  for (int row = 0; row < GetLineCount(); ++row) {
    KIVUnicodeString cells;
    for (int column = 0; column < std::ssize(columns_); ++column) {
      cells += (column ? " | " : "") + GetColumnItem(column, row);
    }
    Join(table, "; ", cells);
  }
  return "[" + table + "]";
}

KIVDlgMultiList* KIVFrmDialog::FindList(const KIVString& name) {
  for (const auto& widget : widgets_) {
    auto* const list = dynamic_cast<KIVDlgMultiList*>(widget.get());
    if (list && list->GetName() == name) return list;
  }
  return nullptr;
}

KIVUnicodeString KIVFrmDialog::Describe() {
  KIVUnicodeString text;
  for (const auto& widget : widgets_) Join(text, " ", widget->Describe());
  return text;
}
