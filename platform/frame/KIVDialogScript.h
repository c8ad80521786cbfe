#pragma once

#include <functional>

#include "platform/frame/KIVDialog.h"
#include "platform/system/KIVList.h"

/// Answers dialogs in place of a user. When a dialog has no script, its OK button is pressed at
/// once.
class KIVDialogScript {
 public:
  /// Calls `script` once, when the next dialog of that name is shown. The script may select rows,
  /// press a button or leave the dialog open. Several scripts for one name are used in the order in
  /// which they were given.
  static void Answer(const KIVString& dialogName, std::function<void(KIVDialog&)> script);
  /// Finds a dialog that its script has left open; borrowed, null when there is none.
  static KIVDialog* FindOpen(const KIVString& dialogName);
  /// A line for each dialog shown in this session: `title: text -> answer`, the answer being "OK",
  /// "Cancel" or "left open". The lines also go to the session's log.
  static const KIVListValKIVUnicodeString& GetShown();
};
