#pragma once

#include "platform/document/KIVDocumentServices.h"

/// All documents that are opened while one lives arrive together, at its end.
struct KIVOpenScope {
  KIVOpenScope() { KIVStartOpen(); }
  ~KIVOpenScope() { KIVEndOpen(); }
  KIVOpenScope(const KIVOpenScope&) = delete;
  KIVOpenScope& operator=(const KIVOpenScope&) = delete;
};
