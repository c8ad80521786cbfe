#pragma once

/// While an object of this class lives, writes on features make no step of undo, and stay whatever
/// the user undoes. A save uses it for what it adds to the file.
class KIVSpecUnrecordedScope {
 public:
  KIVSpecUnrecordedScope();
  ~KIVSpecUnrecordedScope();
  KIVSpecUnrecordedScope(const KIVSpecUnrecordedScope&) = delete;
  KIVSpecUnrecordedScope& operator=(const KIVSpecUnrecordedScope&) = delete;

 private:
  const bool m_wasInTransaction;
};
