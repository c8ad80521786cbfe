#pragma once

// Remembers which paths end early because a component does not exist. When a component is added,
// only these paths are followed again. Also remembers which paths lead through a component since it
// was renamed. An undo of the rename has to find them.

#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVPrdForward.h"

/// Make one while an object follows its path. Names that do not exist are noted for this object.
class PrdPathWalk {
 public:
  explicit PrdPathWalk(const KIVBaseUnknown_var& object);

 private:
  const KIVScopedValue<KIVBaseUnknown_var> m_walker;
};

/// Call it while an object follows its path, for each instance name that does not exist.
/// PrdFollowPathsThatMiss finds the object when a component of this name is added.
void PrdNoteMissingComponent(const KIVUnicodeString& instanceName);

/// Call it for each component that a path passes while an object follows it. When the component was
/// renamed, PrdLaterPaths remembers the object for the undo of the rename.
void PrdNotePassedComponent(const KIVBaseUnknown* component);

/// A part of the undo record of a renamed component. The record itself knows the paths that lead
/// through the component at the time of the rename. This object collects those that are added
/// later.
class PrdLaterPaths {
 public:
  explicit PrdLaterPaths(const KIVBaseUnknown_var& component);
  PrdLaterPaths(const PrdLaterPaths&) = delete;
  ~PrdLaterPaths();

  /// Call it when an undo or redo renames the component again. The collected objects follow their
  /// paths at the end of the undo or redo.
  void Follow() const;

 private:
  const KIVBaseUnknown_var m_component;
};

/// Call it when these components of one father were added or renamed. Some paths end at this
/// father, or at another instance of its reference, because a component of this name did not exist.
/// The objects with these paths follow them again. Fast when no path has one of the names.
void PrdFollowPathsThatMiss(const KIVListValKIVBaseUnknown_var& components);

/// All objects that are registered at the product, or wait there for a name, follow their paths
/// again.
void PrdFollowPathsAt(const KIVBaseUnknown* product);
