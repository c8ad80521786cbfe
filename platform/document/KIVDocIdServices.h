#pragma once

#include "platform/document/KIVIDocId.h"

class KIVDocIdServices {
 public:
  /// 1 when both identifiers name the same document, else 0, also when one is null. Constant time.
  static int AreEqual(const KIVIDocId* a, const KIVIDocId* b);
};
