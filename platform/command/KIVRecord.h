#pragma once

#include <map>

#include "platform/system/KIVBaseUnknown.h"

/// The capture or the replay of a user's interactions, as far as the module can see it: whether one
/// runs, and the levels of the software that it was made with. It is the main record for its scope.
class KIVRecord {
 public:
  /// 0 captures, 1 replays.
  explicit KIVRecord(int replay);
  KIVRecord(const KIVRecord&) = delete;
  KIVRecord& operator=(const KIVRecord&) = delete;
  ~KIVRecord();

  /// Null when neither runs, which is the normal state.
  static KIVRecord* GetMain();
  int IsCapture() const { return !replay_; }
  int IsReplay() const { return replay_; }

  /// E_FAIL, and `level` unchanged, for a key that the record does not hold.
  HRESULT GetSoftwareRecordLevel(const char* key, int& level) const;
  HRESULT SetSoftwareRecordLevel(const char* key, int level);

 private:
  KIVRecord* const outer_;
  const bool replay_;
  std::map<KIVString, int> levels_;
};

/// Lives as long as a script runs. Nobody is there to answer then: no part-number conflict is
/// reported, and taken names are replaced by free ones.
class KIVScriptReplay {
 public:
  KIVScriptReplay();
  KIVScriptReplay(const KIVScriptReplay&) = delete;
  KIVScriptReplay& operator=(const KIVScriptReplay&) = delete;
  ~KIVScriptReplay();
};

/// 1 while a `KIVScriptReplay` lives.
int KIVScriptIsReplaying();
