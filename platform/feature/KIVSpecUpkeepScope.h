#pragma once

class KIVISpecObject;

/// For work that the user does not undo, such as loading a document and connecting what has waited
/// for it. The undo records that are registered while one lives are replayed like any others, but
/// they make no step by themselves: a transaction that has nothing else leaves the history as it
/// is. Writes on features always count, but for marks that tell what is out of date.
class KIVSpecUpkeepScope {
 public:
  KIVSpecUpkeepScope();
  ~KIVSpecUpkeepScope();
  /// For code that can as well write later: it should, while this is true.
  static bool IsOpen();
  KIVSpecUpkeepScope(const KIVSpecUpkeepScope&) = delete;
  KIVSpecUpkeepScope& operator=(const KIVSpecUpkeepScope&) = delete;
};

/// KIVISpecObject::SetUpToDate for a feature that compares at each open what it has stored of its
/// inputs with what is there. It finds again what it finds during upkeep, so that is no unsaved
/// change. But it is one for those who are marked in answer: they may never hear of it again.
void KIVSpecMarkAsFound(KIVISpecObject* feature, bool isUpToDate);
