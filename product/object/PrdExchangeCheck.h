#pragma once

#include "product/context/PrdContextsAt.h"

/// Whether a replace may give this component up for a new one. Fails with the error
/// "ProductERR_888" when data that the data-management side keeps on it would be lost.
HRESULT PrdCheckExchange(const KIVIProduct_var& component);

/// While one lives, a replace of components of this reference looks through the structure below it
/// once, and not for each of them.
class PrdExchangeOfMany {
 public:
  explicit PrdExchangeOfMany(const KIVIProduct_var& reference);
  ~PrdExchangeOfMany();
  PrdExchangeOfMany(const PrdExchangeOfMany&) = delete;

  /// Null outside such a replace.
  static const PrdContextsAt::Designs* DesignsBelow(const KIVIProduct_var& reference);

 private:
  const KIVIProduct_var m_reference;
  const PrdContextsAt::Designs m_designs;
  const PrdExchangeOfMany* const m_outer;
};
