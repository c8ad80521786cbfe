#pragma once

#include <functional>

#include "platform/frame/KIVDialog.h"
#include "platform/system/KIVList.h"

/// Answers dialogs in place of a user. A dialog without a script gets OK at once.
class KIVDialogScript {
 public:
  /// `script` runs once, when the next dialog of that name is shown. It may select, press a button
  /// or leave the dialog open. Several scripts for one name are used in turn.
  static void Answer(const KIVString& dialogName, std::function<void(KIVDialog&)> script);
  /// A dialog that its script left open, borrowed; null when there is none.
  static KIVDialog* FindOpen(const KIVString& dialogName);
  /// A line for each dialog shown in this session: `title: text -> answer`, the answer being "OK",
  /// "Cancel" or "left open". The lines also go to the session's log.
  static const KIVListValKIVUnicodeString& GetShown();
};
