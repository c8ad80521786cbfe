/*
 * Passes itself to VisitChildren, so each child comes back through Visit and reaches the wrapped
 * visitor before its own children do.
 */
#include "product/naming/KIVPrdRecursiveVisitor.h"

#include "platform/knowledge/KIVIParmPublisher.h"

KIV_DEFINE_CLASS(KIVPrdRecursiveVisitor, KIVVisitorAdapter, KIVImplementation)

KIVPrdRecursiveVisitor::KIVPrdRecursiveVisitor(KIVIVisitor* visitor, int tableSize)
    : m_visitor(visitor), m_entered(tableSize) {}

HRESULT KIVPrdRecursiveVisitor::Visit(const KIVBaseUnknown_var& object) {
  if (SUCCEEDED(m_status) && m_visitor) m_status = m_visitor->Visit(object);
  if (FAILED(m_status)) return m_status;

  const KIVIParmPublisher_var publisher(object);
  // The set is filled last, so a refused publisher is not marked as entered; the mark ends cycles.
  if (publisher && SUCCEEDED(VisitPublisherForRecursion(publisher)) &&
      m_entered.insert(object).second) {
    publisher->VisitChildren(this, 0);
  }
  return m_status;
}

HRESULT KIVPrdRecursiveVisitor::VisitPublisherForRecursion(const KIVIParmPublisher_var& publisher) {
  return m_visitor ? m_visitor->VisitPublisherForRecursion(publisher) : S_OK;
}
