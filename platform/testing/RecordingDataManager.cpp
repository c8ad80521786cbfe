/*
 * Connects the one RecordingDataManager that may exist with extensions of documents and features.
 * The pointer `current` is the link: the conditions of the ties look at it, so the interfaces are
 * offered only while a recorder lives. What the extensions are told goes into its entries or its
 * table of modes.
 */
#include "platform/testing/RecordingDataManager.h"

#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVISpecObject.h"

namespace {

RecordingDataManager* current = nullptr;

int IsRecording(KIVBaseUnknown*) { return current != nullptr; }

int HasPersistency(KIVBaseUnknown* document) {
  // A test has to enter a mode for a document before that document offers KIVIPDMPersistency.
  return current && current->persistencyModes.contains(document);
}

}  // namespace

RecordingDataManager::RecordingDataManager() {
  // With two recorders, the end of either would clear `current` for both.
  KIV_ASSERT(!current);
  current = this;
}

RecordingDataManager::~RecordingDataManager() { current = nullptr; }

RecordingDataManager* RecordingDataManager::Current() { return current; }

std::vector<std::string> RecordingDataManager::TakeLines() {
  std::vector<std::string> lines;
  for (const Entry& entry : Take()) {
    KIVUnicodeString line = entry.operation;
    if (entry.operation == "modification") line += " " + std::to_string(entry.kind);
    if (const KIVISpecObject_var feature(entry.object); feature) line += " " + feature->GetName();
    if (!entry.text.IsEmpty()) line += " " + entry.text;
    lines.emplace_back(line.ToUtf8());
  }
  return lines;
}

class RecordedDocument final : public KIVIPDMLog1, public KIVIPDMPersistency {
  KIV_CLASS(RecordedDocument)

 public:
  void LogCreation(KIVBaseUnknown* implementation, int) override {
    if (current) current->Record({"creation", this, implementation});
  }

  HRESULT SetPersistencyMode(int mode) override {
    // Checked again here, as a handle obtained earlier may outlive the recorder.
    if (!current) return E_FAIL;
    // May throw, and so comes before the change: a failed call leaves the mode as it was.
    current->Ask();
    current->persistencyModes[this] = mode;
    return S_OK;
  }

  HRESULT GetPersistencyMode(int& mode) override {
    if (!current) return E_FAIL;
    current->Ask();
    mode = current->persistencyModes[this];
    return S_OK;
  }
};

KIV_DEFINE_CLASS(RecordedDocument, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE_IF(KIVIPDMLog1, RecordedDocument, IsRecording)
KIV_TIE_IF(KIVIPDMPersistency, RecordedDocument, HasPersistency)

class RecordedFeature final : public KIVIPDMLoggable {
  KIV_CLASS(RecordedFeature)

 public:
  int IsLoggable() override { return 1; }
};

KIV_DEFINE_CLASS(RecordedFeature, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE_IF(KIVIPDMLoggable, RecordedFeature, IsRecording)
