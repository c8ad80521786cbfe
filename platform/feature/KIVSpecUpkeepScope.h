#pragma once

class KIVISpecObject;

/// For work that the user does not undo, such as loading a document and connecting the components
/// that point into it. Undo records that are registered while a scope lives are replayed like any
/// others, but make no step by themselves: a transaction that has nothing else leaves the history
/// as it is. Writes on features do make a step, except for marks that tell what is out of date.
class KIVSpecUpkeepScope {
 public:
  KIVSpecUpkeepScope();
  ~KIVSpecUpkeepScope();
  /// Whether an object of this class lives, so that upkeep is under way. Code should then put off
  /// writes on features that can as well be made later.
  static bool IsOpen();
  KIVSpecUpkeepScope(const KIVSpecUpkeepScope&) = delete;
  KIVSpecUpkeepScope& operator=(const KIVSpecUpkeepScope&) = delete;
};

/// As KIVISpecObject::SetUpToDate, for a feature that compares its inputs, whenever its document
/// opens, with what it has stored of them. This mark is no unsaved change: the next open finds the
/// same again. But the marks that other features get because of it are unsaved changes: the next
/// open may not set those again.
void KIVSpecMarkAsFound(KIVISpecObject* feature, bool isUpToDate);
