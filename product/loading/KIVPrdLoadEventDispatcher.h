#pragma once

#include "platform/command/KIVCommand.h"

KIV_DECLARE(KIVPrdLoadEventDispatcher)

/// Announces work-mode changes that load documents. Subscribe on its callback manager. A callback
/// gets null as the notification, and the KIVIProduct as the data.
class KIVPrdLoadEventDispatcher : public KIVCommand {
  KIV_CLASS(KIVPrdLoadEventDispatcher)

 public:
  /// The session's dispatcher. The caller has to release it.
  static HRESULT GetLoadEventDispatcher(KIVPrdLoadEventDispatcher** dispatcher);

  /// The names of the events, in their order. The last event is only sent when the first one was.
  static const char* BEFORE_LOAD_CHGWORKMODE() {
    return "KIVPrdLoadEventDispatcherBEFORE_LOAD_CHGWORKMODEEvt";
  }
  static const char* AFTER_LOAD_CHGWORKMODE() {
    return "KIVPrdLoadEventDispatcherAFTER_LOAD_CHGWORKMODEEvt";
  }
  static const char* END_CHGWORKMODE() { return "KIVPrdLoadEventDispatcherEND_CHGWORKMODEEvt"; }
};
