#include "product/naming/PrdFormerNames.h"

#include <map>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecUnrecordedScope.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdNameServers.h"

namespace {

/// The references in which something got a name since they were saved.
struct NamesToStore {
  std::vector<KIVIProduct_var> references;
};

/// As in a path of steps: "Components:Bolt.1".
KIVUnicodeString StepOf(PrdNamed kind, const KIVUnicodeString& name) {
  if (name.IsEmpty()) return name;
  return (kind == PrdNamed::Component ? "Components:" : "Publication:") + name;
}

KIVUnicodeString NameIn(const KIVUnicodeString& step) {
  return KIVUnicodeString(step.View().substr(step.View().find(u':') + 1));
}

KIVUnicodeString PresentStepOf(const KIVBaseUnknown_var& object) {
  if (const KIVIProduct_var component = object) {
    return StepOf(PrdNamed::Component, PrdInstanceNameOf(component));
  }
  const KIVISpecAttrAccess_var publication(object);
  return StepOf(PrdNamed::Publication, publication->GetString(kPrdKeys.PUBLISHING_PubName));
}

bool IsTaken(const KIVIProduct_var& reference, const KIVUnicodeString& step) {
  return step.View().starts_with(u'C')
             ? PrdHolderOf(PrdNameServerOf(reference), NameIn(step)) != nullptr
             : PrdFindPublication(reference, NameIn(step)) != nullptr;
}

}  // namespace

KIV_INTERFACE(KIVIPrdFormerNames, "")
class KIVIPrdFormerNames : public virtual KIVBaseUnknown {
 public:
  /// All names are steps.
  virtual void Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
                    const KIVUnicodeString& name) = 0;
  /// The present step of what had this one; empty when nothing had it.
  virtual KIVUnicodeString Find(const KIVUnicodeString& step) = 0;
  virtual void Store() = 0;
};

/// Which name an object had at the last save, and which ones before, as the file tells. What came
/// in between no other file has seen: an undo, or the first name of a component that gets its own
/// later in the same command.
class KIVPrdFormerNames final : public KIVIPrdFormerNames {
  KIV_CLASS(KIVPrdFormerNames)

 public:
  void Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
            const KIVUnicodeString& name) override {
    if (m_latest.empty()) KIVSessionState<NamesToStore>().references.push_back(this);
    const auto [latest, isFirst] = m_latest.try_emplace(object);
    if (isFirst && !before.IsEmpty()) m_renamed.try_emplace(before, object, m_renamed.size());
    latest->second = {name, m_renamed.size()};
  }

  KIVUnicodeString Find(const KIVUnicodeString& step) override {
    if (m_renamed.contains(step)) return Follow(step);
    const std::map<KIVUnicodeString, KIVUnicodeString>& stored = Stored();
    const auto former = stored.find(step);
    return former == stored.end() ? KIVUnicodeString() : Follow(former->second);
  }

  void Store() override {
    std::map<KIVUnicodeString, KIVUnicodeString> steps;
    for (const auto& [former, saved] : Stored()) steps[former] = Follow(saved);
    for (const auto& [saved, renamed] : m_renamed) steps[saved] = Follow(saved);
    KIVUnicodeString text;
    for (const auto& [former, present] : steps) {
      // A name from an older file may hold the separator; no path leads there.
      const bool canBeInPaths = (former + present).View().find(u'!') == std::u16string_view::npos;
      if (canBeInPaths && !IsTaken(this, former)) text += former + "!" + present + "!";
    }
    const KIVISpecAttrAccess_var product(this);
    if (text != product->GetString(kPrdKeys.ASMPRODUCT_Renames)) {
      const KIVSpecUnrecordedScope forGood;  // the save may be a command
      (void)product->SetString(kPrdKeys.ASMPRODUCT_Renames, text);
    }
    Forget();
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) Forget();
    return KIVIPrdFormerNames::ChangeComponentState(from, to, context);
  }

 private:
  void Forget() {
    m_latest.clear();
    m_renamed.clear();
  }

  struct Renamed {
    KIVBaseUnknown_var object;
    std::size_t rank;  ///< In the order of their first renames.
  };
  struct Latest {
    KIVUnicodeString name;
    std::size_t rank;  ///< Who is renamed from now on has at least this one.
  };

  /// From the last save until today. What is gone may have a successor, as after a cut and paste,
  /// which was then renamed. Who left the name before it was taken is none.
  KIVUnicodeString Follow(KIVUnicodeString step) const {
    std::size_t rank = 0;
    for (auto had = m_renamed.find(step); had != m_renamed.end() && had->second.rank >= rank;
         had = m_renamed.find(step)) {
      const KIVBaseUnknown_var& object = had->second.object;
      if (!object->IsNull()) return PresentStepOf(object);
      const Latest& latest = m_latest.at(object);
      step = latest.name;
      rank = latest.rank;
    }
    return step;
  }

  const std::map<KIVUnicodeString, KIVUnicodeString>& Stored() {
    const std::uint64_t changes = KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_Renames);
    if (std::exchange(m_changesRead, changes) == changes) return m_stored;
    m_stored.clear();
    const KIVUnicodeString text =
        KIVISpecAttrAccess_var(this)->GetString(kPrdKeys.ASMPRODUCT_Renames);
    std::u16string_view rest = text.View();
    const auto take = [&rest] {
      const std::size_t end = rest.find(u'!');
      const KIVUnicodeString step(rest.substr(0, end));
      rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
      return step;
    };
    while (!rest.empty()) {
      const KIVUnicodeString former = take();
      m_stored[former] = take();
    }
    return m_stored;
  }

  /// What got a name since the last save, with the latest.
  std::unordered_map<KIVBaseUnknown_var, Latest> m_latest;
  std::map<KIVUnicodeString, Renamed> m_renamed;          ///< Of these, who had which then.
  std::map<KIVUnicodeString, KIVUnicodeString> m_stored;  ///< Older ones, with those of then.
  std::uint64_t m_changesRead = ~std::uint64_t();
};

KIV_DEFINE_CLASS(KIVPrdFormerNames, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdFormerNames, KIVPrdFormerNames)

namespace {

/// While the document has no file, no other one can know a name.
void Note(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
          const KIVUnicodeString& before, const KIVUnicodeString& name) {
  const KIVDocument* const document = PrdDocumentOf(reference);
  if (!document || !document->IsSaved()) return;
  if (const KIVIPrdFormerNames_var names = reference) {
    names->Note(object, StepOf(kind, before), StepOf(kind, name));
  }
}

/// The document may have been saved between a rename and its undo, also for the first time.
class NameGivenAgain final : public KIVSpecModification {
 public:
  NameGivenAgain(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                 const KIVUnicodeString& before, const KIVUnicodeString& name)
      : m_reference(reference), m_kind(kind), m_object(object), m_before(before), m_name(name) {}

  void mRedo(int, KIVSetSpec&) override { Note(m_reference, m_kind, m_object, m_before, m_name); }
  void mRefuse(KIVSetSpec&) override { Note(m_reference, m_kind, m_object, m_name, m_before); }

 private:
  const KIVIProduct_var m_reference;
  const PrdNamed m_kind;
  const KIVBaseUnknown_var m_object;
  const KIVUnicodeString m_before, m_name;
};

}  // namespace

void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name) {
  Note(reference, kind, object, before, name);
  if (!before.IsEmpty()) {
    PrdRecordForUndo<NameGivenAgain>(reference, reference, kind, object, before, name);
  }
}

void PrdStoreFormerNames(const KIVDocument* document) {
  std::erase_if(KIVSessionState<NamesToStore>().references, [&](const KIVIProduct_var& reference) {
    if (reference->IsNull()) return true;
    if (PrdDocumentOf(reference) != document) return false;
    KIVIPrdFormerNames_var(reference)->Store();
    return true;
  });
}

KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  const KIVISpecAttrAccess_var attributes(reference);
  if (!attributes) return name;
  const bool hasRenames = KIVIPrdFormerNames_var::Existing(reference) ||
                          attributes->HasValue(kPrdKeys.ASMPRODUCT_Renames);
  if (!hasRenames || name.IsEmpty()) return name;
  const KIVUnicodeString step = StepOf(kind, name);
  if (IsTaken(reference, step)) return name;
  const KIVUnicodeString present = KIVIPrdFormerNames_var(reference)->Find(step);
  return present.IsEmpty() ? name : NameIn(present);
}
