/*
 * Keeps one flag in session state and raises it around a forwarded SetPosition call, so that code
 * reached from that call can ask GetPositionForOpenFlag. SetPositionForOpenFlag writes the same
 * flag directly.
 */
#include "product/object/KIVSetPositionForOpen.h"

#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIMovable.h"

namespace {

struct Positioning {
  bool isForOpen = false;
};

bool& IsForOpen() { return KIVSessionState<Positioning>().isForOpen; }

}  // namespace

HRESULT KIVSetPositionForOpen::SetPositionForOpen(const KIVIMovable_var& movable,
                                                  const KIVMathTransformation& position,
                                                  const KIVIMovable_var& context,
                                                  const KIVRepMode& mode, unsigned char flag) {
  // Has to be a named local, so that it lives until SetPosition has returned.
  const KIVScopedValue<bool> forOpen(IsForOpen(), true);
  return movable->SetPosition(position, context, mode, flag);
}

unsigned char KIVSetPositionForOpen::GetPositionForOpenFlag() { return IsForOpen(); }

int KIVSetPositionForOpen::SetPositionForOpenFlag(unsigned char on) {
  IsForOpen() = on;
  return 0;
}
