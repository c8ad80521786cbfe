#pragma once

/// For work that the user does not undo, such as loading a document and connecting what has waited
/// for it. The undo records that are registered while one lives are replayed like any others, but
/// they make no step by themselves: a transaction that has nothing else leaves the history as it
/// is. Writes on features always count, but for marks that tell what is out of date: the next open
/// makes these again, so they are no unsaved change either.
class KIVSpecUpkeepScope {
 public:
  KIVSpecUpkeepScope();
  ~KIVSpecUpkeepScope();
  /// Whoever could as well write later asks this first.
  static bool IsOpen();
  KIVSpecUpkeepScope(const KIVSpecUpkeepScope&) = delete;
  KIVSpecUpkeepScope& operator=(const KIVSpecUpkeepScope&) = delete;
};
