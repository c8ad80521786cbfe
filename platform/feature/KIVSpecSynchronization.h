#pragma once

// Instances read values and lists through their reference, so there is normally nothing to bring in
// step, and these calls return after one comparison. An instance is out of step only when it was
// plugged to another reference, when a copy was removed from it, or when its synchronization stamp
// was set. KIVISpecSynchronize is told before and after a synchronization that has work to do; a
// failure of the first call skips the instance. Arguments without a name have no effect.

#include "platform/feature/KIVISpecObject.h"

/// Brings the instance in step with its reference. With `resetLocal`, the own values of these
/// attributes are deleted as well (KIVSpecReset).
HRESULT KIVSpecSynchronize(KIVISpecObject* instance, const KIVListValKIVISpecAttrKey_var& keys,
                           int = 0, int resetLocal = 0);
HRESULT KIVSpecSynchronizeAllInstances(KIVISpecObject* reference,
                                       const KIVListValKIVISpecAttrKey_var& keys, int = 0);
HRESULT KIVSpecSynchronizeAttribute(KIVISpecObject* instance, KIVISpecAttrKey* key);

/// KIVSpecSynchronize for the attributes of both lists. Either list may be null. It makes no
/// difference in which of the two an attribute stands.
HRESULT KIVSpecSmartSynchro(KIVISpecObject* instance, const KIVListValKIVISpecAttribute_var* plain,
                            int, const KIVListValKIVISpecAttribute_var* smart, int, int);
/// Synchronizes all instances of the reference or, with `instances`, only these.
HRESULT KIVSpecSmartSynchroAllInstances(KIVISpecObject* reference,
                                        const KIVListValKIVISpecAttribute_var* plain, int,
                                        const KIVListValKIVISpecAttribute_var* smart,
                                        KIVISpecObject* owner,
                                        KIVListValKIVISpecObject_var* instances, int, int);
/// Does nothing, and answers S_OK for a live feature: an instance reads extensions, too, through
/// its reference.
HRESULT SynchronizeExtensionsOn(KIVISpecObject* instance, const char* extension, void* = nullptr,
                                int = 0);

/// 0 when the instance is in step with its reference.
int KIVSpecIsObjectSynchronised(KIVISpecObject* instance);
/// The time stamp of its reference while the instance is in step, else the stamp that was set with
/// KIVSpecSetSyncTimeStamp. Stored.
int KIVSpecGetSyncTimeStamp(KIVISpecObject* instance);
/// Sets the stamp that KIVSpecGetSyncTimeStamp gives. One that is older than the reference's, such
/// as 0, puts the instance out of step until it is synchronized.
void KIVSpecSetSyncTimeStamp(KIVISpecObject* instance, int stamp);

struct KIVOsmLevelManager {
  /// Always 0: callers see a copy as they see any other instance.
  static int IsVirtualInstanceOn();
};
