/*
 * Lets nested scopes share one KIVFilesAhead, and makes a scope by itself when links of one
 * document are followed in a row. The session state refers to the shared object weakly, so it does
 * not keep the object alive once the scopes are gone.
 */
#include "platform/document/KIVReadAheadScope.h"

#include "platform/document/file/KIVFilesAhead.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct ReadAheadState {
  std::weak_ptr<KIVFilesAhead> files;
};

/// Counts how many links of one document are followed in a row while no caller has made a
/// KIVReadAheadScope: see NoteSingle.
struct Run {
  const void* holder = nullptr;
  int length = 0;
  std::unique_ptr<const KIVReadAheadScope> readAhead;
};

constexpr int kLikelyToGoOn = 8;

}  // namespace

KIVReadAheadScope::KIVReadAheadScope() : m_files(Files()) {
  if (m_files) return;
  m_files = std::make_shared<KIVFilesAhead>();
  KIVSessionState<ReadAheadState>().files = m_files;
}

std::shared_ptr<KIVFilesAhead> KIVReadAheadScope::Files() {
  return KIVSessionState<ReadAheadState>().files.lock();
}

void KIVReadAheadScope::NoteSingle(const void* holder) {
  Run& run = KIVSessionState<Run>();
  if (run.holder != holder) run = {holder, 0, nullptr};
  // The first seven links in a row only count; the eighth makes the scope.
  if (++run.length >= kLikelyToGoOn) run.readAhead = std::make_unique<KIVReadAheadScope>();
}

void KIVReadAheadScope::EndRun() { KIVSessionState<Run>() = {}; }

void KIVReadAheadScope::EndRunOf(const void* holder) {
  if (KIVSessionState<Run>().holder == holder) EndRun();
}
