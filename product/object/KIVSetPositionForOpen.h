#pragma once

#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVPrdForward.h"

/// Places a product without counting that as a move of the user's.
class KIVSetPositionForOpen {
 public:
  /// KIVIMovable::SetPosition, with no initial position recorded.
  static HRESULT SetPositionForOpen(const KIVIMovable_var& movable,
                                    const KIVMathTransformation& position,
                                    const KIVIMovable_var& context,
                                    const KIVRepMode& mode = KIVRep3D, unsigned char flag = 1);

  /// 1 while SetPositionForOpen runs.
  static unsigned char GetPositionForOpenFlag();
  static int SetPositionForOpenFlag(unsigned char on);
};
