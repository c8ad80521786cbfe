/*
 * Keeps the record of the latest copy as new, a one-time warning flag and the drag-and-drop
 * setting in session state, so that separate clipboard calls can share them.
 */
#include "product/clipboard/PrdCCPSession.h"

#include <string_view>
#include <utility>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/clipboard/PrdCCPFormats.h"

namespace {

struct State {
  PrdCopyAsNew copy;
  bool mayWarn = false;
};

struct DragAndDrop {
  // Evaluated when the struct is constructed. The comparison is exact: an unset variable or
  // "breaklink" gives false.
  const bool breaksLinks = [] {
    const char* const format = KIVGetEnv("DragAndDropFormat");
    return format && std::string_view(format) == "Breaklink";
  }();
};

}  // namespace

PrdCopyAsNew& PrdLatestCopyAsNew() { return KIVSessionState<State>().copy; }

bool PrdDuplicatesDocuments(const KIVFormat* format) {
  return IsBreakLink(format) && !PrdLatestCopyAsNew().isMove;
}

void MarkEmptyRemoveBoundary() { KIVSessionState<State>().mayWarn = true; }

// Reads and clears the flag in one step, so a second call returns false until it is marked again.
bool TakeEmptyRemoveBoundaryFlag() {
  return std::exchange(KIVSessionState<State>().mayWarn, false);
}

bool IsDragAndDropBreakLink() { return KIVSessionState<DragAndDrop>().breaksLinks; }
