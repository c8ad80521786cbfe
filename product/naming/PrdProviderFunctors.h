#pragma once

// Adds the objects of a document's providers to the knowledge view of its products.

#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "product/model/KIVPrdProviderFunctorBase.h"

/// Visits the objects in order until a visit answers anything but S_OK, and answers that.
HRESULT PrdVisitEach(KIVIVisitor& visitor, const KIVListValKIVBaseUnknown_var& objects);

/// Visits the parameters that a KIVIParmProvider has for the object.
class KIVPrdProviderParmsFunctor final : public KIVPrdProviderFunctorBase {
 public:
  KIVPrdProviderParmsFunctor(KIVBaseUnknown* object, KIVIVisitor& visitor);

  /// Calls PrdVisitEach for one provider; E_INVALIDARG for null.
  HRESULT operator()(KIVBaseUnknown* provider) override;

 private:
  KIVBaseUnknown* const m_object;
  KIVIVisitor& m_visitor;
};

/// Appends the types that a KIVIPrdTypeProvider gives to the object.
class KIVPrdProviderTypesFunctor final : public KIVPrdProviderFunctorBase {
 public:
  KIVPrdProviderTypesFunctor(KIVBaseUnknown* object, KIVListValKIVIType_var& types);

  /// Always S_OK: a provider that fails adds nothing.
  HRESULT operator()(KIVBaseUnknown* provider) override;

 private:
  KIVBaseUnknown* const m_object;
  KIVListValKIVIType_var& m_types;
};
