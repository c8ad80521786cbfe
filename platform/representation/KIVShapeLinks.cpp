#include "platform/representation/KIVShapeLinks.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVVirtualRep, KIVBaseUnknown, KIVImplementation)

namespace {

/// The key of "_Shapes" in the representation that was asked last. It mostly fits the next one,
/// too.
KIVISpecAttrKey*& LatestShapesKey() {
  struct Latest {
    KIVISpecAttrKey* key = nullptr;
  };
  return KIVSessionState<Latest>().key;
}

/// One text for all, since there may be a million virtual representations.
const KIVUnicodeString& DefaultName() {
  static const KIVUnicodeString kName = "Default";
  return kName;
}

/// The document of the reference at the end of the feature's chain of references, loaded or not.
KIVIDocId_var DocumentOfReference(const KIVBaseUnknown* feature) {
  const KIVNoLoadScope noLoad;
  while (KIVBaseUnknown* const reference = KIVSpecStructure::ReferenceOf(feature)) {
    feature = reference;
  }
  KIVIDocId_var document;
  (void)KIVSpecLinkServices::GetReferenceDocId(KIVISpecObject_var(feature), document.Out());
  return document;
}

}  // namespace

KIVVirtualRep::KIVVirtualRep(KIVBaseUnknown* product)
    : m_name(DefaultName()), m_document(DocumentOfReference(product).Get()) {}

KIVVirtualRep_var KIVVirtualRep::GetOther(const KIVUnicodeString& name) {
  for (KIVVirtualRep* other = m_other; other; other = other->m_other) {
    if (other->m_name == name) return other;
  }
  const KIVVirtualRep_var other = KIVNew<KIVVirtualRep>(*this);
  other->m_name = name;
  m_other = other.Get();
  return other;
}

// Drawing makes several KIVShapeLinks for each occurrence, so the usual case takes no query.
KIVShapeLinks::KIVShapeLinks(const KIVBaseUnknown* representation)
    : m_representation(representation),
      m_key(LatestShapesKey()),
      m_count(KIVSpecStructure::SizeOf(representation, m_key)) {
  if (m_count >= 0) return;
  const KIVISpecAttrAccess_var attributes = Attributes();
  if (attributes) LatestShapesKey() = attributes->GetAttrKey("_Shapes");
  m_key = attributes ? LatestShapesKey() : nullptr;
  m_count = attributes ? attributes->GetListSize(m_key) : 1;
}

_SEQUENCE_octet KIVShapeLinks::GetLink(int shape) const {
  if (!Has(shape)) return {};
  const KIVISpecAttrAccess_var attributes = Attributes();
  return attributes ? attributes->GetLink(m_key, shape)
                    : KIVCreateLink(KIVVirtualRep::Of(m_representation)->GetDocId());
}

KIVBaseUnknown* KIVShapeLinks::FindFeature(const KIVBaseUnknown* representation, int shape) {
  return KIVSpecStructure::TargetOf(representation, LatestShapesKey(), shape);
}

KIVDocument* KIVShapeLinks::FindDocument(const KIVBaseUnknown* representation, int shape) {
  if (const KIVBaseUnknown* const loaded = FindFeature(representation, shape)) {
    return KIVFeatureStore::DocumentOf(loaded);
  }
  const KIVIDocId_var id = KIVShapeLinks(representation).GetDocId(shape);
  return KIVDocumentServices::GetDocumentInSession(id.Get());
}

KIVIDocId_var KIVShapeLinks::GetDocId(int shape) const {
  if (!m_key) return Has(shape) ? KIVVirtualRep::Of(m_representation)->GetDocId() : nullptr;
  // Drawing asks this for each occurrence. When the shape is in session, its document is known
  // without making and reading a link.
  const KIVBaseUnknown_var loaded = Attributes()->GetObject(m_key, shape, IN_SESSION);
  if (const KIVDocument* const document = KIVFeatureStore::DocumentOf(loaded)) {
    return document->GetDocId();
  }
  const KIVILinkableObject_var linkable(loaded);
  if (const KIVDocument* const document = linkable ? linkable->GetDocument() : nullptr) {
    return document->GetDocId();
  }
  return KIVCreateDocIdFromNameB(GetLink(shape));
}

KIVBaseUnknown_var KIVShapeLinks::GetShape(int shape) const {
  if (KIVBaseUnknown* const loaded = FindFeature(m_representation, shape)) return loaded;
  if (!m_key) return nullptr;
  const bool cacheIsOn = KIVCacheSetting::CreateCacheSetting()->GetActivationMode() > 0;
  return Attributes()->GetObject(m_key, shape, cacheIsOn ? IN_SESSION : ANYWHERE);
}
