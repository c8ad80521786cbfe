#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVICkeParm)
KIV_DECLARE(KIVIParmPublisher)

/// The properties of a product as knowledge parameters, which read and write the stored attributes.
/// An instance answers the parameters of its reference. E_FAIL for a null product.
class KIVPrdParmServices {
 public:
  static HRESULT GetPartNumberAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
  static HRESULT GetRevisionAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
  static HRESULT GetSourceAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
  static HRESULT GetDefinitionAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
  static HRESULT GetNomenclatureAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
  static HRESULT GetDescriptionRefAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);

  /// Answers the parameter of the instance name. E_FAIL for a product without a father.
  static HRESULT GetInstanceNameAsLiteral(KIVIProduct* product, KIVICkeParm_var& literal);
};

/// The parameter's name relative to a publisher, by default its father. Empty for a null parameter.
KIVUnicodeString PrdParmName(KIVICkeParm* parameter, KIVIParmPublisher* publisher);
