/*
 * Names the session's callbacks, makes the one KIVSession and extends it with two logs of errors.
 * Both logs count positions from 1, and both know a message by its text. They differ on repeats:
 * KIVSessionReporter stores each report and leaves it to the caller to ask IsReported first, while
 * KIVSessionSaveLoadErrors drops the repeat itself.
 */
#include "platform/document/KIVSession.h"

#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"

const char* const KIVSession::START_OPEN = "KIVSessionStartOpen";
const char* const KIVSession::END_OPEN = "KIVSessionEndOpen";
const char* const KIVSession::FIRST_EDIT = "KIVSessionFirstEdit";
const char* const KIVSession::UNLOAD = "KIVSessionUnload";

KIV_DEFINE_CLASS(KIVSession, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVEndOpenNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVBeginDocUnloadNotif, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVEndDocUnloadNotif, KIVNotification, KIVImplementation)

KIVSession* KIVSession::GetPtrSession() {
  struct TheSession {
    KIVSession_var session = KIVNew<KIVSession>();
  };
  return KIVSessionState<TheSession>().session;
}

KIVListPtrKIVDocument KIVSession::GetDocuments() const {
  const std::vector<KIVDocument*>& open = KIVDocumentTable::Get().Documents();
  // The caller gets a list of its own, which stays as it is when documents open or close later.
  KIVListPtrKIVDocument documents(static_cast<int>(open.size()));
  for (KIVDocument* const document : open) documents.Append(document);
  return documents;
}

KIVBeginDocUnloadNotif::KIVBeginDocUnloadNotif(const KIVListPtrKIVDocument& documents) {
  for (KIVDocument* const document : documents) m_documents.Insert(document);
}

class KIVSessionReporter final : public KIVIReporter {
  KIV_CLASS(KIVSessionReporter)

 public:
  int IsReported(const KIVUnicodeString& message) override { return m_messages.contains(message); }

  HRESULT Report(const KIVUnicodeString& name, KIVError* error) override {
    if (!error) return E_INVALIDARG;
    m_reports.push_back({name, error});
    // A text that is reported twice is in this set once but in m_reports twice.
    m_messages.insert(error->GetNLSMessage());
    return S_OK;
  }

  int GetCount() override { return static_cast<int>(m_reports.size()); }

  KIVError* GetError(int position) override {
    return Has(position) ? m_reports[position - 1].error.Get() : nullptr;
  }

  KIVUnicodeString GetName(int position) override {
    return Has(position) ? m_reports[position - 1].name : KIVUnicodeString();
  }

  void Clear() override {
    m_reports.clear();
    m_messages.clear();
  }

 private:
  struct Entry {
    KIVUnicodeString name;
    KIVError_var error;
  };

  // Guards the shift to a vector index: with two reports, positions 1 and 2 become indexes 0 and
  // 1, while 0 and 3 are refused.
  bool Has(int position) { return position >= 1 && position <= GetCount(); }

  std::vector<Entry> m_reports;
  std::unordered_set<KIVUnicodeString> m_messages;
};

KIV_DEFINE_CLASS(KIVSessionReporter, KIVBaseUnknown, KIVDataExtension, "KIVSession")
KIV_TIE(KIVIReporter, KIVSessionReporter)

class KIVSessionSaveLoadErrors final : public KIVISaveLoadError {
  KIV_CLASS(KIVSessionSaveLoadErrors)

 public:
  void AddError(KIVError* error) override {
    // The insertion fails for a text that is already known, so the first error with that text
    // stays and later ones are dropped.
    if (error && m_messages.insert(error->GetNLSMessage()).second) m_errors.Append(error);
  }

  int GetCount() override { return m_errors.Size(); }

  KIVError* GetError(int position) override {
    // Unlike the vector above, this list is itself indexed from 1, so the position needs no shift.
    return position >= 1 && position <= GetCount() ? m_errors[position].Get() : nullptr;
  }

  void Clear() override {
    m_errors.RemoveAll();
    // Must be emptied along with the list: a text left here would keep a later error with the same
    // message out.
    m_messages.clear();
  }

 private:
  KIVListValKIVError_var m_errors;
  std::unordered_set<KIVUnicodeString> m_messages;
};

KIV_DEFINE_CLASS(KIVSessionSaveLoadErrors, KIVBaseUnknown, KIVDataExtension, "KIVSession")
KIV_TIE(KIVISaveLoadError, KIVSessionSaveLoadErrors)
