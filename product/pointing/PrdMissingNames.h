#pragma once

// Which paths break off for want of a component, so that one that comes wakes only those.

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

/// For components of one father that have come or have got another name: those that stand or wait
/// there, or at another instance of his reference, and have missed them follow their paths.
void PrdFollowPathsThatMiss(const KIVListValKIVBaseUnknown_var& components);

/// All that stand or wait at the product follow theirs.
void PrdFollowPathsAt(const KIVBaseUnknown* product);
