/*
 * Keeps data about copied products and applies it to the pasted ones. OpenCollect puts the former
 * records aside, ExtractApplicativeData adds a record for a source, SetClone ties the clipboard
 * object and later the pasted object to it, and CloseCollect gives up the former records. The
 * paste methods then find the record through the pasted object. The records lie in three Collect
 * objects, one for a format, inside a reference-counted provider that the documents share.
 * TakeBackCollect has to come before the closing, and MoveContextsTo after the pasting.
 */
#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"

#include <deque>
#include <unordered_map>

#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/math/KIVMathTransformation.h"
#include "product/clipboard/PrdCCPChecks.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPInstanceData.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdDocumentProviders.h"

KIV_DEFINE_CLASS(KIVPrdCCPLocalDataProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdCCPProvider, KIVPrdCCPLocalDataProvider)

namespace {

// The order is that of m_collects: CollectOf uses the index of the name, and CloseCollect relies
// on the first two being the standard formats.
constexpr const char* kFormats[] = {kPrdLinkedFormat, kPrdBreakLinkFormat, "KIVSPPPPRCont"};
// Negative modes of CloseCollect. Zero and above close one level.
constexpr int kCloseAllLevels = -1, kCloseStandardFormats = -2;

/// A borrowed pointer: the documents own the provider, and it is deleted with the last of them.
KIVPrdCCPLocalDataProvider* sharedProvider = nullptr;

bool IsCut() { return (KIVCCP_Actor::GetCCPType() & KIVCCPCut) == KIVCCPCut; }

/// The component as the reference of its father stores it. Empty for a product without a father.
KIVIProduct_var ComponentBehind(const KIVIProduct_var& product) {
  // Goes up to the father, over to its reference, and down again to the same component there. A
  // missing step gives an empty result.
  const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
  const KIVIProduct_var reference = father ? father->GetReferenceProduct() : nullptr;
  return reference ? product->FindInstance(reference) : nullptr;
}

}  // namespace

/// One record, with the objects that have stood for its product: the copied one, the one in the
/// clipboard, and the pasted one.
struct KIVPrdCCPLocalDataProvider::Entry {
  KIVPrdCCPRecord record;
  /// The object at each stage of the copy, by StepEnum from StepSource on.
  std::array<KIVBaseUnknown_var, StepPasted + 1> stages;
  // The index of the entry in its deque, which is also the value stored in m_index. It stays right
  // because single entries are not erased.
  std::size_t position = 0;

  /// Whether the record belongs to `object`. Once the clipboard has a clone, the record no longer
  /// belongs to the object that was copied.
  bool Matches(const KIVBaseUnknown* object, StepEnum step) const {
    // Searches from the latest stage back. With a clone in the clipboard, StepAny stops there and
    // the source no longer matches, while StepSource starts below the clipboard stage and still
    // finds it.
    for (int stage = step == StepAny ? StepPasted : step; stage >= StepSource; --stage) {
      if (stages[stage].GetComponent() == object) return true;
      if (stage == StepClipboard && stages[stage]) break;
    }
    return false;
  }
};

/// The records of one format.
class KIVPrdCCPLocalDataProvider::Collect {
 public:
  /// The first record that belongs to `object` at this step of the copy (see Entry::Matches), or
  /// null.
  Entry* LookUpRecord(const KIVBaseUnknown* object, StepEnum step) {
    if (!object || step < StepAny || step > StepPasted) return nullptr;
    // Interface pointers to one object can differ, so objects are compared and indexed by their
    // component.
    const KIVBaseUnknown* const component = object->GetImpl();
    // The size stands for "nothing found". The index returns its matches in no set order, so the
    // lowest position is kept: of positions 7 and 3, the record at 3 wins.
    std::size_t first = m_entries.size();
    for (auto [at, end] = m_index.equal_range(component); at != end; ++at) {
      if (at->second < first && m_entries[at->second].Matches(component, step)) first = at->second;
    }
    return first < m_entries.size() ? &m_entries[first] : nullptr;
  }

  void Add(KIVPrdCCPRecord record, const KIVBaseUnknown* source) {
    // The size is read before the entry is added, so the first record gets position 0.
    SetStage(m_entries.emplace_back(Entry{std::move(record), {}, m_entries.size()}), StepSource,
             source);
  }

  void SetStage(Entry& entry, StepEnum step, const KIVBaseUnknown* object) {
    KIVBaseUnknown_var& stage = entry.stages[step];
    // Removes the row of the object that stood here before. Other records may share that object,
    // so the position is compared too. One row goes at most: if the object also stands at another
    // stage of this entry, that stage keeps its own row.
    for (auto [at, end] = m_index.equal_range(stage.GetComponent()); at != end; ++at) {
      if (at->second != entry.position) continue;
      m_index.erase(at);
      break;
    }
    // A null object clears the stage, and the index gets no row for it.
    stage = object ? object->GetImpl() : nullptr;
    if (stage) m_index.emplace(stage.GetComponent(), entry.position);
  }

  void SetAside() {
    // The rows hold positions in the records that are being put aside, and would point at wrong
    // entries of the new copy.
    m_index.clear();
    m_former = std::exchange(m_entries, {});
  }

  void TakeBack() {
    // What the failed copy has collected is lost here. The index is built anew from the stages,
    // and the positions fit because the entries kept their order.
    m_index.clear();
    m_entries = std::exchange(m_former, {});
    for (std::size_t position = 0; position < m_entries.size(); ++position) {
      for (const KIVBaseUnknown_var& stage : m_entries[position].stages) {
        if (stage) m_index.emplace(stage.GetComponent(), position);
      }
    }
  }

  void DropFormer() { m_former.clear(); }

  // The nesting depth of OpenCollect calls; 0 means closed.
  int openCount = 0;

 private:
  std::deque<Entry> m_entries;  // Records are large, and often thousands.
  std::deque<Entry> m_former;   // The records of the last copy, while a new copy is collected.
  // One object can stand in several records, hence the multimap. A stage and its row must change
  // together, which SetStage takes care of.
  std::unordered_multimap<const KIVBaseUnknown*, std::size_t> m_index;
};

KIVPrdCCPLocalDataProvider::KIVPrdCCPLocalDataProvider() {
  for (auto& collect : m_collects) collect = std::make_unique<Collect>();
}

// Lets the next SharedProvider call create a new provider instead of returning a deleted one.
KIVPrdCCPLocalDataProvider::~KIVPrdCCPLocalDataProvider() { sharedProvider = nullptr; }

HRESULT KIVPrdCCPLocalDataProvider::SharedProvider(KIVPrdCCPLocalDataProvider*& provider) {
  if (sharedProvider) {
    sharedProvider->AddRef();
  } else {
    // No AddRef here: the count with which a new object starts belongs to the caller.
    sharedProvider = new KIVPrdCCPLocalDataProvider();
  }
  provider = sharedProvider;
  return S_OK;
}

KIVPrdCCPLocalDataProvider::Collect* KIVPrdCCPLocalDataProvider::CollectOf(
    const KIVFormat* format) {
  for (std::size_t i = 0; format && i < m_collects.size(); ++i) {
    if (format->IsNamed(kFormats[i])) return m_collects[i].get();
  }
  return nullptr;
}

unsigned char KIVPrdCCPLocalDataProvider::IsCollectOpen(const KIVFormat* format) {
  const Collect* const collect = CollectOf(format);
  return collect && collect->openCount != 0;
}

HRESULT KIVPrdCCPLocalDataProvider::OpenCollect(const KIVFormat* format, int* counter) {
  if (!format) return E_INVALIDARG;
  Collect* const collect = CollectOf(format);
  if (!collect) return S_OK;
  // Only the outermost call puts records aside. A nested one raises the count from 1 to 2 and
  // leaves what has been collected so far.
  if (collect->openCount++ == 0) collect->SetAside();
  if (counter) *counter = collect->openCount;
  return S_OK;
}

HRESULT KIVPrdCCPLocalDataProvider::CloseCollect(const KIVFormat* format, int mode) {
  if (!format) return E_INVALIDARG;
  // Closes the first two formats together, whichever format was passed.
  if (mode == kCloseStandardFormats) {
    m_collects[0]->openCount = m_collects[1]->openCount = 0;
  } else if (Collect* const collect = CollectOf(format)) {
    if (mode == kCloseAllLevels) collect->openCount = 0;
    if (mode >= 0 && collect->openCount > 0) --collect->openCount;
    // Once the outermost level is closed, the former records are gone and can't be taken back.
    if (collect->openCount == 0) collect->DropFormer();
  }
  return S_OK;
}

void KIVPrdCCPLocalDataProvider::TakeBackCollect(const KIVFormat* format) {
  // Works while exactly one level is open. At 2 an outer collect is still running, and its records
  // must not be replaced.
  if (Collect* const collect = CollectOf(format); collect && collect->openCount == 1) {
    collect->TakeBack();
  }
}

HRESULT KIVPrdCCPLocalDataProvider::ExtractApplicativeData(const KIVFormat* format,
                                                           const KIVBaseUnknown* object, int) {
  if (!format || !object) return E_INVALIDARG;
  Collect* const collect = CollectOf(format);
  if (!collect) return S_FALSE;
  // A product that is reached twice keeps its first record, and the second call still succeeds.
  if (collect->LookUpRecord(object, StepSource)) return S_OK;

  KIVPrdCCPRecord record;
  const HRESULT result = record.ProvideRecordData(KIVIProduct_var(object), IsBreakLink(format));
  // A failed record is not stored, so later lookups find nothing rather than half-filled data.
  if (SUCCEEDED(result)) collect->Add(std::move(record), object);
  return result;
}

HRESULT KIVPrdCCPLocalDataProvider::SetClone(const KIVFormat* format, const KIVBaseUnknown* source,
                                             const KIVBaseUnknown* clone, StepEnum step) {
  if (!format || !source || step < StepSource || step > StepPasted) return E_INVALIDARG;
  Collect* const collect = CollectOf(format);
  // StepAny lets the caller name either the copied object or its clipboard clone. Once a clone is
  // set, the copied object no longer matches, so the pasted stage has to be set through the clone.
  Entry* const entry = collect ? collect->LookUpRecord(source, StepAny) : nullptr;
  if (!entry) return S_FALSE;
  const KIVISpecObject_var copy(clone);
  // Limited to a clone at the top of what was cut. A clone with a father lies inside another one
  // and has no place of its own to return to.
  if (step == StepClipboard && copy && !copy->GetFather() && IsCut()) {
    if (const KIVIProduct_var component = ComponentBehind(entry->stages[StepSource])) {
      // Also keeps the assembly in which the user saw the source. Only a paste that duplicates
      // documents does not need it: its new references get all that the user saw there.
      const KIVBaseUnknown_var& source = entry->stages[StepSource];
      // When the component is passed as its own source, KeepPlace stores no showing assembly,
      // because it does so only where the two differ.
      entry->record.KeepPlace(PrdDuplicatesDocuments(format) ? component : KIVIProduct_var(source),
                              component, copy);
    }
  }
  collect->SetStage(*entry, step, clone);
  return S_OK;
}

const KIVPrdCCPRecord& KIVPrdCCPLocalDataProvider::RecordOf(const KIVFormat* format,
                                                            const KIVBaseUnknown* pasted) {
  // Static, because the method returns a reference that must outlive the call.
  static const KIVPrdCCPRecord none{};
  const Entry* const entry = EntryOf(format, pasted);
  return entry ? entry->record : none;
}

HRESULT KIVPrdCCPLocalDataProvider::IsThereARecordForMe(const KIVFormat* format,
                                                        KIVBaseUnknown* object, StepEnum step) {
  if (!format || !object) return E_INVALIDARG;
  return EntryOf(format, object, step) ? S_OK : S_FALSE;
}

void KIVPrdCCPLocalDataProvider::KeepContextsOf(const KIVListValKIVBaseUnknown_var& sources,
                                                const PrdContextsAt::Designs& designs,
                                                const KIVFormat* format) {
  const bool isCut = IsCut();
  // A copy without design contexts leaves nothing to keep. A cut goes on even then, for the sake
  // of the formulas.
  Collect* const collect = designs.IsEmpty() && !isCut ? nullptr : CollectOf(format);
  if (!collect) return;
  std::unordered_map<KIVIProduct_var, std::shared_ptr<const PrdFormulasOver>> formulas;  // by part
  for (const KIVIProduct_var source : sources) {
    const KIVIProduct_var component = ComponentBehind(source);
    Entry* const entry = component ? collect->LookUpRecord(source, StepSource) : nullptr;
    if (!entry) continue;
    // What points into a local reference that goes with its last component needs nothing here
    // (PrdCopyAsNew::Moved).
    if (isCut && !IsLastInstanceOfLocalReference(source)) {
      const KIVIProduct_var part = component->GetReferenceProduct();
      // Shared by part: four cut instances of one part look up its formulas once, and their
      // records hold the same object. MoveContextsTo groups by that object.
      std::shared_ptr<const PrdFormulasOver>& over = formulas[part];
      if (!over) over = std::make_shared<PrdFormulasOver>(part);
      entry->record.KeepFormulas(over);
    }
    entry->record.KeepContexts(component, {component, designs, source, isCut});
  }
}

void KIVPrdCCPLocalDataProvider::MoveContextsTo(const KIVFormat* format,
                                                const KIVListValKIVBaseUnknown_var& pasted,
                                                const KIVIProduct_var& target) {
  struct Moved {
    const KIVPrdCCPRecord* record;
    KIVIProduct_var shown;
    bool isCopy;
  };
  std::vector<Moved> moved;
  // Filled completely before a context is moved, because a product may be designed in the context
  // of one that comes later in the list.
  PrdSuccessors successors;
  std::unordered_map<const PrdFormulasOver*, KIVListValKIVIProduct_var> formulas;
  for (const KIVIProduct_var product : pasted) {
    const Entry* const entry = EntryOf(format, product);
    if (!entry || !entry->record.Component()) continue;
    // Done before the skips below, so a product counts for its formulas even if it has no context
    // to move.
    if (const PrdFormulasOver* const over = entry->record.Formulas())
      formulas[over].Append(product);
    // When the original still exists, only a copy as a new reference has a design context of its
    // own.
    const KIVIProduct_var original = entry->record.OriginalBeside(product);
    // After a cut there is no original, so the product counts as new. A second instance of the
    // same reference does not, and is skipped through the empty `shown`.
    const bool isNew =
        !original || original->GetReferenceProduct() != product->GetReferenceProduct();
    const KIVIProduct_var shown = isNew ? product->FindInstance(target) : nullptr;
    if (!shown) continue;
    successors.emplace(entry->record.Component(), shown);
    // After its document was opened again, the original is another object than Component().
    if (original) successors.emplace(original, shown);
    moved.push_back({&entry->record, shown, original != nullptr});
  }
  // Each shared formula object is moved once, with the products that belong to it.
  for (const auto& [over, products] : formulas) over->MoveTo(products);
  for (const auto& [record, shown, isCopy] : moved) {
    record->MoveContextsTo(shown, successors);
    if (isCopy) PrdFollowCopies(shown, successors);
  }
}

KIVPrdCCPLocalDataProvider::Entry* KIVPrdCCPLocalDataProvider::EntryOf(const KIVFormat* format,
                                                                       const KIVBaseUnknown* object,
                                                                       StepEnum step) {
  Collect* const collect = CollectOf(format);
  return collect ? collect->LookUpRecord(object, step) : nullptr;
}

HRESULT KIVPrdCCPLocalDataProvider::PastePosition(const KIVFormat* format,
                                                  const KIVBaseUnknown* pasted,
                                                  const KIVBaseUnknown* target) {
  if (!format) return E_FAIL;
  const Entry* const entry = EntryOf(format, pasted);
  if (!entry) return S_FALSE;
  // A product that returns to where it was cut keeps the position it has.
  if (entry->record.ComesBackTo(KIVIProduct_var(target))) return S_OK;
  // Data management may forbid the move, and tells the user.
  (void)PrdPlaceAt(KIVMathTransformation(entry->record.Position()), KIVIProduct_var(pasted),
                   KIVIProduct_var(target));
  return S_OK;
}

HRESULT KIVPrdCCPLocalDataProvider::PasteApplicativeData(const KIVFormat* format,
                                                         const KIVBaseUnknown* pasted,
                                                         const KIVBaseUnknown* target) {
  if (!format) return E_FAIL;
  const Entry* const entry = EntryOf(format, pasted);
  if (!entry) return S_FALSE;
  const KIVPrdCCPRecord record = entry->record;  // A reaction to a change may copy something else.
  return record.Apply(entry->stages[StepSource], KIVIProduct_var(pasted), KIVIProduct_var(target));
}

KIVBaseUnknown_var PrdCopyDataProvider() {
  // The variable holds the reference from SharedProvider and hands it on through the result. If
  // nobody keeps that result or another reference, the provider and its records are deleted.
  KIV_var<KIVPrdCCPLocalDataProvider> provider;
  (void)KIVPrdCCPLocalDataProvider::SharedProvider(provider.Out());
  return provider;
}
