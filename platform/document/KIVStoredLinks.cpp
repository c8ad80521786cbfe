/*
 * Makes, changes, compares and follows stored links. A change decodes the bytes into a
 * KIVLinkName, alters that and encodes it again. KIVBindInterface follows a link: it gets the
 * document, then the object in its store if the link names one, then goes down one element at a
 * time with FindBelow. KIVLastingLink puts the latest path of its document into the link before it
 * takes the same way.
 */
#include "platform/document/KIVStoredLinks.h"

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVINamingContext.h"
#include "platform/feature/KIVOsmSUHandler.h"

namespace {

KIVDocument* FindDocument(const KIVDocumentName& name, KIVFlavorParam flavor) {
  // These two flavors give null even for an open document. For the others an open document is
  // taken first, so MayLoad decides only about loading.
  if (flavor == DONT_BIND || flavor == DONT_SOLVE) return nullptr;
  if (KIVDocument* const open = name.InSession()) return open;
  if (!name.MayLoad(flavor)) return nullptr;
  const KIVDocumentName::Place found = name.Find("");
  // Comes before the test for an empty path, so that a search without result is told too.
  name.Tell(found, "");
  if (found.path.IsEmpty()) return nullptr;
  // The search may end at another path than the one in the name, and the document there may
  // already be open; then that one is used.
  KIVDocument* const open = KIVDocumentTable::Get().Find(found.path, false);
  return open ? open : KIVOpenForLink(found.path, name.type);
}

/// The object that `element` names below `object`. Below a document, that is a container of this
/// name, or else what the KIVINamingContext of its first root finds.
KIVBaseUnknown_var FindBelow(KIVBaseUnknown_var object, const KIVString& element,
                             const KIVBindParameters& parameters, const char* interfaceName) {
  if (const KIVDocument_var document = object) {
    if (KIVContainer* const container = document->State().FindContainer(element)) return container;
    object = KIVIDocRoots_var(document)->GiveFirstDocRoot();
  }
  const KIVINamingContext_var context(object);
  return context ? context->GetObject_B(KIVBytesOf(element), parameters, interfaceName) : nullptr;
}

/// The start-up that a link into a catalog names. A catalog is no document of the session, so the
/// file name alone tells which one it is.
KIVBaseUnknown_var FindStartUp(const KIVLinkName& link) {
  if (link.elements.size() != 1) return nullptr;
  return KIVOsmSUHandler(link.elements[0], "", KIVDocId::FileOf(link.document.path)).RetrieveSU();
}

KIVDocId& IdOf(const KIVLinkName& link) {
  return KIVDocId::ForName(link.document.path, link.document.type);
}

}  // namespace

_SEQUENCE_octet KIVCreateLink(KIVIDocId* document) {
  return document ? KIVLinkName{KIVDocumentName::Of(*document)}.Encode() : _SEQUENCE_octet();
}

_SEQUENCE_octet KIVAppendName_B(const _SEQUENCE_octet& link, const char* element) {
  std::optional<KIVLinkName> name = KIVLinkName::Decode(link);
  if (!name || !element) return {};
  name->elements.push_back(element);
  return name->Encode();
}

KIVIDocId_var KIVCreateDocIdFromNameB(const _SEQUENCE_octet& link) {
  const std::optional<KIVLinkName> name = KIVLinkName::Decode(link);
  return name ? &IdOf(*name) : nullptr;
}

HRESULT KIVReplaceDocInfo(_SEQUENCE_octet& link, const _SEQUENCE_octet& old, KIVIDocId* document) {
  // The old link is decoded before the new one is written, so both arguments may be the same
  // sequence. Only the document is exchanged; object and elements stay.
  std::optional<KIVLinkName> name = KIVLinkName::Decode(old);
  if (!name || !document) return E_INVALIDARG;
  name->document = KIVDocumentName::Of(*document);
  link = name->Encode();
  return S_OK;
}

HRESULT KIVCompareName_B(const _SEQUENCE_octet& a, const _SEQUENCE_octet& b, int& equal) {
  equal = 0;
  const std::optional<KIVLinkName> first = KIVLinkName::Decode(a), second = KIVLinkName::Decode(b);
  if (!first || !second) return E_INVALIDARG;
  // IdOf looks at path and type only, so the UUID is compared separately. Comparing addresses
  // relies on KIVDocId::ForName giving the same object for the same document.
  equal = first->object == second->object && first->elements == second->elements &&
          first->document.Fits(second->document.uuid) && &IdOf(*first) == &IdOf(*second);
  return S_OK;
}

bool KIVMayFileLeadTo(const KIVListPtrKIVDocument& documents, const KIVUnicodeString& path) {
  KIVDocumentFileHeader header;
  if (FAILED(KIVDocumentFile::ReadHeader(path, header))) return false;
  // Any type but KIVPart gives true without a look at the list. For a part the UUIDs decide, not
  // the paths.
  return header.type != "KIVPart" || std::ranges::any_of(documents, [&](KIVDocument* document) {
           return std::ranges::count(header.pointed, document->State().uuid) > 0;
         });
}

HRESULT KIVBindInterface(const _SEQUENCE_octet& link, const char* interfaceName,
                         const KIVBindParameters& parameters, KIVBaseUnknown_var& object) {
  object = nullptr;
  const std::optional<KIVLinkName> name = KIVLinkName::Decode(link);
  if (name && name->document.type == "feat") {
    object = FindStartUp(*name);
    return object ? S_OK : E_FAIL;
  }
  KIVDocument* const document =
      name ? FindDocument(name->document, parameters.GetFlavor()) : nullptr;
  if (!document) return E_FAIL;

  const char* const wanted = interfaceName ? interfaceName : "KIVBaseUnknown";
  KIVBaseUnknown_var found = document;
  if (!name->object.empty())
    found = document->State().store.Find(name->object, parameters.GetFlavor());
  for (const KIVString& element : name->elements) {
    // Compares addresses, so two elements with equal names are still told apart. With elements A
    // and B, A is asked for as a KIVINamingContext, so that B can be looked up in it, and B as the
    // wanted interface.
    const bool isLast = &element == &name->elements.back();
    found = FindBelow(found, element, parameters, isLast ? wanted : "KIVINamingContext");
  }
  // Only a walk that ended at the document itself falls back to the first root. An empty result
  // differs from the document, which is not null here, and so is not dereferenced.
  if (found == document && !found->Answers(wanted)) {
    found = KIVIDocRoots_var(document)->GiveFirstDocRoot();
  }
  // FindBelow returns a container of a document without asking for its interface, so the test is
  // needed here.
  if (!found || !found->Answers(wanted)) return E_FAIL;
  object = found;
  return S_OK;
}

// The id is made from the member, as the parameter has been moved from; m_link must therefore stay
// declared before m_document.
KIVLastingLink::KIVLastingLink(_SEQUENCE_octet link)
    : m_link(std::move(link)), m_document(KIVCreateDocIdFromNameB(m_link)) {}

_SEQUENCE_octet KIVLastingLink::Present() const {
  std::optional<KIVLinkName> link = KIVLinkName::Decode(m_link);
  if (!link) return m_link;
  KIVDocumentName last = link->document;
  last.path = KIVDocumentName::Of(*m_document).path;
  // Say the link was made for a, and the document was saved as b. The result names b when b is
  // open or neither is, and a only when a is open and b is not.
  if (last.InSession() || !link->document.InSession()) link->document = last;
  return link->Encode();
}

KIVBaseUnknown_var KIVLastingLink::Find() const {
  KIVBaseUnknown_var found;
  (void)KIVBindInterface(Present(), "KIVBaseUnknown", IN_SESSION, found);
  // The result code can be dropped, since KIVBindInterface empties the handle first and a failure
  // leaves it empty.
  return found;
}
