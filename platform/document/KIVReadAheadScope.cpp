#include "platform/document/KIVReadAheadScope.h"

#include "platform/document/file/KIVFilesAhead.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct ReadAheadState {
  int scopes = 0;
  std::shared_ptr<KIVFilesAhead> files;
};

}  // namespace

KIVReadAheadScope::KIVReadAheadScope() {
  ReadAheadState& state = KIVSessionState<ReadAheadState>();
  if (state.scopes++ == 0) state.files = std::make_shared<KIVFilesAhead>();
}

KIVReadAheadScope::~KIVReadAheadScope() {
  ReadAheadState* const state = KIVExistingSessionState<ReadAheadState>();
  if (state && --state->scopes == 0) state->files.reset();
}

std::shared_ptr<KIVFilesAhead> KIVReadAheadScope::Files() {
  const ReadAheadState* const state = KIVExistingSessionState<ReadAheadState>();
  return state ? state->files : nullptr;
}
