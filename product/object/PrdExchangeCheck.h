#pragma once

#include "product/context/PrdContextsAt.h"

/// Whether a replacement may delete this component and put a new one in its place. Fails with the
/// error "ProductERR_888" when the component has data of data management that would be lost.
HRESULT PrdCheckExchange(const KIVIProduct_var& component);

/// Make one before replacing several components of one reference: the structure below the reference
/// is then searched once, and not for each component.
class PrdExchangeOfMany {
 public:
  explicit PrdExchangeOfMany(const KIVIProduct_var& reference);
  ~PrdExchangeOfMany();
  PrdExchangeOfMany(const PrdExchangeOfMany&) = delete;

  /// What the existing PrdExchangeOfMany has found below the reference. Null when there is none for
  /// this reference.
  static const PrdContextsAt::Designs* DesignsBelow(const KIVIProduct_var& reference);

 private:
  const KIVIProduct_var m_reference;
  const PrdContextsAt::Designs m_designs;
  const PrdExchangeOfMany* const m_outer;
};
