#pragma once

/// Counts how deep connections of products are nested; one lives for each.
struct KIVConnectAndVisualizeCounter {
  KIVConnectAndVisualizeCounter() { ++_counter; }
  ~KIVConnectAndVisualizeCounter() { --_counter; }
  KIVConnectAndVisualizeCounter(const KIVConnectAndVisualizeCounter&) = delete;
  KIVConnectAndVisualizeCounter& operator=(const KIVConnectAndVisualizeCounter&) = delete;

  /// 1 during the outermost connection.
  static inline int _counter = 0;
};
