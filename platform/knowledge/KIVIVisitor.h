#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIParmPublisher)

/// Receives the children of a publisher (`KIVIParmPublisher::VisitChildren`).
KIV_INTERFACE(KIVIVisitor, "")
class KIVIVisitor : public virtual KIVBaseUnknown {
 public:
  /// Called with each child. A failure ends the walk; some publishers also stop at S_FALSE.
  virtual HRESULT Visit(const KIVBaseUnknown_var& object) = 0;
  /// Called before a recursive walk enters a publisher. After a failure, the children of that
  /// publisher are left out.
  virtual HRESULT VisitPublisherForRecursion(const KIVIParmPublisher_var& publisher) = 0;
  virtual int SpecialDataNeeded() = 0;
};

/// Base of visitors that only define `Visit`.
class KIVVisitorAdapter : public KIVIVisitor {
 public:
  HRESULT VisitPublisherForRecursion(const KIVIParmPublisher_var&) override { return S_OK; }
  int SpecialDataNeeded() override { return 0; }
};
