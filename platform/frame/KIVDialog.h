#pragma once

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVCallbacks.h"

KIV_DECLARE(KIVDialog)

/// Base of dialogs and windows. Nothing is painted and nothing waits for a user: a dialog that is
/// shown gets its answer from KIVDialogScript before the showing call returns.
class KIVDialog : public KIVCommand {
  KIV_CLASS(KIVDialog)

 public:
  enum { KIVDlgShow = 1, KIVDlgHide = 4 };

  /// `parent` may be null. The dialog starts hidden.
  KIVDialog(KIVDialog* parent, const KIVString& name, unsigned style = 0);
  ~KIVDialog() override;

  unsigned GetStyle() const { return style_; }
  /// 1 and the message of that key in the catalog named after the dialog's class; else 0 and
  /// `text` unchanged.
  int GetResourceValueFromKey(const char* key, KIVUnicodeString& text);
  void SetTitle(const KIVUnicodeString& title) { title_ = title; }
  /// The title set, else the resource "Title", else the name.
  KIVUnicodeString GetTitle();

  void SetVisibility(int visibility);
  int GetVisibility() const { return visibility_; }

  // What the buttons send; watch them with WatchNotification. Borrowed.
  KIVNotification* GetOkNotification() { return &ok_; }
  KIVNotification* GetCancelNotification() { return &cancel_; }
  /// Presses a button as a user would: sends its notification and hides the dialog.
  void Press(KIVNotification* button);

  /// Hides the dialog and gives its maker's reference up, at the end of the transaction and never
  /// inside the method of a button. Without an application, when the session ends.
  void RequestDelayedDestruction();

 protected:
  /// Runs when the dialog appears: gets it answered and writes it to the log. Windows do neither.
  virtual void OnShow();
  /// What the dialog says, for the log.
  virtual KIVUnicodeString Describe() { return {}; }

 private:
  unsigned style_;
  KIVUnicodeString title_;
  int visibility_ = KIVDlgHide;
  KIVNotification ok_, cancel_;
  const KIVNotification* pressed_ = nullptr;
  bool destructionRequested_ = false;
};
