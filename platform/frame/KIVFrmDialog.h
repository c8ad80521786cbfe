#pragma once

#include <memory>
#include <vector>

#include "platform/frame/KIVDialog.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVFrmDialog)

/// A piece of a KIVFrmDialog. Widgets are made with `new` and belong to their dialog from then on.
class KIVDlgWidget {
 public:
  virtual ~KIVDlgWidget() = default;
  const KIVString& GetName() const { return m_name; }
  /// What the widget shows, for the log.
  virtual KIVUnicodeString Describe() const { return {}; }

 protected:
  KIVDlgWidget(KIVFrmDialog* dialog, const KIVString& name);
  KIVDlgWidget(const KIVDlgWidget* parent, const KIVString& name)
      : KIVDlgWidget(parent->m_dialog, name) {}
  KIVFrmDialog& GetDialog() const { return *m_dialog; }

 private:
  KIVFrmDialog* m_dialog;
  KIVString m_name;
};

/// A widget that groups other widgets.
class KIVDlgFrame : public KIVDlgWidget {
 public:
  KIVDlgFrame(KIVFrmDialog* parent, const KIVString& name) : KIVDlgWidget(parent, name) {}
};

/// A widget with a text: the dialog's message with the key `<name>.Title` or, when there is none,
/// `<name>`.
class KIVDlgLabel : public KIVDlgWidget {
 public:
  KIVDlgLabel(KIVDlgFrame* parent, const KIVString& name) : KIVDlgWidget(parent, name) {}
  KIVUnicodeString Describe() const override;
};

/// A table whose rows can be selected. Rows and columns count from 0.
class KIVDlgMultiList : public KIVDlgWidget {
 public:
  KIVDlgMultiList(KIVDlgFrame* parent, const KIVString& name) : KIVDlgWidget(parent, name) {}

  void SetColumnTitles(const KIVListValKIVUnicodeString& titles) { m_titles = titles; }
  /// Writes a text into the first free row of that column.
  void SetColumnItem(int column, const KIVUnicodeString& text);
  /// The text of a cell; empty outside the table.
  KIVUnicodeString GetColumnItem(int column, int row) const;
  int GetLineCount() const { return static_cast<int>(m_selected.size()); }

  void SelectAll();
  /// Selects these rows and no others. Rows that the table does not have are ignored.
  void SetSelection(const KIVRawCollint& rows);
  /// Gives the selected rows, in increasing order.
  void GetSelection(KIVRawCollint& rows) const;

  KIVUnicodeString Describe() const override;

 private:
  KIVListValKIVUnicodeString m_titles;
  std::vector<std::vector<KIVUnicodeString>> m_columns;
  std::vector<bool> m_selected;  // one entry for each row
};

/// A dialog with widgets, an OK and a Cancel button.
class KIVFrmDialog : public KIVDialog {
  KIV_CLASS(KIVFrmDialog)

 public:
  using KIVDialog::KIVDialog;

  void SetOKTitle(const KIVUnicodeString& title) { m_okTitle = title; }
  const KIVUnicodeString& GetOKTitle() const { return m_okTitle; }
  void SetCancelTitle(const KIVUnicodeString& title) { m_cancelTitle = title; }
  const KIVUnicodeString& GetCancelTitle() const { return m_cancelTitle; }
  /// The table of that name; null when the dialog has none.
  KIVDlgMultiList* FindList(const KIVString& name);

 protected:
  KIVUnicodeString Describe() override;

 private:
  friend class KIVDlgWidget;
  std::vector<std::unique_ptr<KIVDlgWidget>> m_widgets;
  KIVUnicodeString m_okTitle = "OK";
  KIVUnicodeString m_cancelTitle = "Cancel";
};
