#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVCallbacks.h"

KIV_DECLARE(KIVPrdDocListener)

/// Follows the opening and unloading of documents, and connects the components that wait for a
/// reference once it is in the session.
class KIVPrdDocListener : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdDocListener)

 public:
  /// What a representation waits for: to be shown, or a change to design or to visualization mode.
  enum PrdRepState { PrdRepVisualize = -1, PrdRepToDesign = 0, PrdRepToVisu = 1 };

  KIVPrdDocListener();

  /// Watches a product container; each is kept once.
  void AddPrdContainer(KIVBaseUnknown_var container);
  void RemPrdContainer(KIVBaseUnknown_var container);

  /// Whether some component of the session may still be without its reference.
  bool HasWaitingProducts() const { return !m_containers.IsEmpty(); }

  /// Looks after a representation at the end of each open, or changes its state.
  void AddPrdRep(KIVBaseUnknown_var representation, PrdRepState state);
  void RemPrdRep(KIVBaseUnknown_var representation);

  /// Puts products whose reference failed to load on the waiting lists of their containers.
  void SetProductKOList(KIVListValKIVBaseUnknown_var& products);

  /// Has what then points at this document for its shape shown again when that is back.
  void AwaitShape(const KIVIDocId_var& document) { m_awaitedShapes.push_back(document); }

  /// Subscriptions to the session's events. Subscribing twice does no harm.
  void AddCBOnEndOpen();
  void RemoveCBOnEndOpen();
  void AddCBOnStartOpen();
  void RemoveCBOnStartOpen();
  void AddCBOnEndOpenYUF();
  void RemoveCBOnEndOpenYUF();
  void AddUnloadCB();
  void RemoveUnloadCB();

  /// Connects the waiting products, then makes the work-mode changes that are due.
  void ConnectProducts();

  /// Takes products whose reference is known off the waiting lists without connecting them. The
  /// table may be null.
  void ConnectProductsWithListRef(KIVSysSimpleHashTable* references);

 private:
  void StartOpen(const char*, void*, KIVNotification*, void*, int);
  void ConnectProductsCB(const char*, void*, KIVNotification* end, void*, int);
  void UnloadCB(const char*, void*, KIVNotification* unload, void*, int);
  void OnEndOpenYUF(const char*, void*, KIVNotification*, void*, int);
  void ValidateDocs(KIVNotification* notification);
  /// Changes modes and shows shapes, as the representations wait for it.
  void FollowShapesOfReps(bool changesModes);
  void ForgetClosedReps();
  KIVListValKIVBaseUnknown_var TakeThoseWhoseShapeIsBack();
  bool IsIdle() const {
    return m_containers.IsEmpty() && m_reps.IsEmpty() && m_awaitedShapes.empty();
  }

  KIVListValKIVBaseUnknown_var m_containers;
  KIVListValKIVBaseUnknown_var m_reps;
  std::unordered_map<KIVBaseUnknown_var, PrdRepState> m_repStates;
  std::vector<KIVIDocId_var> m_awaitedShapes;
  int m_startOpenCallback = 0;
  bool m_isOff = false;
  bool m_isConnecting = false;
  KIVListPtrKIVDocument m_opened;  ///< By the last open.
  std::unordered_set<KIVBaseUnknown_var>
      m_connected;              ///< By a change of mode, before the end of its open.
  bool m_holdsOpen = false;     ///< From its KIVStartOpen to its KIVEndOpen.
  bool m_openedModels = false;  ///< The last open brought more than visualization files.
};

/// The session's listener (borrowed); null when there is none and `create` is 0.
KIVPrdDocListener* KIVPrdGetDocListener(unsigned char create);
