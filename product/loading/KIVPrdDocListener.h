#pragma once

#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/system/KIVCallbacks.h"

KIV_DECLARE(KIVPrdDocListener)

/// Joins the opens of several documents into one. Also shows representations that wait for the
/// document of their shape. PrdArrivals does all other work after an open.
class KIVPrdDocListener : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdDocListener)

 public:
  /// What a representation waits for: to be shown, or a change to design or to visualization mode.
  enum PrdRepState { PrdRepVisualize = -1, PrdRepToDesign = 0, PrdRepToVisu = 1 };

  /// Registers a representation, or changes its state. At the end of each open, the listener does
  /// what the representation waits for, if that is possible then.
  void AddPrdRep(KIVBaseUnknown_var representation, PrdRepState state);
  void RemPrdRep(KIVBaseUnknown_var representation);

  /// From the next open on, all opens share one end, which comes with RemoveCBOnStartOpen. A second
  /// call has no effect.
  void AddCBOnStartOpen();
  void RemoveCBOnStartOpen();

  /// Does for each registered representation what it waits for, if its document allows that now.
  /// Work modes are changed only with `changesModes`.
  void FollowShapesOfReps(bool changesModes);

 private:
  void StartOpen(const char*, void*, KIVNotification*, void*, int);
  void ForgetClosedReps();

  KIVListValKIVBaseUnknown_var m_reps;
  std::unordered_map<KIVBaseUnknown_var, PrdRepState> m_repStates;
  int m_startOpenCallback = 0;
  bool m_holdsOpen = false;  ///< Between its own KIVStartOpen and KIVEndOpen.
};

/// The session's listener (borrowed); null when there is none and `create` is 0.
KIVPrdDocListener* KIVPrdGetDocListener(unsigned char create);
