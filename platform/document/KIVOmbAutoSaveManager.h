#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVSpecModification)

/// Keeps a log of undo records from which the next start repeats them after a crash. The log is
/// deleted when the session ends in order.
///
/// It is no copy of the user's work: only the records that somebody hands to SaveToLogFile come
/// back. Of the product module these are the unloads of components. Every edit since the last save
/// is lost with a crash.
class KIVOmbAutoSaveManager {
 public:
  /// The session's manager; null while auto-save is off, which it is until Start.
  static KIVOmbAutoSaveManager* GetAutoSaveManager();
  /// Switches auto-save on. A log that a crash has left at this path is replayed first, up to its
  /// last whole record. Auto-save stays off when the log cannot be written, or another
  /// session writes it.
  static void Start(const KIVUnicodeString& logPath);
  static int KIVAutoSaveRunning();
  /// 1 during that replay.
  static int KIVWarmStartRunning();

  /// Whether records are written; they are at first.
  unsigned char IsRegisterActive() const { return m_active; }
  void ActiveRegister(unsigned char active) { m_active = active; }
  /// Appends the record through its KIVMarshallableCorba and keeps no reference. S_FALSE while
  /// records are not written, and during the replay.
  HRESULT SaveToLogFile(KIVSpecModification* record, int = -1);

 private:
  unsigned char m_active = 1;
};
