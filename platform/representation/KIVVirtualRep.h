#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVVirtualRep)

/// Stands for the representation of a product whose reference is not loaded. It answers
/// KIVIPrdRepresentation (named "Default", without shapes), KIVIPrsRep (the one document of the
/// reference; not changeable) and KIVI3DGeoVisu (that document's visualization file).
class KIVVirtualRep : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVVirtualRep)

 public:
  /// Does not hold the product.
  explicit KIVVirtualRep(KIVBaseUnknown* product);
  /// The stored link to the product's reference.
  const _SEQUENCE_octet& GetReferenceLink() const { return link_; }

 private:
  _SEQUENCE_octet link_;
};
