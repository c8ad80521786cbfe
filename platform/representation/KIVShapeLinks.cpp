#include "platform/representation/KIVShapeLinks.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVVirtualRep, KIVBaseUnknown, KIVImplementation)

namespace {

/// Null when it has no such attribute. All representations of a session mostly share the key.
KIVISpecAttrKey* ShapesKeyOf(KIVISpecAttrAccess& representation) {
  struct Latest {
    KIVISpecAttrKey* key = nullptr;
  };
  KIVISpecAttrKey*& key = KIVSessionState<Latest>().key;
  if (!key || !representation.HasAttribute(key)) key = representation.GetAttrKey("_Shapes");
  return key;
}

}  // namespace

KIVVirtualRep::KIVVirtualRep(KIVBaseUnknown* product) {
  // The link that matters is the first one that cannot be followed.
  const KIVNoLoadScope noLoad;
  for (KIVISpecObject_var feature(product); feature; feature = feature->GetReference()) {
    if (_SEQUENCE_octet link; SUCCEEDED(feature->GetSequenceReference(link))) link_ = link;
  }
}

KIVShapeLinks::KIVShapeLinks(const KIVBaseUnknown* representation)
    : attributes(representation),
      key(attributes ? ShapesKeyOf(*attributes) : nullptr),
      representation_(representation) {}

int KIVShapeLinks::GetCount() const { return attributes ? attributes->GetListSize(key) : 1; }

_SEQUENCE_octet KIVShapeLinks::GetLink(int shape) const {
  if (!Has(shape)) return {};
  return attributes ? attributes->GetLink(key, shape)
                    : KIVVirtualRep_var(representation_)->GetReferenceLink();
}

// Asked for each occurrence that is drawn: a shape in session saves making and reading its link.
KIVDocument* KIVShapeLinks::GetLoadedDocument(int shape) const {
  const KIVBaseUnknown_var loaded =
      attributes ? attributes->GetObject(key, shape, IN_SESSION) : nullptr;
  if (KIVDocument* const document = KIVFeatureStore::DocumentOf(loaded)) return document;
  const KIVILinkableObject_var linkable(loaded);
  return linkable ? linkable->GetDocument() : nullptr;
}

KIVIDocId_var KIVShapeLinks::GetDocId(int shape) const {
  if (const KIVDocument* const document = GetLoadedDocument(shape)) return document->GetDocId();
  return KIVCreateDocIdFromNameB(GetLink(shape));
}

KIVDocument* KIVShapeLinks::GetDocument(int shape) const {
  if (KIVDocument* const document = GetLoadedDocument(shape)) return document;
  return KIVDocumentServices::GetDocumentInSession(KIVCreateDocIdFromNameB(GetLink(shape)).Get());
}

KIVBaseUnknown_var KIVShapeLinks::GetShape(int shape) const {
  if (!attributes) return nullptr;
  const bool cacheIsOn = KIVCacheSetting::CreateCacheSetting()->GetActivationMode() > 0;
  return attributes->GetObject(key, shape, cacheIsOn ? IN_SESSION : ANYWHERE);
}
