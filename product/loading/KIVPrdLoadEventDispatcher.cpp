/*
 * Keeps one dispatcher in the session state, so that all who ask for it share one callback
 * manager.
 */
#include "product/loading/KIVPrdLoadEventDispatcher.h"

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVPrdLoadEventDispatcher, KIVCommand, KIVImplementation)

namespace {

struct TheLoadEventDispatcher {
  const KIVPrdLoadEventDispatcher_var dispatcher = KIVNew<KIVPrdLoadEventDispatcher>();
};

}  // namespace

HRESULT KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(KIVPrdLoadEventDispatcher** dispatcher) {
  // The copy adds a reference, which Detach passes to the caller; the session keeps its own.
  KIVPrdLoadEventDispatcher_var shared = KIVSessionState<TheLoadEventDispatcher>().dispatcher;
  *dispatcher = shared.Detach();
  return S_OK;
}
