#pragma once

// Which paths break off for want of a component, so that one that comes wakes only those; and which
// have come to lead through one since its rename, so that the undo of that finds them.

#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVPrdForward.h"

/// While one lives, the object follows its path, and the names that are missed are missed by it.
class PrdPathWalk {
 public:
  explicit PrdPathWalk(const KIVBaseUnknown_var& object);

 private:
  const KIVScopedValue<KIVBaseUnknown_var> m_walker;
};

/// Whatever walks a path tells each instance name that it does not find.
void PrdNoteMissingComponent(const KIVUnicodeString& instanceName);

/// And each component that it finds.
void PrdNotePassedComponent(const KIVBaseUnknown* component);

/// Belongs to the undo record of a component's rename. The step knows all whose paths lead through
/// the component by then; while one lives, those that come later are remembered.
class PrdLaterPaths {
 public:
  explicit PrdLaterPaths(const KIVBaseUnknown_var& component);
  PrdLaterPaths(const PrdLaterPaths&) = delete;
  ~PrdLaterPaths();

  /// The undo or redo under way gives it another name: they follow their paths at the end.
  void Follow() const;

 private:
  const KIVBaseUnknown_var m_component;
};

/// After these components of one father have come, or have got another name: the objects whose path
/// breaks off there for want of them, or at any instance of that father's reference, follow it as
/// far as it leads now. Costs nothing unless a path has missed one of their names.
void PrdFollowPathsThatMiss(const KIVListValKIVBaseUnknown_var& components);

/// All that stand or wait at the product follow theirs.
void PrdFollowPathsAt(const KIVBaseUnknown* product);
