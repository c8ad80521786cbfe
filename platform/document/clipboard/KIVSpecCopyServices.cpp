/*
 * Matches source features with their copies and links the copies to each other as the sources are
 * linked. The association table handed from call to call is the shared state: mapping adds pairs
 * to it, and the steps that set references and fathers look up there what stands for a source. A
 * reference or father must be in the table before a copy can be joined to its counterpart, so
 * joining also runs over the finished table. The instancing functions make single copies and leave
 * the table alone.
 */
#include "platform/document/clipboard/KIVSpecCopyServices.h"

#include <memory>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/clipboard/KIVClipboardInternals.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"

namespace {

// A key counts when its own type or the type of its list elements is tk_specobject, which covers
// single elements and lists. Empty when the feature gives no key list.
KIVListPtrKIVISpecAttrKey OwningKeysOf(KIVISpecAttrAccess& access) {
  KIVListPtrKIVISpecAttrKey owning;
  const std::unique_ptr<KIVListValKIVISpecAttrKey_var> keys(access.ListAttrKeys());
  if (!keys) return owning;
  for (const KIVISpecAttrKey_var& key : *keys) {
    if (key->GetType() == tk_specobject || key->GetListType() == tk_specobject) owning.Append(key);
  }
  return owning;
}

using Listing = KIVListValKIVISpecObject_var (*)(const KIVBaseUnknown*, KIVISpecAttrKey*);

/// Visits the elements of the source and of its copy in pairs. The copy, be it an instance or a
/// clone, has its elements in the order of the source.
template <class Visit>
void ForEachComponentPair(KIVISpecObject* source, KIVISpecObject* copy, Listing list, Visit visit) {
  const KIVISpecAttrAccess_var from(source), to(copy);
  if (!from || !to) return;
  for (KIVISpecAttrKey* const key : OwningKeysOf(*from)) {
    const int size = from->GetListSize(key);
    KIVISpecAttrKey* const copyKey = size > 0 ? to->GetAttrKey(key->GetName()) : nullptr;
    // Position alone ties the two lists together, so an attribute of another length is skipped
    // whole: with three elements here and two in the copy, no pair would be certain.
    if (!copyKey || to->GetListSize(copyKey) != size) continue;
    for (const KIVISpecObject_var& element : list(source, key)) {
      const int position = from->GetPosition(key, element);
      const KIVISpecObject_var counterpart =
          position > 0 ? to->GetSpecObject(copyKey, position) : nullptr;
      // Passes over an element that the list does not hold (position 0) and one that both sides
      // share, which is no copy.
      if (counterpart && element != counterpart) visit(element, counterpart);
    }
  }
}

}  // namespace

namespace kiv_clipboard {

KIVListPtrKIVFormat OwnFormatOf(const KIVBaseUnknown* container) {
  if (!container) return {};
  const char* const type = container->GetImpl()->IsA();
  // Binds a format for this container type at the first request, so that the lookup below finds
  // one.
  if (!KIVFormat::GetRegisteredFormat(type)) SpecBindNativeFormat(type, type);
  return {KIVFormat::GetRegisteredFormat(type)};
}

bool IsStored(KIVISpecObject* feature) { return KIVSpecObjServices::GetTag(feature) != 0; }

void MapDirectComponents(KIVISpecObject* source, KIVISpecObject* copy,
                         KIVBaseUnknown_Associations& associations) {
  const auto map = [&](KIVISpecObject* element, KIVISpecObject* counterpart) {
    // An earlier association wins, so a copy that is already in the table is not replaced.
    if (!associations.IsAssociatedTo(element)) associations.AddAssociation(element, counterpart);
  };
  ForEachComponentPair(source, copy, KIVSpecCopies::ListPresent, map);
}

void AttachToCopiedFather(KIVISpecObject* source, KIVISpecObject* copy,
                          const KIVBaseUnknown_Associations& associations) {
  if (copy->GetFather()) return;
  const KIVISpecAttrAccess_var father(source->GetFather());
  const KIVISpecAttrAccess_var copiedFather(associations.IsAssociatedTo(father));
  if (!copiedFather) return;
  // The copy goes under the attribute with the same name as the one that holds the source.
  // Position 0 means that the source is not in this attribute.
  for (KIVISpecAttrKey* const key : OwningKeysOf(*father)) {
    if (father->GetPosition(key, source) == 0) continue;
    (void)copiedFather->SetSpecObject(copiedFather->GetAttrKey(key->GetName()), copy);
    return;
  }
}

void FollowClonedReference(KIVISpecObject* copy, const KIVBaseUnknown_Associations& associations) {
  if (KIVSpecCopies::IsCopy(copy)) return;  // It has the reference that its father gives it.
  const KIVNoLoadScope noLoad;              // A reference that is not loaded was not cloned.
  const KIVISpecObject_var reference = copy->GetReference();
  const KIVISpecObject_var clone = associations.IsAssociatedTo(reference);
  // The copy keeps its reference when that was not copied, or when the counterpart is itself an
  // instance of that reference. Otherwise it moves: a copy of I, an instance of R, leaves R for
  // the copy of R.
  if (!clone || clone->GetReference() == reference) return;
  // This fails only if references would form a ring. Those of the sources form none, so those of
  // their copies don't either.
  (void)KIVSpecRebase(copy, clone, [&](KIVISpecObject* element) -> KIVISpecObject_var {
    return associations.IsAssociatedTo(element);
  });
}

}  // namespace kiv_clipboard

int KIVSpecInstRefSaveLink(KIVISpecObject* feature) { return feature && feature->GetReference(); }

void KIVSpecJoinCopies(const KIVBaseUnknown_Associations& associations) {
  // Catches what the order of creation hid. An instance copied before its reference found no
  // counterpart then, but finds it in the full table. Positions count from 1.
  for (int i = 1; i <= associations.Size(); ++i) {
    const KIVISpecObject_var source = associations.WasAssociatedTo(i);
    const KIVISpecObject_var copy = associations.IsAssociatedTo(i);
    if (!source || !copy || copy->IsNull()) continue;
    kiv_clipboard::FollowClonedReference(copy, associations);
    kiv_clipboard::AttachToCopiedFather(source, copy, associations);
  }
}

int KIVSpecMapComponents(KIVISpecObject* source, KIVISpecObject* copy,
                         KIVBaseUnknown_Associations& associations, int& mapped) {
  mapped = 0;
  if (!source || !copy) return 0;
  std::vector<std::pair<KIVISpecObject_var, KIVISpecObject_var>> pairs = {{source, copy}};
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    // Takes the pair out of the vector first, because the visits below append to it and may move
    // its storage. The loop runs by index for the same reason.
    const auto [father, copiedFather] = std::move(pairs[i]);
    const auto map = [&](const auto& element, const auto& counterpart) {
      const KIVBaseUnknown_var known = associations.IsAssociatedTo(element);
      // A copy that was associated with this element earlier stays so, unless it is gone: that
      // happens when the copied father has got another reference meanwhile.
      if (known && !known->IsNull() && known != counterpart) return;
      // Queued before the test for a known pair, so that new features below a pair from an earlier
      // call are still found.
      pairs.emplace_back(element, counterpart);
      if (known == counterpart) return;
      associations.AddAssociation(element, counterpart);
      KIVSpecCopies::Note(counterpart);  // since Note may have been called for the element
      ++mapped;
    };
    ForEachComponentPair(father, copiedFather, KIVSpecCopies::ListTelling, map);
  }
  // The first pair is counted but not put into the table. Two new pairs give 3, and a repeated
  // call that finds nothing new gives 1.
  return mapped + 1;
}

KIVISpecObject_var InstanciateAs(KIVISpecObject* reference, KIVISpecObject* model,
                                 const KIVUnicodeString& name, KIVIContainer* container) {
  if (!model) return nullptr;
  if (model->IsEqual(reference)) return reference->Instanciate(name, container);
  const KIVISpecObject_var instance = KIVSpecClone(model, reference, container);
  if (instance && !name.IsEmpty() && FAILED(instance->SetName(name))) return nullptr;
  return instance;
}

int CloneWithData(KIVISpecObject* newReference, KIVIContainer* container, KIVISpecObject* source,
                  KIVISpecObject*& clone) {
  // Detach hands the reference count to the caller, since the smart pointer would otherwise
  // release it here. Without a new reference nothing is cloned and the result is 0.
  clone = newReference ? InstanciateAs(newReference, source, "", container).Detach() : nullptr;
  return clone != nullptr;
}
