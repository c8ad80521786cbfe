#pragma once

#include <vector>

#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVVirtualRep)

/// Stands for a representation of a product whose reference is not loaded. It answers
/// KIVIPrdRepresentation (without shapes), KIVIPrsRep (the one document of the reference; not
/// changeable) and KIVI3DGeoVisu (that document's visualization file).
class KIVVirtualRep : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVVirtualRep)

 public:
  /// Stands for the default representation, and has the name "Default". Holds no reference on the
  /// product.
  explicit KIVVirtualRep(KIVBaseUnknown* product);
  /// The KIVVirtualRep for the representation of that name; the same object each time.
  KIVVirtualRep_var GetOther(const KIVUnicodeString& name);

  const KIVUnicodeString& GetName() const { return name_; }
  /// The stored link to the product's reference.
  const _SEQUENCE_octet& GetReferenceLink() const { return link_; }
  /// The document of the product's reference. It is read from the stored link only once, since
  /// drawing asks for it several times for each occurrence.
  const KIVIDocId_var& GetDocId() const { return document_; }

 private:
  KIVUnicodeString name_ = "Default";
  _SEQUENCE_octet link_;
  KIVIDocId_var document_;
  std::vector<KIVVirtualRep_var> others_;
};
