#include "product/model/PrdSwitches.h"

#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdReplayScope.h"

namespace {

struct ServiceSwitches {
  unsigned char synchro = 1;
  unsigned char convertBroken = 0;
  unsigned char redraw = 1;
};

ServiceSwitches& Switches() { return KIVSessionState<ServiceSwitches>(); }

}  // namespace

unsigned char KIVPrdPrivateServices::AreWeInUndoRedoContext() {
  return KIVPrdReplayScope::IsOpen();
}

unsigned char KIVPrdPrivateServices::IsSynchroOn() { return Switches().synchro; }
void KIVPrdPrivateServices::SetSynchro(unsigned char on) { Switches().synchro = on; }

unsigned char KIVPrdRealPrivateServices::MustConvertBroken() { return Switches().convertBroken; }
void KIVPrdRealPrivateServices::SetConvertBroken(unsigned char on) {
  Switches().convertBroken = on;
}

unsigned char Get_PrdDoRedraw() { return Switches().redraw; }
void Set_PrdDoRedraw(unsigned char on) { Switches().redraw = on; }

unsigned char KIVPrdServices::UseFlexible = 0;
