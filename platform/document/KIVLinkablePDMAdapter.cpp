// The interfaces of this library that every feature answers.

#include "platform/document/KIVLinkablePDMAdapter.h"

#include "platform/document/KIVDocumentName.h"
#include "platform/document/KIVEOsmNamingContext.h"
#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecObject.h"

KIV_DEFINE_CLASS(KIVLinkablePDMAdapter, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE(KIVILinkableObject, KIVLinkablePDMAdapter)

KIVUnicodeString KIVLinkablePDMAdapter::GetName(int) { return KIVISpecObject_var(this)->GetName(); }

_SEQUENCE_octet KIVLinkablePDMAdapter::GetName_B(int) {
  // The qualified call is not virtual: the link is built from the document of the feature's store,
  // even if a derived class overrides GetDocument.
  KIVDocument* const document = KIVLinkablePDMAdapter::GetDocument();
  if (!document || IsNull()) return {};
  return KIVLinkName{KIVDocumentName::Of(*document), KIVFeatureStore::AddressOf(GetImpl())}
      .Encode();
}

KIVDocument* KIVLinkablePDMAdapter::GetDocument() { return KIVFeatureStore::DocumentOf(GetImpl()); }

_SEQUENCE_octet KIVLinkablePDMAdapter::GetLastModificationId() {
  // Comes before the stamps are read, since a null feature has none to give.
  if (IsNull()) return {};
  const KIVISpecObject_var feature(this);
  // The colon keeps the two numbers apart: stamps 1 and 23 give "1:23", 12 and 3 give "12:3".
  // Without it both would read "123".
  return KIVBytesOf(std::to_string(feature->GetTimeStamp()) + ":" +
                    std::to_string(feature->GetUpdateStamp()));
}

KIV_DEFINE_CLASS(KIVEOsmNamingContext, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE(KIVINamingContext, KIVEOsmNamingContext)

KIVBaseUnknown_var KIVEOsmNamingContext::GetObject_B(const _SEQUENCE_octet&,
                                                     const KIVBindParameters&, const char*) {
  // A feature has a naming context, so GetNamingContext succeeds, but a search through it ends
  // empty for every name.
  return nullptr;
}

// Stores nothing itself: the alias is the display name of the feature, so a change of either shows
// in the other.
class KIVFeatureAlias final : public KIVIAlias {
  KIV_CLASS(KIVFeatureAlias)

 public:
  void SetAlias(const KIVUnicodeString& alias) override {
    KIVISpecObject_var(this)->SetDisplayName(alias);
  }

  KIVUnicodeString GetAlias() override { return KIVISpecObject_var(this)->GetDisplayName(); }
};

KIV_DEFINE_CLASS(KIVFeatureAlias, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE(KIVIAlias, KIVFeatureAlias)
