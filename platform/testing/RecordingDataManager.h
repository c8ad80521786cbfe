#pragma once

#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"

/// Stands for a data-management system in tests, and writes down what it is told. While one exists,
/// every document answers `KIVIPDMLog1` (in the module's tests also `KIVIPDMLog`), and every pasted
/// feature is to be entered in its log (`KIVIPDMLoggable`).
class RecordingDataManager {
 public:
  struct Entry {
    std::string operation;  ///< "creation", "modification", "removal", "replace" or "object"
    KIVBaseUnknown_var document;
    KIVBaseUnknown_var object;
    int kind = 0;                   ///< Of a modification: its `KIVPDMModType`.
    KIVUnicodeString text{};        ///< Of a modification.
    KIVBaseUnknown_var replaced{};  ///< Of a replace: the identifier given.
  };

  RecordingDataManager();
  ~RecordingDataManager();
  RecordingDataManager(const RecordingDataManager&) = delete;
  RecordingDataManager& operator=(const RecordingDataManager&) = delete;

  /// The RecordingDataManager that exists; null when there is none.
  static RecordingDataManager* Current();

  void Record(Entry entry) { m_entries.push_back(std::move(entry)); }
  /// What was told since the last call of Take or TakeLines, in order.
  std::vector<Entry> Take() { return std::exchange(m_entries, {}); }
  /// Does what Take does, but gives lines with the present names of the features: "creation
  /// Pump.1", "modification 12 Pump.1 text".
  std::vector<std::string> TakeLines();

  /// The documents that answer `KIVIPDMPersistency`, with their modes.
  std::unordered_map<KIVBaseUnknown_var, int> persistencyModes;
  /// What `KIVIPDMLog::GetState` answers for a document; 0 until set.
  std::unordered_map<KIVBaseUnknown_var, int> logStates;
  /// How many questions (Ask) are left until one throws an exception; 0: none does.
  int failsAt = 0;
  void Ask() {
    if (failsAt > 0 && --failsAt == 0) throw std::runtime_error("the vault is unreachable");
  }

 private:
  std::vector<Entry> m_entries;
};
