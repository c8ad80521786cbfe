#pragma once

#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVPin.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVVirtualRep)

/// Stands for a representation of a product whose reference is not loaded. It answers
/// KIVIPrdRepresentation (without shapes), KIVIPrsRep (the one document of the reference; not
/// changeable) and KIVI3DGeoVisu (that document's visualization file). There is one for each place
/// on view, so its data stay small.
class KIVVirtualRep : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVVirtualRep)

 public:
  /// Stands for the default representation, and has the name "Default". Holds no reference on the
  /// product.
  explicit KIVVirtualRep(KIVBaseUnknown* product);
  /// The component of `object`, if it is a KIVVirtualRep; else null. Borrowed. Drawing asks this
  /// several times for each place, and a handle would take longer.
  static KIVVirtualRep* Of(const KIVBaseUnknown* object) {
    return object ? KIVDownCast<KIVVirtualRep>(object->GetImpl()) : nullptr;
  }
  /// The KIVVirtualRep for the representation of that name; the same object each time.
  KIVVirtualRep_var GetOther(const KIVUnicodeString& name);

  const KIVUnicodeString& GetName() const { return m_name; }
  /// The document of the product's reference; empty when its name is not known.
  KIVIDocId_var GetDocId() const { return m_document.Get(); }

 private:
  KIVUnicodeString m_name;
  KIVPin<KIVIDocId> m_document;
  KIVPin<KIVVirtualRep> m_other;  ///< The first of the others; each leads to the next.
};
