/*
 * Keeps the session's open editors and the objects that wait for their release. ReleaseLater
 * queues an object and has the end of a transaction empty the queue; BeforeSessionEnds releases
 * whatever is left.
 */
#include "platform/frame/KIVFrameState.h"

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVSessionState.h"

KIVFrameState& KIVFrameState::Get() { return KIVSessionState<KIVFrameState>(); }

void KIVFrameState::BeforeSessionEnds() {
  // This pointer holds no reference, so it is cleared before the editors go.
  currentEditor = nullptr;
  ReleaseNow();
  std::exchange(editors, {});
}

void KIVFrameState::ReleaseLater(KIVBaseUnknown_var object) {
  m_toRelease.push_back(std::move(object));
  KIVApplication* const application = KIVApplication::MainApplication();
  if (!application) return;
  application->Subscribe(KIVTransactionEnd, &m_subscriber, nullptr,
                         [](KIVCommand* who, int event, void*) {
                           // The subscription stays in place here, so the end of the next
                           // transaction tries again.
                           if (Get().answering) return;
                           KIVApplication::MainApplication()->RemoveSubscribe(event, who);
                           Get().ReleaseNow();
                         });
}

// The list is emptied first, since the end of an object may add others to it.
void KIVFrameState::ReleaseNow() { std::exchange(m_toRelease, {}); }
