#include "product/naming/PrdFormerNames.h"

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVIPrdFormerNames.h"
#include "product/naming/PrdSpelledNames.h"

namespace {

struct LatestRename {
  KIVBaseUnknown_var object;
  KIVUnicodeString before;  ///< As paths wrote it.
};

/// Undo record of a rename. The document can be saved before the undo, which then gives the object
/// another name than the file tells.
class NameGivenAgain final : public KIVSpecModification {
 public:
  NameGivenAgain(const KIVIPrdFormerNames_var& names, const KIVBaseUnknown* object,
                 const KIVUnicodeString& before, const KIVUnicodeString& now)
      : m_names(names), m_object(object), m_before(before), m_now(now) {}

  void mRedo(int, KIVSetSpec&) override {
    (void)m_names->Note(m_object, m_before, m_now, m_step);
    // The redo of a new object notes nothing, so it gets its name back here. Once the undo was
    // saved, the file tells that the name means this object.
    const bool isSaved = m_names->CountKnown() != m_known;
    if (m_other.object && !isSaved) m_names->TakeAgain(m_other, m_before);
  }
  void mRefuse(KIVSetSpec&) override {
    m_other = m_names->Note(m_object, m_now, m_before, m_step);
    m_known = m_names->CountKnown();
  }

 private:
  const KIVIPrdFormerNames_var m_names;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_before, m_now;
  const std::uint64_t m_step = KIVSpecCountSteps();
  PrdNameHolder m_other;    ///< Who had the former name until the latest undo.
  std::size_t m_known = 0;  ///< CountKnown after that undo.
};

/// Undo record of a removal.
class NameOfRemoved final : public KIVSpecModification {
 public:
  NameOfRemoved(const KIVIProduct_var& reference, const KIVBaseUnknown* object,
                const KIVUnicodeString& spelled)
      : m_reference(reference), m_object(object), m_spelled(spelled) {}

  void mRedo(int, KIVSetSpec&) override {
    const auto names = KIVIPrdFormerNames_var::Existing(m_reference);
    if (names && m_other.object) names->TakeAgain(m_other, m_spelled);
  }
  void mRefuse(KIVSetSpec&) override {
    const auto names = KIVIPrdFormerNames_var::Existing(m_reference);
    if (names) m_other = names->GiveBack(m_object, m_spelled);
  }

 private:
  const KIVIProduct_var m_reference;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_spelled;
  PrdNameHolder m_other;  ///< Who had the name until the latest undo.
};

}  // namespace

void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name) {
  if (!before.IsEmpty()) KIVSessionState<LatestRename>() = {object, before};
  const KIVDocument* const document = PrdDocumentOf(reference);
  const bool isNew = KIVSpecIsNewInStep(object);
  // As long as the document has no file, a new object matters only when it can get a name that
  // another one has had: an undo after the first save gives that back.
  const bool matters = document && (document->IsSaved() || (!before.IsEmpty() && !isNew) ||
                                    KIVIPrdFormerNames_var::Existing(reference));
  const KIVIPrdFormerNames_var names = matters ? reference : nullptr;
  if (!names) return;
  const KIVUnicodeString former = before.IsEmpty()
                                      ? ""
                                      : names->Spell(object, PrdKeyOfName(kind, before)),
                         now = names->Spell(object, PrdKeyOfName(kind, name), former, isNew);
  if (!before.IsEmpty()) KIVSessionState<LatestRename>().before = PrdNameOfKey(former);
  (void)names->Note(object, former, now, KIVSpecCountSteps());
  // An undo removes an object that was made in this transaction, and a redo only knows its last
  // name.
  if (!before.IsEmpty() && !isNew) {
    PrdRecordForUndo<NameGivenAgain>(reference, names, object, former, now);
  }
}

void PrdNoteRemoval(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& name) {
  PrdRecordForUndo<NameOfRemoved>(reference, reference, object,
                                  PrdKeyOfName(kind, PrdNameInPaths(reference, kind, name)));
}

KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component) {
  const auto& [object, before] = KIVSessionState<LatestRename>();
  return object == component ? before : "";
}

void PrdStoreFormerNames(const KIVDocument* document) {
  std::erase_if(KIVSessionState<PrdNamesToStore>().references,
                [&](const KIVBaseUnknown_var& reference) {
                  // An undo may bring back a removed reference, and the next save stores its names.
                  if (reference->IsNull() || PrdDocumentOf(reference) != document) return false;
                  KIVIPrdFormerNames_var(reference)->Store();
                  return true;
                });
}

void PrdCopyFormerNames(const KIVBaseUnknown_var& reference, const KIVBaseUnknown_var& copy) {
  const KIVIPrdFormerNames_var names = KIVIPrdFormerNames_var::Existing(reference);
  if (!names || !KIVSessionState<PrdNamesToStore>().references.contains(names->GetImpl())) return;
  (void)KIVISpecAttrAccess_var(copy)->SetString(kPrdKeys.ASMPRODUCT_Renames, names->Describe());
}

void PrdKeepNamesOfMoved(const KIVIProduct_var& reference) {
  KIVIPrdFormerNames_var(reference)->SetKnown();
}
