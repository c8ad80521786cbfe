#pragma once

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVCallbacks.h"

KIV_DECLARE(KIVDialog)

/// Base of dialogs and windows. Nothing is painted, and no call waits for a user: KIVDialogScript
/// answers a dialog before the call that shows it returns.
class KIVDialog : public KIVCommand {
  KIV_CLASS(KIVDialog)

 public:
  enum { KIVDlgShow = 1, KIVDlgHide = 4 };

  /// `parent` may be null. The dialog starts hidden.
  KIVDialog(KIVDialog* parent, const KIVString& name, unsigned style = 0);
  ~KIVDialog() override;

  unsigned GetStyle() const { return m_style; }
  /// Finds the message of that key in the catalog named after the dialog's class, and returns 1.
  /// Returns 0, and leaves `text` unchanged, when there is none.
  int GetResourceValueFromKey(const char* key, KIVUnicodeString& text);
  void SetTitle(const KIVUnicodeString& title) { m_title = title; }
  /// The title given to SetTitle; else the message with the key "Title"; else the name.
  KIVUnicodeString GetTitle();

  void SetVisibility(int visibility);
  int GetVisibility() const { return m_visibility; }

  // The notifications that the buttons send, borrowed. Listen to them with WatchNotification.
  KIVNotification* GetOkNotification() { return &m_ok; }
  KIVNotification* GetCancelNotification() { return &m_cancel; }
  /// Presses a button as a user would: sends its notification and hides the dialog.
  void Press(KIVNotification* button);

  /// Hides the dialog, and releases it later on behalf of its maker: at the end of the transaction,
  /// but never while a method called by a button is running. Without an application, it is released
  /// when the session ends.
  void RequestDelayedDestruction();

 protected:
  /// Called when the dialog appears. Has KIVDialogScript answer it, and writes the answer to the
  /// log. Windows override this, since nobody has to answer them.
  virtual void OnShow();
  /// The text and the widgets of the dialog, for the log.
  virtual KIVUnicodeString Describe() { return {}; }

 private:
  unsigned m_style;
  KIVUnicodeString m_title;
  int m_visibility = KIVDlgHide;
  KIVNotification m_ok, m_cancel;
  const KIVNotification* m_pressed = nullptr;
  bool m_destructionRequested = false;
};
