#include "platform/command/KIVApplication.h"

#include <exception>
#include <limits>
#include <vector>

#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVSessionState.h"

namespace {

/// An event is told in rounds: first to all who had subscribed before it, then to those who did so
/// during the former round. A chain of joints can take as many rounds as it has joints. Those that
/// contradict each other would go on for ever, so after this many further rounds, or calls in them,
/// the rest is left for the next event.
constexpr int kMostRounds = 10000, kMostCalls = 200000;

KIVApplication* newestApplication = nullptr;  // set by the objects: no session state

std::vector<void (*)(KIVApplication&)>& Hooks() {
  static std::vector<void (*)(KIVApplication&)> hooks;
  return hooks;
}

struct Outcome {
  HRESULT code = S_OK;
  KIVError_var error;
};

/// Makes the error for an exception that carries no KIVError. If a last error is pending, its
/// message is added: code that throws because a call has failed mostly did not ask for the reason.
KIVError_var ErrorFrom(const char* what) {
  const auto error = KIVNew<KIVInternalError>(what, nullptr);
  if (const KIVError_var reason = KIVError::KIVGetLastError(E_FAIL)) {
    error->SetNLSRequestParams({reason->GetNLSMessage()});
  }
  return error;
}

Outcome OutOfMemory() {
  const HRESULT code = KIVRefuseForMemory();
  return {code, KIVError::KIVGetLastError(code)};
}

/// Calls `step`. Whatever it throws is logged and returned as an Outcome, and the session goes on.
Outcome Attempt(const std::function<void()>& step) {
  Outcome outcome;
  try {
    step();
    return outcome;
  } catch (const KIVThrownError& thrown) {
    outcome = {E_FAIL, thrown.Error()};
  } catch (const std::bad_alloc&) {
    outcome = OutOfMemory();
  } catch (const std::exception& other) {
    outcome = {E_UNEXPECTED, ErrorFrom(other.what())};
  } catch (...) {
    outcome = {E_UNEXPECTED, ErrorFrom("unknown exception")};
  }
  KIVAttempt("The log of a failed command", [&] {
    const KIVUnicodeString text = outcome.error->GetNLSMessage();
    KIVSysLogAbend((KIVString("A command failed: ") + text.ConvertToChar()).c_str());
  });
  return outcome;
}

}  // namespace

KIV_DEFINE_CLASS(KIVApplication, KIVCommand, KIVImplementation, "KIVNull")

bool KIVApplication::m_inTransaction = false;

KIVApplication::Hook::Hook(void (*join)(KIVApplication&)) { Hooks().push_back(join); }

KIVApplication::KIVApplication(const char* name)
    : KIVCommand(nullptr, name), m_outer(newestApplication), m_isMadeInCommand(m_inTransaction) {
  newestApplication = this;
  for (const auto join : Hooks()) join(*this);
}

KIVApplication::~KIVApplication() { newestApplication = m_outer; }

KIVApplication* KIVApplication::MainApplication() {
  KIVApplication* main = newestApplication;
  while (main && main->m_isMadeInCommand) main = main->m_outer;
  return main;
}

void KIVApplication::Subscribe(int event, KIVCommand* who, void* data, Subscriber call) {
  Serial ofNobody = 0;
  Serial& serial = who ? m_serials[{who, event}] : ofNobody;
  if (serial == 0) serial = ++m_lastSerial;
  m_subscriptions[{event, serial}] = {who, data, call};
}

void KIVApplication::RemoveSubscribe(int event, KIVCommand* who) {
  const auto known = m_serials.find({who, event});
  if (known == m_serials.end()) return;
  m_subscriptions.erase({event, known->second});
  m_serials.erase(known);
}

void KIVApplication::Forget(KIVCommand* who) {
  for (KIVApplication* each = newestApplication; each; each = each->m_outer) {
    for (;;) {
      const auto next = each->m_serials.lower_bound({who, std::numeric_limits<int>::min()});
      if (next == each->m_serials.end() || next->first.first != who) break;
      each->RemoveSubscribe(next->first.second, who);
    }
  }
}

HRESULT KIVApplication::Transaction(const std::function<void()>& work) {
  if (m_inTransaction) {
    work();
    return S_OK;
  }

  const KIVMemoryReserve reserve;
  if (!reserve.IsWhole()) return KIVRefuseForMemory();
  const KIVScopedValue open(m_inTransaction, true);
  KIVError::KIVCleanLastError();  // an older error is not the reason of a failure in this one
  Outcome outcome = Attempt([&] {
    Announce(KIVTransactionBegin);
    work();
    const KIVLastErrorScope refusal;  // keeps what `work` has left for the caller to ask for
    EndTransaction();
  });
  // Whoever caught the refusal may have gone on with half of his work, or thrown another error.
  if (KIVMemoryReserve::HasRefused()) outcome = OutOfMemory();
  if (FAILED(outcome.code)) {
    Attempt([&] { Announce(KIVTransactionTakenBack); });
    Attempt([&] { EndTransaction(); });
  }
  {
    const KIVLastErrorScope refusal;
    Attempt([&] { Announce(KIVTransactionClosed); });  // Too late to change the outcome.
  }

  if (SUCCEEDED(outcome.code)) return outcome.code;
  return KIVError::KIVSetLastError(outcome.error, nullptr, outcome.code);
}

void KIVApplication::EndTransaction() {
  if (m_ending) return;  // the end under way also calls new subscribers
  const KIVScopedValue ending(m_ending, true);
  Announce(KIVTransactionEnd);
}

// Calls the subscribers of an event. They may come and go meanwhile, so the loop remembers a serial
// number and not a position. When one throws, the others are still called.
void KIVApplication::Announce(KIVTransactionEvent event) {
  std::exception_ptr firstError;
  Serial served = 0, endOfRound = m_lastSerial;
  for (int rounds = 0, calls = 0;;) {
    const auto next = m_subscriptions.upper_bound({event, served});
    if (next == m_subscriptions.end() || next->first.first != event) break;
    served = next->first.second;
    if (served > endOfRound) {
      if (++rounds > kMostRounds || calls > kMostCalls) {
        KIVSysLogAbend("The end of a transaction did not settle; the rest waits for the next one");
        break;
      }
      endOfRound = m_lastSerial;
    }
    const Subscription subscription = next->second;
    if (rounds > 0) ++calls;
    try {
      subscription.call(subscription.who, event, subscription.data);
    } catch (...) {
      if (!firstError) firstError = std::current_exception();
    }
  }
  if (firstError) std::rethrow_exception(firstError);
}
