#pragma once

#include "platform/document/KIVIDocId.h"

class KIVDocIdServices {
 public:
  /// 1 when both name the same document; 0 when one is null. Constant time.
  static int AreEqual(const KIVIDocId* a, const KIVIDocId* b);
};
