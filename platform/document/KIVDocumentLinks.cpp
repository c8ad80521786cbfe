// A document as the target of links, and as their holder.

#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVStoredLinks.h"

// The adapter through which a document can itself be the target of a link. It holds no data: each
// answer is taken from the document that it extends.
class KIVDocumentLinkable final : public KIVLinkableAdapter {
  KIV_CLASS(KIVDocumentLinkable)

 public:
  KIVUnicodeString GetName(int) override { return Document().displayName(); }

  _SEQUENCE_octet GetName_B(int) override {
    return IsNull() ? _SEQUENCE_octet() : KIVCreateLink(Document().GetDocId());
  }

  // The base class is asked first. When it has no identifier, the storage name in UTF-8 serves as
  // one, and `foreign` stays as the base class left it.
  HRESULT GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) override {
    if (SUCCEEDED(KIVLinkableAdapter::GetIdentifier(identifier, foreign))) return S_OK;
    identifier = KIVBytesOf(Document().StorageName().ToUtf8());
    return IsNull() ? E_FAIL : S_OK;
  }

  KIVDocument* GetDocument() override { return IsNull() ? nullptr : &Document(); }

 private:
  KIVDocument& Document() const { return dynamic_cast<KIVDocument&>(*GetImpl()); }
};

KIV_DEFINE_CLASS(KIVDocumentLinkable, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVILinkableObject, KIVDocumentLinkable)

/// One element of KIVIExternalLinks::ListLinks.
class KIVDocumentLink final : public KIVIExternalLink {
  KIV_CLASS(KIVDocumentLink)

 public:
  explicit KIVDocumentLink(KIVDocumentName name) : m_name(std::move(name)) {}

  // The document is looked up by name at each call, not kept as a pointer. So a link that was
  // listed earlier gives null once its document has closed, and finds it again after a reopen.
  KIVBaseUnknown_var GetPointedObject() override { return m_name.InSession(); }

  HRESULT GetLinkType(KIVUnicodeString& type) override {
    type = "DocumentLink";
    return S_OK;
  }

  HRESULT GetLinkState(int& state) override {
    state = m_name.InSession() != nullptr;
    return S_OK;
  }

 private:
  KIVDocumentName m_name;
};

KIV_DEFINE_CLASS(KIVDocumentLink, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIExternalLink, KIVDocumentLink)

class KIVDocumentLinks final : public KIVIPointedSymbols, public KIVIExternalLinks {
  KIV_CLASS(KIVDocumentLinks)

 public:
  // Duplicates are removed from a list of its own, so what the caller already has in `ids` is kept
  // as it is.
  HRESULT ListPointedDocuments(int, KIVListValKIVBaseUnknown_var& ids) override {
    if (IsNull()) return E_FAIL;
    KIVListValKIVBaseUnknown_var found;
    for (const KIVPointedDocument* const entry : LinkedEntries()) found.Append(&entry->Id());
    found.RemoveDuplicates();
    ids.Append(found);
    return S_OK;
  }

  int GetLinkCount(KIVIDocId* id) override {
    int count = 0;
    for (const KIVPointedDocument* const entry : EntriesOf(id)) count += entry->LinkCount();
    return count;
  }

  HRESULT ReplacePointedDocument(KIVIDocId* oldId, KIVIDocId* newId) override {
    if (!oldId || !newId) return E_INVALIDARG;
    // Collected before the replacement is looked up, so an empty result fails without touching the
    // table of pointed documents.
    const std::vector<KIVPointedDocument*> entries = EntriesOf(oldId);
    if (entries.empty()) return E_FAIL;

    KIVDocumentState& state = State();
    KIVPointedDocument& replacement = state.pointed.For(KIVDocumentName::Of(*newId));
    replacement.ForgetFailure();
    for (KIVPointedDocument* const entry : entries) {
      // Both identifiers may lead to the same entry. Then nothing is redirected, and the document
      // does not count as changed.
      if (entry == &replacement) continue;
      state.store.RedirectLinks(entry, &replacement);
      state.MarkChanged();
    }
    state.store.BindLinks(&replacement);
    return S_OK;
  }

  // The caller gets a list made with new, which nothing here keeps; after a failure it gets null.
  HRESULT ListLinks(KIVListValKIVBaseUnknown_var*& links) override {
    links = nullptr;
    if (IsNull()) return E_FAIL;
    links = new KIVListValKIVBaseUnknown_var;
    for (const KIVPointedDocument* const entry : LinkedEntries()) {
      links->Append(KIVNew<KIVDocumentLink>(entry->Name()));
    }
    return S_OK;
  }

 private:
  KIVDocumentState& State() const { return dynamic_cast<KIVDocument&>(*GetImpl()).State(); }

  std::vector<KIVPointedDocument*> LinkedEntries() const {
    std::vector<KIVPointedDocument*> entries;
    if (IsNull()) return entries;
    for (KIVPointedDocument& entry : State().pointed) {
      // Entries whose last link is gone are passed over, and so is the entry that stands for the
      // holder itself.
      if (entry.LinkCount() > 0 && !entry.IsHolder()) entries.push_back(&entry);
    }
    return entries;
  }

  // Identifiers are compared by address, not by text. Several entries may share one identifier,
  // hence a vector: with entries of 3 and 2 links, GetLinkCount gives 5.
  std::vector<KIVPointedDocument*> EntriesOf(const KIVIDocId* id) const {
    const KIVDocId* const wanted = KIVDocId::Of(id);
    std::vector<KIVPointedDocument*> entries = LinkedEntries();
    std::erase_if(entries, [&](const KIVPointedDocument* entry) { return &entry->Id() != wanted; });
    return entries;
  }
};

KIV_DEFINE_CLASS(KIVDocumentLinks, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIPointedSymbols, KIVDocumentLinks)
KIV_TIE(KIVIExternalLinks, KIVDocumentLinks)
