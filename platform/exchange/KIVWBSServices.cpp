/*
 * Keeps the breakdown mode in the session state and strips breakdown nodes from paths; the
 * remaining calls ignore their arguments and give fixed answers.
 */
#include "platform/exchange/KIVWBSServices.h"

#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVPathElement.h"

namespace {

struct WorkBreakdown {
  KIVWBSNavigMode mode = WBS_OFF;
};

}  // namespace

KIVWBSNavigMode KIVWBSServices::GetWBSNavigMode() { return KIVSessionState<WorkBreakdown>().mode; }

void KIVWBSServices::SetWBSNavigMode(KIVWBSNavigMode mode) {
  KIVSessionState<WorkBreakdown>().mode = mode;
}

int KIVWBSServices::ProductFromActiveView(const KIVIProduct_var&, KIVIPCOManager*) { return 0; }

HRESULT KIVWBSServices::FilterPathElementForWBS(const KIVPathElement& path,
                                                KIVPathElement& filtered) {
  // Gathered apart and assigned after the loop, because a caller may pass one object as both
  // `path` and `filtered`.
  KIVPathElement kept;
  for (const KIVBaseUnknown_var& element : path) {
    if (!element->Answers<KIVIBasicPCO>() && !element->Answers<KIVIPCORoot>()) {
      kept.AddChildElement(element);
    }
  }
  filtered = kept;
  return S_OK;
}

HRESULT KIVWBSServices::GetPCOContainer(KIVDocument*, KIVIContainer_var& container) {
  container = nullptr;
  return E_FAIL;
}
