/*
 * Finds an application's exits by raising a session flag, during which KIVMayAnswerExits answers
 * 0.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct Search {
  bool isUnderWay = false;
};

}  // namespace

KIVIDocPersistencyExits_var KIVFurtherExitsOf(const KIVDocument& document) {
  const KIVScopedValue search(KIVSessionState<Search>().isUnderWay, true);
  // The result is converted before `search` is destroyed, thus while the flag is still set.
  return &document;
}

int KIVMayAnswerExits(KIVBaseUnknown*) { return !KIVSessionState<Search>().isUnderWay; }
