#pragma once

// A stored link is a row of bytes that names a document, or an object in one. It may be copied
// freely and kept in attributes and records. Damaged bytes give an empty answer or a failure code,
// never an exception.

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVDocument)

/// A link to the document as a whole; empty for null.
_SEQUENCE_octet KIVCreateLink(KIVIDocId* document);

/// A link to something below the linked object, which that object's KIVINamingContext finds by the
/// name `element`.
_SEQUENCE_octet KIVAppendName_B(const _SEQUENCE_octet& link, const char* element);

/// The document that the link names. Loads nothing.
KIVIDocId_var KIVCreateDocIdFromNameB(const _SEQUENCE_octet& link);

/// Sets `link` to the object in `document` that corresponds to the one that `old` names.
HRESULT KIVReplaceDocInfo(_SEQUENCE_octet& link, const _SEQUENCE_octet& old, KIVIDocId* document);

/// Compares two links: `equal` is 1 when both name the same object of the same document, else 0.
HRESULT KIVCompareName_B(const _SEQUENCE_octet& a, const _SEQUENCE_octet& b, int& equal);

/// The object behind the link, when it answers the interface. For a link to a whole document that
/// is the document or else its first root. E_FAIL and an empty handle are a normal outcome.
HRESULT KIVBindInterface(const _SEQUENCE_octet& link, const char* interfaceName,
                         const KIVBindParameters& parameters, KIVBaseUnknown_var& object);

/// A link that a program keeps for later in the session. It still finds its document when the user
/// has saved that under another name, and closed it, meanwhile.
class KIVLastingLink {
 public:
  KIVLastingLink() = default;
  explicit KIVLastingLink(_SEQUENCE_octet link);

  /// The link, with the last name that the document had in this session. But the user may have
  /// saved the document under that name, closed it, and opened the former file again: then the link
  /// keeps the name that it was made with.
  _SEQUENCE_octet Present() const;
  /// The object that the link leads to, if its document is in session; else empty.
  KIVBaseUnknown_var Find() const;

 private:
  _SEQUENCE_octet m_link;
  KIVIDocId_var m_document;
};

/// Whether an open document has a link to a document that is not open. Constant time.
bool KIVAnyLinkWaits();

/// As KIVAnyLinkWaits, but links to parts do not count, as parts hold no components of other
/// documents.
bool KIVAnyLinkToAssemblyWaits();

/// Asked about a document that is not open, by its path: the open documents that have instances of
/// its features.
KIVListPtrKIVDocument KIVListWaitingFor(const KIVUnicodeString& path);

/// Whether the document of that path, which is not open, may lead to one of `documents`: it is a
/// part with links to one of them, or an assembly, which may have such parts. Loads nothing.
bool KIVMayFileLeadTo(const KIVListPtrKIVDocument& documents, const KIVUnicodeString& path);
