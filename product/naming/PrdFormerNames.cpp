#include "product/naming/PrdFormerNames.h"

#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdNameServers.h"

namespace {

/// The entries that every index has followed.
struct FollowedRenames {
  std::uint64_t count = 0;
};

/// All other changes: undo and redo, in any product.
std::uint64_t CountOtherChanges() {
  return KIVSpecCountChanges(kPrdKeys.ASMPRODUCT_Renames) -
         KIVSessionState<FollowedRenames>().count;
}

/// As in a path of steps.
KIVUnicodeString StepOf(PrdNamed kind, const KIVUnicodeString& name) {
  return (kind == PrdNamed::Component ? "Components:" : "Publication:") + name;
}

bool IsTaken(const KIVIProduct_var& reference, PrdNamed kind, const KIVUnicodeString& name) {
  return kind == PrdNamed::Component ? PrdHolderOf(PrdNameServerOf(reference), name) != nullptr
                                     : PrdFindPublication(reference, name) != nullptr;
}

}  // namespace

KIV_INTERFACE(KIVIPrdFormerNames, "")
class KIVIPrdFormerNames : public virtual KIVBaseUnknown {
 public:
  /// The present step of what had this one; empty when nothing had it.
  virtual KIVUnicodeString Find(const KIVUnicodeString& step) = 0;
};

/// The renames of a product, read in their order: "Components:Bolt.1!Components:Screw".
class KIVPrdFormerNames final : public KIVIPrdFormerNames {
  KIV_CLASS(KIVPrdFormerNames)

 public:
  KIVUnicodeString Find(const KIVUnicodeString& step) override {
    Read();
    const auto had = m_objects.find(step);
    return had == m_objects.end() ? KIVUnicodeString() : m_steps[had->second];
  }

 private:
  void Read() {
    if (m_otherChanges != CountOtherChanges()) {
      m_objects.clear();
      m_present.clear();
      m_steps.clear();
      m_entriesRead = 0;
      m_otherChanges = CountOtherChanges();
    }
    const KIVISpecAttrAccess_var product(this);
    for (const int count = product->GetListSize(kPrdKeys.ASMPRODUCT_Renames);
         m_entriesRead < count;) {
      const KIVUnicodeString entry =
          product->GetString(kPrdKeys.ASMPRODUCT_Renames, ++m_entriesRead);
      const std::size_t end = entry.View().find(u'!');
      if (end == entry.View().npos) continue;
      Follow(KIVUnicodeString(entry.View().substr(0, end)),
             KIVUnicodeString(entry.View().substr(end + 1)));
    }
  }

  void Follow(const KIVUnicodeString& before, const KIVUnicodeString& step) {
    m_objects.erase(step);
    if (before.IsEmpty()) return;
    const auto known = m_present.extract(before);
    const std::size_t object = known ? known.mapped() : m_steps.size();
    if (!known) m_steps.emplace_back();
    m_steps[object] = step;
    m_objects.insert_or_assign(before, object);
    m_present.insert_or_assign(step, object);
  }

  std::unordered_map<KIVUnicodeString, std::size_t> m_objects;  ///< Who had a step that is free.
  std::unordered_map<KIVUnicodeString, std::size_t> m_present;  ///< Who has it.
  std::vector<KIVUnicodeString> m_steps;                        ///< By object.
  int m_entriesRead = 0;
  std::uint64_t m_otherChanges = 0;
};

KIV_DEFINE_CLASS(KIVPrdFormerNames, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdFormerNames, KIVPrdFormerNames)

void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVUnicodeString& before,
                    const KIVUnicodeString& name) {
  const KIVISpecAttrAccess_var attributes(reference);
  KIVISpecAttrKey* const renames = kPrdKeys.ASMPRODUCT_Renames;
  const KIVUnicodeString step = StepOf(kind, name);
  if (before.IsEmpty()) {
    if (attributes->GetListSize(renames) == 0) return;
    if (KIVIPrdFormerNames_var(reference)->Find(step).IsEmpty()) return;
  } else if (const KIVDocument* const document = PrdDocumentOf(reference);
             !document || !document->IsSaved()) {
    return;  // no other file can know the name
  }
  const KIVUnicodeString from = before.IsEmpty() ? before : StepOf(kind, before);
  if (SUCCEEDED(attributes->AppendString(renames, from + "!" + step))) {
    ++KIVSessionState<FollowedRenames>().count;
  }
}

KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  const KIVISpecAttrAccess_var attributes(reference);
  if (!attributes || attributes->GetListSize(kPrdKeys.ASMPRODUCT_Renames) == 0) return name;
  if (IsTaken(reference, kind, name)) return name;
  const KIVUnicodeString step = KIVIPrdFormerNames_var(reference)->Find(StepOf(kind, name));
  return step.IsEmpty() ? name : KIVUnicodeString(step.View().substr(step.View().find(u':') + 1));
}
