#pragma once

#include <map>

#include "platform/system/KIVBaseUnknown.h"

/// Stands for the recording or the replay of a user's interactions. The module only sees that one
/// is running, and the levels of the software with which it was recorded. While the object lives,
/// GetMain returns it.
class KIVRecord {
 public:
  /// `replay` is 0 for a recording, 1 for a replay.
  explicit KIVRecord(int replay);
  KIVRecord(const KIVRecord&) = delete;
  KIVRecord& operator=(const KIVRecord&) = delete;
  ~KIVRecord();

  /// The recording or replay that is running; null when there is none, which is the normal case.
  static KIVRecord* GetMain();
  int IsCapture() const { return !m_replay; }
  int IsReplay() const { return m_replay; }

  /// Gives the level stored under a key. E_FAIL, and `level` unchanged, when there is none.
  HRESULT GetSoftwareRecordLevel(const char* key, int& level) const;
  HRESULT SetSoftwareRecordLevel(const char* key, int level);

 private:
  KIVRecord* const m_outer;
  const bool m_replay;
  std::map<KIVString, int> m_levels;
};

/// Exists while a script runs, when no user is there to answer. Then no part-number conflict is
/// reported, and names that are taken are replaced by free ones.
class KIVScriptReplay {
 public:
  KIVScriptReplay();
  KIVScriptReplay(const KIVScriptReplay&) = delete;
  KIVScriptReplay& operator=(const KIVScriptReplay&) = delete;
  ~KIVScriptReplay();
};

/// 1 while a `KIVScriptReplay` lives.
int KIVScriptIsReplaying();
