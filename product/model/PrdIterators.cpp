/*
 * Walks the instances of a feature with the feature itself in front, and joins two walks into one.
 * GetAllInstances and GetAllConcreteInstances wrap a walk of the feature modeler in a new
 * iterator, which the caller must delete. A failure of the last inner iterator ends the whole
 * walk.
 */
#include "product/model/PrdIterators.h"

#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdQueries.h"

KIVPrdAllInstancesIterator::KIVPrdAllInstancesIterator(const KIVBaseUnknown_var& start,
                                                       KIVSpecIterator* inner)
    : m_start(start), m_inner(inner) {}

HRESULT KIVPrdAllInstancesIterator::Next(KIVBaseUnknown_var& object) {
  // The first call sets the flag even when Yields refuses the start, so the start is considered
  // once and the walk goes on with the inner iterator.
  if (!std::exchange(m_started, true) && Yields(m_start)) {
    object = m_start;
    return S_OK;
  }
  return m_inner ? m_inner->Next(object) : E_FAIL;
}

bool KIVPrdAllConcreteInstancesIterator::Yields(const KIVBaseUnknown_var& start) const {
  return PrdIsStored(start);
}

HRESULT KIVPrdChainedSpecIterator::SetSecondIterator(KIVSpecIterator* second) {
  if (!second) return E_INVALIDARG;
  if (m_second) return E_FAIL;
  m_second.reset(second);
  return S_OK;
}

HRESULT KIVPrdChainedSpecIterator::Next(KIVBaseUnknown_var& object) {
  const HRESULT result = m_first ? m_first->Next(object) : E_FAIL;
  // The first iterator is asked again on each call, so it must keep failing once it has ended. Any
  // failure code from it leads on to the second.
  return FAILED(result) && m_second ? m_second->Next(object) : result;
}

HRESULT KIVPrdServices::GetAllInstances(KIVISpecObject* feature, KIVSpecIterator*& instances) {
  instances = nullptr;
  if (!feature) return E_INVALIDARG;
  instances = new KIVPrdAllInstancesIterator(feature, KIVSpecListAllInstances(feature));
  return S_OK;
}

HRESULT KIVPrdServices::GetAllConcreteInstances(KIVISpecObject* feature,
                                                KIVSpecIterator*& instances) {
  instances = nullptr;
  if (!feature) return E_INVALIDARG;
  instances =
      new KIVPrdAllConcreteInstancesIterator(feature, KIVSpecListAllConcreteInstances(feature));
  return S_OK;
}
