#pragma once

#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVDocument)

/// The links of a representation, stored or virtual, to its shapes. Private to this library.
class KIVShapeLinks {
 public:
  explicit KIVShapeLinks(const KIVBaseUnknown* representation);

  /// The document of a shape; null while it is not in session. A loaded shape costs no query.
  static KIVDocument* FindDocument(const KIVBaseUnknown* representation, int shape);

  int GetCount() const { return m_count; }
  _SEQUENCE_octet GetLink(int shape) const;
  KIVIDocId_var GetDocId(int shape) const;
  /// The shape, loaded by the load rule (KIVIPrdRepresentation); empty when it is not loaded.
  KIVBaseUnknown_var GetShape(int shape) const;
  bool Has(int shape) const { return shape >= 1 && shape <= GetCount(); }

  // The feature and the attribute in which the links are stored; empty and null for a virtual
  // representation.
  KIVISpecAttrAccess_var Attributes() const { return m_representation; }
  KIVISpecAttrKey* Key() const { return m_key; }

 private:
  /// The shape when it is a loaded feature. After null, ask GetShape: it finds every shape.
  static KIVBaseUnknown* FindFeature(const KIVBaseUnknown* representation, int shape);

  const KIVBaseUnknown* const m_representation;
  KIVISpecAttrKey* m_key;
  int m_count;
};
