/*
 * Collects the documents and objects that go with a product document into two lists and hands them
 * out by index. Compute fills both lists anew, and the getters only read them, so they fail until
 * a Compute has succeeded. The members in the root container offer the same interface, so each is
 * computed first and then asked for what it reports. When the component goes away, the lists are
 * emptied.
 */
#include <algorithm>
#include <optional>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVInit.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVTime.h"
#include "product/documents/PrdDocumentConditions.h"

/// The documents that are saved with a product document into data management. First come those that
/// the applications in its root container report, then the others that data management knows.
class KIVProductPDMDocIntegration1Ext final : public KIVIPDMDocumentIntegration1 {
  KIV_CLASS(KIVProductPDMDocIntegration1Ext)

 public:
  HRESULT Compute() override {
    // Clearing first means that a failed Compute leaves empty lists and m_isReady false, not the
    // answers of an earlier run.
    Reset();
    const auto services = KIVInstantiate<KIVIPDMServices>("PDMServices");
    KIVDocument* const document = dynamic_cast<KIVDocument*>(GetImpl());
    if (!services || !document) return E_FAIL;
    KIVListValKIVBaseUnknown_var managed;
    if (const HRESULT result = services->ListDocuments(document, managed, "allpdm");
        FAILED(result)) {
      return result;
    }

    const KIVInit_var init(this);
    const KIVIContainer_var container = init ? init->GetRootContainer("KIVIContainer") : nullptr;
    if (!container) return E_FAIL;
    for (const KIVIPDMDocumentIntegration1_var member :
         container->ListMembersHere("KIVIPDMDocumentIntegration1")) {
      // A member that cannot compute is left out, and the others still count.
      if (!member || FAILED(member->Compute())) continue;
      AddObjectsOf(member);
      AddDocumentsOf(member);
    }

    // Fixes the range to compare with, since m_documents grows in the loop. Each managed id is
    // checked against the reported documents, not against the ids added here. With 2 reported and
    // 3 managed documents, one of them in both lists, the result has 4 entries.
    const std::size_t reported = m_documents.size();
    for (const KIVIDocId_var id : managed) {
      const auto isSame = [&](const Document& other) {
        // The first comparison also covers two null ids, so AreSame is asked only when both are
        // set.
        return id == other.id || (id && other.id && SUCCEEDED(services->AreSame(id, other.id)));
      };
      if (std::none_of(m_documents.begin(), m_documents.begin() + reported, isSame)) {
        // Such an entry has no name and no time, so GetDocument gives an empty name for it and
        // GetDocumentTime answers E_FAIL.
        m_documents.push_back({.id = id});
      }
    }
    m_isReady = true;
    return S_OK;
  }

  HRESULT GetDocumentCount(int& count) override { return Count(m_documents, count); }

  HRESULT GetDocument(int index, KIVUnicodeString& name, KIVIDocId*& id) override {
    id = nullptr;
    if (!m_isReady) return E_FAIL;
    if (!Has(m_documents, index)) return E_INVALIDARG;
    name = m_documents[index].name;
    // Detaches a copy of the smart pointer, so the caller gets a reference of its own to release
    // and the entry keeps its own.
    id = KIVIDocId_var(m_documents[index].id).Detach();
    return id ? S_OK : E_FAIL;
  }

  HRESULT GetDocumentTime(int index, KIVTime& time) override {
    if (!m_isReady) return E_FAIL;
    if (!Has(m_documents, index)) return E_INVALIDARG;
    if (!m_documents[index].time) return E_FAIL;
    time = *m_documents[index].time;
    return S_OK;
  }

  HRESULT GetObjectCount(int& count) override { return Count(m_objects, count); }

  HRESULT GetObject(int index, KIVUnicodeString& name, KIVBaseUnknown*& object) override {
    object = nullptr;
    if (!Has(m_objects, index)) return E_INVALIDARG;
    if (!m_isReady) return E_FAIL;
    name = m_objects[index].name;
    object = KIVBaseUnknown_var(m_objects[index].object).Detach();
    return object ? S_OK : E_FAIL;
  }

  // The objects in m_objects can keep this document in memory, so they are released when it closes.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) Reset();
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  struct Document {
    KIVIDocId_var id{};
    KIVUnicodeString name{};
    std::optional<KIVTime> time{};
  };
  struct Object {
    KIVBaseUnknown_var object;
    KIVUnicodeString name;
  };

  template <class Entry>
  static bool Has(const std::vector<Entry>& entries, int index) {
    // The index comes from the caller, so its sign is tested too: with 3 entries, 0 to 2 pass,
    // while -1 and 3 do not.
    return index >= 0 && index < static_cast<int>(entries.size());
  }

  template <class Entry>
  HRESULT Count(const std::vector<Entry>& entries, int& count) const {
    count = m_isReady ? static_cast<int>(entries.size()) : 0;
    return m_isReady ? S_OK : E_FAIL;
  }

  void Reset() {
    m_documents.clear();
    m_objects.clear();
    m_isReady = false;
  }

  void AddObjectsOf(const KIVIPDMDocumentIntegration1_var& member) {
    int count = 0;
    if (FAILED(member->GetObjectCount(count))) return;
    for (int i = 0; i < count; ++i) {
      Object entry;
      // An object that cannot be fetched is skipped, so positions in m_objects can differ from
      // those in the member.
      if (SUCCEEDED(member->GetObject(i, entry.name, entry.object.Out())))
        m_objects.push_back(entry);
    }
  }

  void AddDocumentsOf(const KIVIPDMDocumentIntegration1_var& member) {
    int count = 0;
    if (FAILED(member->GetDocumentCount(count))) return;
    for (int i = 0; i < count; ++i) {
      Document entry;
      if (FAILED(member->GetDocument(i, entry.name, entry.id.Out()))) continue;
      // A missing time does not drop the document.
      if (KIVTime time; SUCCEEDED(member->GetDocumentTime(i, time))) entry.time = time;
      m_documents.push_back(entry);
    }
  }

  std::vector<Document> m_documents;
  std::vector<Object> m_objects;
  bool m_isReady = false;
};

// The condition of the tie below: the extension offers the interface only when this environment
// variable is set.
int KIVProductPDMDocIntegration1PreCond(KIVBaseUnknown* object) {
  return object && KIVIsEnvSet("CrossDocLink");
}

KIV_DEFINE_CLASS(KIVProductPDMDocIntegration1Ext, KIVBaseUnknown, KIVDataExtension, "KIVProduct")
KIV_TIE_IF(KIVIPDMDocumentIntegration1, KIVProductPDMDocIntegration1Ext,
           KIVProductPDMDocIntegration1PreCond)
