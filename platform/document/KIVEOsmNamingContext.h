#pragma once

#include "platform/document/KIVINamingContext.h"

/// The base of the naming contexts of features. Knows no name.
class KIVEOsmNamingContext : public KIVINamingContext {
  KIV_CLASS(KIVEOsmNamingContext)

 public:
  KIVBaseUnknown_var GetObject_B(const _SEQUENCE_octet& name, const KIVBindParameters& parameters,
                                 const char* interfaceName) override;
};
