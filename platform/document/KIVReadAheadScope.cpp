#include "platform/document/KIVReadAheadScope.h"

#include "platform/document/file/KIVFilesAhead.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct ReadAheadState {
  std::weak_ptr<KIVFilesAhead> files;
};

}  // namespace

KIVReadAheadScope::KIVReadAheadScope() : m_files(Files()) {
  if (m_files) return;
  m_files = std::make_shared<KIVFilesAhead>();
  KIVSessionState<ReadAheadState>().files = m_files;
}

std::shared_ptr<KIVFilesAhead> KIVReadAheadScope::Files() {
  return KIVSessionState<ReadAheadState>().files.lock();
}
