#pragma once

#include <vector>

#include "platform/command/KIVCommand.h"

KIV_DECLARE(KIVApplicationFrame)
KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVFrmLayout)

/// The state of the session's user interface. Private to this library.
struct KIVFrameState {
  static KIVFrameState& Get();
  void BeforeSessionEnds();

  /// Releases the object at the end of a transaction, as soon as no dialog is being answered.
  void ReleaseLater(KIVBaseUnknown_var object);

  KIVApplicationFrame* frame = nullptr;
  KIVFrmLayout* layout = nullptr;
  KIVFrmEditor* currentEditor = nullptr;
  std::vector<KIVFrmEditor_var> editors;  // the open ones
  bool answering = false;

 private:
  void ReleaseNow();

  KIVCommand m_subscriber;
  std::vector<KIVBaseUnknown_var> m_toRelease;
};
