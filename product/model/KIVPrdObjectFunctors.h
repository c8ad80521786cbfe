#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVModifyShowAttribut;

/// Something to do to each object that providers attach below a product.
class KIVPrdObjectFunctorBase {
 public:
  virtual ~KIVPrdObjectFunctorBase() = default;
  virtual HRESULT operator()(KIVBaseUnknown* object) = 0;
};

/// Passes a change between shown and hidden on to each object's view.
class KIVPrdShowAttributFunctor : public KIVPrdObjectFunctorBase {
 public:
  /// `interfaceId` names the visualization interface to ask for. Both arguments are borrowed.
  KIVPrdShowAttributFunctor(const KIVModifyShowAttribut* change, const GUID* interfaceId)
      : m_change(change), m_interfaceId(interfaceId) {}

  /// Passes the change to the view of the object. E_POINTER for null; the code of the query for an
  /// object without the visualization interface.
  HRESULT operator()(KIVBaseUnknown* object) override;

 private:
  const KIVModifyShowAttribut* const m_change;
  const GUID* const m_interfaceId;
};
