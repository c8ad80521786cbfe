#include "product/clipboard/PrdCCPSession.h"

#include <string_view>
#include <utility>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"

namespace {

struct State {
  KIVIProduct_var copiedRoot;
  bool mayWarn = false;
};

struct DragAndDrop {
  const bool breaksLinks = [] {
    const char* const format = KIVGetEnv("DragAndDropFormat");
    return format && std::string_view(format) == "Breaklink";
  }();
};

}  // namespace

KIVIProduct_var& PrdCopiedRoot() { return KIVSessionState<State>().copiedRoot; }

void MarkEmptyRemoveBoundary() { KIVSessionState<State>().mayWarn = true; }

bool TakeEmptyRemoveBoundaryFlag() {
  return std::exchange(KIVSessionState<State>().mayWarn, false);
}

bool IsDragAndDropBreakLink() { return KIVSessionState<DragAndDrop>().breaksLinks; }
