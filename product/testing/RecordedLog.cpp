// While a RecordingDataManager lives, every document has a data-management log (KIVIPDMLog), and
// the manager records what is logged. The class is here because `platform/` doesn't know that
// interface.

#include "platform/testing/RecordingDataManager.h"
#include "product/interfaces/KIVIPDMLog.h"

namespace {

// Serves as the condition of the tie, and again in GetState and SetState, because a caller may
// still hold the interface when the manager is gone. The argument plays no part: the answer is the
// same for every object.
int HasLog(KIVBaseUnknown*) { return RecordingDataManager::Current() != nullptr; }

// The Log methods all end here. Without a manager the entry is dropped and the caller gets E_FAIL.
HRESULT Record(RecordingDataManager::Entry entry) {
  RecordingDataManager* const manager = RecordingDataManager::Current();
  if (!manager) return E_FAIL;
  manager->Record(std::move(entry));
  return S_OK;
}

}  // namespace

class RecordedLog final : public KIVIPDMLog {
  KIV_CLASS(RecordedLog)

 public:
  HRESULT LogCreation(KIVBaseUnknown* object) override {
    return Record({"creation", this, object});
  }

  HRESULT LogModification(KIVBaseUnknown* object, KIVPDMModType type,
                          const KIVUnicodeString& text) override {
    return Record({"modification", this, object, type, text});
  }

  HRESULT LogRemoval(KIVBaseUnknown* object) override { return Record({"removal", this, object}); }

  HRESULT LogReplace(KIVBaseUnknown* identifier, KIVBaseUnknown* object) override {
    // The identifier comes first in the call but last in the entry. The 0 and the empty text only
    // fill the places of type and text before it.
    return Record({"replace", this, object, 0, "", identifier});
  }

  HRESULT LogObject(KIVBaseUnknown* object) override { return Record({"object", this, object}); }

  HRESULT GetState(int& state) override {
    if (!HasLog(this)) return E_FAIL;
    RecordingDataManager::Current()->Ask();
    state = RecordingDataManager::Current()->logStates[this];
    return S_OK;
  }

  // The state is kept in the manager under the address of this extension, not in the extension
  // itself, so it lasts no longer than the manager does.
  HRESULT SetState(int state) override {
    if (!HasLog(this)) return E_FAIL;
    RecordingDataManager::Current()->Ask();
    RecordingDataManager::Current()->logStates[this] = state;
    return S_OK;
  }

  // These answer the same with or without a manager, and leave no entry.
  HRESULT Reserved5() override { return E_NOTIMPL; }
  HRESULT Reserved6() override { return E_NOTIMPL; }
  HRESULT Reserved9() override { return E_NOTIMPL; }
  HRESULT Reserved10() override { return E_NOTIMPL; }
  HRESULT Reserved11() override { return E_NOTIMPL; }
  HRESULT Reserved12() override { return E_NOTIMPL; }
  HRESULT Reserved13() override { return E_NOTIMPL; }
  HRESULT Reserved14() override { return E_NOTIMPL; }
};

KIV_DEFINE_CLASS(RecordedLog, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE_IF(KIVIPDMLog, RecordedLog, HasLog)
