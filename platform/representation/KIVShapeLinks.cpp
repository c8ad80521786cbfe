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
    : name_(DefaultName()), document_(DocumentOfReference(product).Get()) {}

KIVVirtualRep_var KIVVirtualRep::GetOther(const KIVUnicodeString& name) {
  for (KIVVirtualRep* other = other_; other; other = other->other_) {
    if (other->name_ == name) return other;
  }
  const KIVVirtualRep_var other = KIVNew<KIVVirtualRep>(*this);
  other->name_ = name;
  other_ = other.Get();
  return other;
}

// Drawing makes several KIVShapeLinks for each occurrence, so the usual case takes no query.
KIVShapeLinks::KIVShapeLinks(const KIVBaseUnknown* representation)
    : representation_(representation),
      key_(LatestShapesKey()),
      count_(KIVSpecStructure::SizeOf(representation, key_)) {
  if (count_ >= 0) return;
  const KIVISpecAttrAccess_var attributes = Attributes();
  if (attributes) LatestShapesKey() = attributes->GetAttrKey("_Shapes");
  key_ = attributes ? LatestShapesKey() : nullptr;
  count_ = attributes ? attributes->GetListSize(key_) : 1;
}

_SEQUENCE_octet KIVShapeLinks::GetLink(int shape) const {
  if (!Has(shape)) return {};
  const KIVISpecAttrAccess_var attributes = Attributes();
  return attributes ? attributes->GetLink(key_, shape)
                    : KIVCreateLink(KIVVirtualRep::Of(representation_)->GetDocId());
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
  if (!key_) return Has(shape) ? KIVVirtualRep::Of(representation_)->GetDocId() : nullptr;
  // Drawing asks this for each occurrence. When the shape is in session, its document is known
  // without making and reading a link.
  const KIVBaseUnknown_var loaded = Attributes()->GetObject(key_, shape, IN_SESSION);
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
  if (KIVBaseUnknown* const loaded = FindFeature(representation_, shape)) return loaded;
  if (!key_) return nullptr;
  const bool cacheIsOn = KIVCacheSetting::CreateCacheSetting()->GetActivationMode() > 0;
  return Attributes()->GetObject(key_, shape, cacheIsOn ? IN_SESSION : ANYWHERE);
}
