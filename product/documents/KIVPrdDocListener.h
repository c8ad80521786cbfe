#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdDocListener)

/// Follows the opening and unloading of documents, and connects the components that wait for a
/// reference once it is in the session.
class KIVPrdDocListener : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdDocListener)

 public:
  /// What a representation waits for: to be shown, or a change to design or to visualization mode.
  enum PrdRepState { PrdRepVisualize = -1, PrdRepToDesign = 0, PrdRepToVisu = 1 };

  /// Watches a product container; each is kept once.
  void AddPrdContainer(KIVBaseUnknown_var container);
  void RemPrdContainer(KIVBaseUnknown_var container);

  /// Keeps a representation until the end of the open, or changes its state.
  void AddPrdRep(KIVBaseUnknown_var representation, PrdRepState state);
  void RemPrdRep(KIVBaseUnknown_var representation);

  /// Puts products whose reference failed to load on the waiting lists of their containers.
  void SetProductKOList(KIVListValKIVBaseUnknown_var& products);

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
};

/// The session's listener (borrowed); null when there is none and `create` is 0.
KIVPrdDocListener* KIVPrdGetDocListener(unsigned char create);
