#pragma once

/// Counts how deep calls that connect products to the views are nested: each such call holds one
/// object of this class while it runs.
struct KIVConnectAndVisualizeCounter {
  KIVConnectAndVisualizeCounter() { ++_counter; }
  ~KIVConnectAndVisualizeCounter() { --_counter; }
  KIVConnectAndVisualizeCounter(const KIVConnectAndVisualizeCounter&) = delete;
  KIVConnectAndVisualizeCounter& operator=(const KIVConnectAndVisualizeCounter&) = delete;

  /// 1 during the outermost call. Not inline: each plug-in would have a counter of its own.
  static int _counter;
};
