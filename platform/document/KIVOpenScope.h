#pragma once

#include "platform/document/KIVDocumentServices.h"

/// All documents that are opened while such a scope lives belong to one open: see KIVStartOpen.
struct KIVOpenScope {
  KIVOpenScope() { KIVStartOpen(); }
  ~KIVOpenScope() { KIVEndOpen(); }
  KIVOpenScope(const KIVOpenScope&) = delete;
  KIVOpenScope& operator=(const KIVOpenScope&) = delete;
};
