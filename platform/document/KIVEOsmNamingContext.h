#pragma once

#include "platform/document/KIVINamingContext.h"

/// Base of the classes that answer KIVINamingContext on features. It finds no object itself.
class KIVEOsmNamingContext : public KIVINamingContext {
  KIV_CLASS(KIVEOsmNamingContext)

 public:
  KIVBaseUnknown_var GetObject_B(const _SEQUENCE_octet& name, const KIVBindParameters& parameters,
                                 const char* interfaceName) override;
};
