/*
 * Gives the parts of KIVILinkableObject that need no knowledge of the object's kind. Inverse links
 * live in a data extension of the component, so adapters that come and go for the same component
 * see one list. Identifier, time stamp and naming context are fetched from the component or its
 * document at each call, and the questions about areas get fixed, empty answers.
 */
#include "platform/document/KIVLinkableAdapter.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVINamingContext.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/system/KIVTime.h"
#include "platform/system/KIVUuid.h"

/// The inverse links of one component; made when the first one is added.
KIV_INTERFACE(KIVIInverseLinks, "")
class KIVIInverseLinks : public virtual KIVBaseUnknown {
 public:
  virtual KIVListValKIVBaseUnknown_var& Sources() = 0;
};

class KIVInverseLinks final : public KIVIInverseLinks {
  KIV_CLASS(KIVInverseLinks)

 public:
  KIVListValKIVBaseUnknown_var& Sources() override { return m_sources; }

  // The list holds handles, so two components that name each other would keep each other in memory
  // if it were not emptied here.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) m_sources.RemoveAll();
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  KIVListValKIVBaseUnknown_var m_sources;
};

// A component that is none of these kinds gets no such extension, and AddInverseLink then keeps
// nothing.
KIV_DEFINE_CLASS(KIVInverseLinks, KIVBaseUnknown, KIVDataExtension, "KIVSpecObject", "KIVContainer",
                 "KIVDocument", "KIVDrawableRoot")
KIV_TIE(KIVIInverseLinks, KIVInverseLinks)

void KIVLinkableAdapter::AddInverseLink(KIVBaseUnknown* source) {
  if (!source || IsNull()) return;
  const KIVIInverseLinks_var links(this);
  if (links && !links->Sources().Locate(source)) links->Sources().Append(source);
}

void KIVLinkableAdapter::RemoveInverseLink(KIVBaseUnknown* source) {
  // Existing makes no extension, so a removal or a question leaves a component without inverse
  // links as it was.
  if (const auto links = KIVIInverseLinks_var::Existing(this)) links->Sources().RemoveValue(source);
}

KIVListValKIVBaseUnknown_var* KIVLinkableAdapter::GetInverseLinks() {
  KIVListValKIVBaseUnknown_var live;
  if (const auto links = KIVIInverseLinks_var::Existing(this)) {
    for (const KIVBaseUnknown_var& source : links->Sources()) {
      // Sources that have become null objects stay in the stored list and are only left out of the
      // copy. With three sources, one of them null, the caller gets two; with none left, a null
      // pointer.
      if (!source->IsNull()) live.Append(source);
    }
  }
  return live.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(live));
}

KIVINamingContext* KIVLinkableAdapter::GetNamingContext(const char*) {
  return KIVINamingContext_var(this).Detach();
}

HRESULT KIVLinkableAdapter::GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) {
  // Both results are set before the first check, so a failure leaves an empty identifier and 0.
  identifier = {};
  foreign = 0;
  const KIVIUuid_var source(GetImpl());
  KIVUuid uuid = KIVUuid::Nil();
  if (IsNull() || !source || FAILED(source->GetUuid(uuid))) return E_FAIL;
  identifier.Append(uuid.GetBytes(), KIVUuid::kSize);
  return S_OK;
}

_SEQUENCE_octet KIVLinkableAdapter::GetLastModificationId() {
  // Objects of one document share this value, unless a derived class answers more finely, as
  // KIVLinkablePDMAdapter does.
  const KIVDocument* const document = GetDocument();
  KIVTime time(0);
  if (!document || FAILED(document->GetTimeStamp(time))) return {};
  return KIVBytesOf(std::to_string(time.GetTimeInSeconds()));
}

HRESULT KIVLinkableAdapter::ExternalBindPointedObjects(const _SEQUENCE_octet& name,
                                                       const KIVBindParameters& parameters) {
  // The handle lets go of the bound object at return; the caller learns only whether the name
  // could be bound.
  KIVBaseUnknown_var bound;
  return KIVBindInterface(name, "KIVILinkableObject", parameters, bound);
}

_SEQUENCE_octet KIVLinkableAdapter::GetSymbolicLink() {
  return IsAKindOf("KIVGeometry") ? KIVBytesOf(GetName(0).ToUtf8()) : _SEQUENCE_octet();
}

_SEQUENCE_octet KIVLinkableAdapter::GetLocatorType() { return {}; }
_SEQUENCE_octet KIVLinkableAdapter::GetAdditionalInfos() { return {}; }
int KIVLinkableAdapter::IsAFilledArea(const KIVUnicodeString&) { return 0; }
KIVUnicodeString KIVLinkableAdapter::GetStoredName(const KIVUnicodeString&) { return {}; }

int KIVLinkableAdapter::ListSupportedAreasIdentifier(KIVListValKIVUnicodeString&, int& flag) {
  flag = 0;
  return 0;
}

HRESULT KIVLinkableAdapter::FillArea(const KIVUnicodeString&, const _SEQUENCE_octet&, int) {
  return E_FAIL;
}
