#pragma once

/// What is written while one lives stays whatever the user undoes, and makes no step of undo. For
/// what a save adds to the file.
class KIVSpecUnrecordedScope {
 public:
  KIVSpecUnrecordedScope();
  ~KIVSpecUnrecordedScope();
  KIVSpecUnrecordedScope(const KIVSpecUnrecordedScope&) = delete;
  KIVSpecUnrecordedScope& operator=(const KIVSpecUnrecordedScope&) = delete;

 private:
  const bool m_wasInTransaction;
};
