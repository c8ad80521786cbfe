#pragma once

#include "platform/frame/KIVDialog.h"

KIV_DECLARE(KIVDlgNotify)

/// A message box with an OK button.
class KIVDlgNotify : public KIVDialog {
  KIV_CLASS(KIVDlgNotify)

 public:
  /// Bits of the style: what the box shows. Without either, it shows an error.
  enum : unsigned { Information = 0x4000000, Warning = 0x8000000 };

  KIVDlgNotify(KIVDialog* parent, const KIVString& name, unsigned style = 0x4100200)
      : KIVDialog(parent, name, style) {}

  void SetText(const KIVUnicodeString& text) { m_text = text; }
  const KIVUnicodeString& GetText() const { return m_text; }
  /// Shows the box, and returns 1 once it is closed. When no script presses OK, it is pressed at
  /// once.
  int DisplayBlocked(const KIVUnicodeString& text, const KIVUnicodeString& title);

 protected:
  KIVUnicodeString Describe() override;

 private:
  KIVUnicodeString m_text;
};
