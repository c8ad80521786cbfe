/*
 * Adapts providers to a walk that calls a functor for each one. One functor passes the parameters
 * of a provider on to a visitor, the other gathers types in a list.
 */
#include "product/naming/PrdProviderFunctors.h"

#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/system/KIVLog.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"

HRESULT PrdVisitEach(KIVIVisitor& visitor, const KIVListValKIVBaseUnknown_var& objects) {
  for (const KIVBaseUnknown_var& object : objects) {
    // Any result but S_OK ends the visit, S_FALSE included, and goes back to the caller.
    if (const HRESULT result = visitor.Visit(object); result != S_OK) return result;
  }
  return S_OK;
}

KIVPrdProviderParmsFunctor::KIVPrdProviderParmsFunctor(KIVBaseUnknown* object, KIVIVisitor& visitor)
    : KIVPrdProviderFunctorBase(IID_KIVIParmProvider), m_object(object), m_visitor(visitor) {}

HRESULT KIVPrdProviderParmsFunctor::operator()(KIVBaseUnknown* provider) {
  if (!provider) {
    KIVSysLogAbend("MyFunction called with a NULL argument");
    return E_INVALIDARG;
  }
  const KIVIParmProvider_var source(provider);
  KIVListValKIVBaseUnknown_var parameters;
  if (!source || FAILED(source->GetDirectChildren("KIVBaseUnknown", &parameters, m_object))) {
    // A provider that fails or lacks the interface is treated like one without parameters, so it
    // does not look like a stop by the visitor.
    return S_OK;
  }
  return PrdVisitEach(m_visitor, parameters);
}

KIVPrdProviderTypesFunctor::KIVPrdProviderTypesFunctor(KIVBaseUnknown* object,
                                                       KIVListValKIVIType_var& types)
    : KIVPrdProviderFunctorBase(IID_KIVIPrdTypeProvider), m_object(object), m_types(types) {}

HRESULT KIVPrdProviderTypesFunctor::operator()(KIVBaseUnknown* provider) {
  const KIVIPrdTypeProvider_var source(provider);
  KIVListValKIVIType_var added;
  // The separate list keeps a partial result of a failed call out of the types.
  if (source && SUCCEEDED(source->ListTypes(m_object, added))) m_types.Append(added);
  return S_OK;
}
