/*
 * Keeps the bits of the clipboard action in session state; each scope puts back the value it
 * found, so scopes can nest.
 */
#include "platform/document/clipboard/KIVCCP_Actor.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct Action {
  int type = KIVCCPNone;
};

}  // namespace

int KIVCCP_Actor::GetCCPType() { return KIVSessionState<Action>().type; }

int KIVCCP_Actor::VerifyProtection(KIVBaseUnknown*, int) { return 1; }

KIVCCPTypeScope::KIVCCPTypeScope(int type)
    : m_before(std::exchange(KIVSessionState<Action>().type, type)) {}

KIVCCPTypeScope::~KIVCCPTypeScope() { KIVSessionState<Action>().type = m_before; }
