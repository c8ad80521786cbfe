/*
 * Tells whether a recording, a replay or a script is running, through two process-wide variables
 * that objects set when made and reset when destroyed. Records form a stack through m_outer, so
 * they must end in reverse order.
 */
#include "platform/command/KIVRecord.h"

namespace {

// These are set and reset by objects, so they are in no session state.
KIVRecord* mainRecord = nullptr;
// A count, so that ending an inner script leaves the outer one running.
int runningScripts = 0;

}  // namespace

KIVRecord::KIVRecord(int replay) : m_outer(mainRecord), m_replay(replay != 0) { mainRecord = this; }

KIVRecord::~KIVRecord() { mainRecord = m_outer; }

KIVRecord* KIVRecord::GetMain() { return mainRecord; }

HRESULT KIVRecord::GetSoftwareRecordLevel(const char* key, int& level) const {
  const auto found = key ? m_levels.find(key) : m_levels.end();
  if (found == m_levels.end()) return E_FAIL;
  level = found->second;
  return S_OK;
}

HRESULT KIVRecord::SetSoftwareRecordLevel(const char* key, int level) {
  if (!key) return E_INVALIDARG;
  m_levels[key] = level;
  return S_OK;
}

KIVScriptReplay::KIVScriptReplay() { ++runningScripts; }

KIVScriptReplay::~KIVScriptReplay() { --runningScripts; }

int KIVScriptIsReplaying() { return runningScripts > 0; }
