#pragma once

#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdRecursiveVisitor)

/// Hands objects on to another visitor and descends, once, into each publisher among them.
class KIVPrdRecursiveVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecursiveVisitor)

 public:
  /// `tableSize` is the number of objects expected.
  KIVPrdRecursiveVisitor(KIVIVisitor* visitor, int tableSize);

  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};
