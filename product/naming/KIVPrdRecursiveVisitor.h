#pragma once

#include <unordered_set>

#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdRecursiveVisitor)

/// Hands objects on to another visitor and descends, once, into each publisher among them.
class KIVPrdRecursiveVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecursiveVisitor)

 public:
  /// `tableSize` is the number of objects expected.
  KIVPrdRecursiveVisitor(KIVIVisitor* visitor, int tableSize);

  /// After a failure of the other visitor, answers that failure and visits nothing more.
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
  HRESULT VisitPublisherForRecursion(const KIVIParmPublisher_var& publisher) override;

 private:
  const KIVIVisitor_var m_visitor;
  HRESULT m_status = S_OK;
  std::unordered_set<KIVBaseUnknown_var> m_entered;
};
