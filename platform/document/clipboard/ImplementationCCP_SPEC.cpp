/*
 * Carries out copy, paste and deletion for a container by turning a selection into features and
 * handing the work to them. Extract and Paste share one course: ListSources enters the sources in
 * a table, Create fills in the copies, and Update completes them once they exist. Paste has
 * PlaceCopies run between the last two, and removes the copies when no target takes one. The
 * targets of a paste lie in session state while it runs, so that features can read them through
 * GetPasteTargets during Create.
 */
#include "platform/document/clipboard/ImplementationCCP_SPEC.h"

#include <unordered_set>

#include "platform/document/clipboard/KIVBoundaryIndex.h"
#include "platform/document/clipboard/KIVClipboardInternals.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/LifeCycleObject.h"

using namespace kiv_clipboard;

KIV_DEFINE_CLASS(ImplementationCCP_SPEC, KIVBaseUnknown, KIVCodeExtension, "KIVFeatCont")
KIV_TIE(KIVICutAndPastable, ImplementationCCP_SPEC)

namespace {

// Session state, set by Paste and set to null by Extract for the time they run. The list belongs
// to the caller of Paste.
struct PasteUnderWay {
  Objects* targets = nullptr;
};

/// The features of the list that lie below no other one of it.
Objects Outermost(const Objects& features) {
  const std::unordered_set<KIVBaseUnknown_var> all(features.begin(), features.end());
  Objects outermost;
  for (const KIVISpecObject_var feature : features) {
    // The whole chain of fathers is followed, not just the direct father: if A owns B, B owns C
    // and the list holds A and C, then C is dropped because the walk passes B and reaches A.
    KIVISpecObject_var father = feature->GetFather();
    while (father && !all.contains(father)) father = father->GetFather();
    if (!father) outermost.Append(feature);
  }
  return outermost;
}

Objects FeaturesOf(const Objects* selection, const ImplementationCCP_SPEC* container) {
  return ImplementationCCP_SPEC::SpecBoundaryConvert(selection ? *selection : Objects(),
                                                     KIVIContainer_var(container), nullptr);
}

/// The associations as Create gets them, still without copies: the container that the objects come
/// from, then the objects.
KIVBaseUnknown_Associations ListSources(const Objects& objects) {
  KIVBaseUnknown_Associations associations;
  for (const KIVISpecObject_var feature : objects) {
    if (feature && associations.Size() == 0) {
      associations.AddAssociation(feature->GetFeatContainer(), nullptr);
    }
    associations.AddAssociation(feature, nullptr);
  }
  return associations;
}

/// The live features among the copies, each once.
Objects ListCopies(const KIVBaseUnknown_Associations& associations) {
  Objects copies;
  for (const KIVISpecObject_var copy : associations.GetIsAssociatedTo()) {
    if (copy && !copy->IsNull()) copies.Append(copy);
  }
  copies.RemoveDuplicates();
  return copies;
}

/// Has the receiver make the copies. Adapters make them one at a time and in any order, so they are
/// joined to each other afterwards.
void CreateCopies(KIVICutAndPastable& receiver, KIVBaseUnknown_Associations& associations,
                  const KIVFormat* format) {
  receiver.Create(associations, format);
  KIVSpecJoinCopies(associations);
}

/// Pastes the copies into each feature among the targets, and gives those that a target has taken.
Objects PlaceCopies(const Objects& copies, Objects* targets, const KIVFormat* format) {
  const Objects outermost = Outermost(copies);
  const Objects features = FeaturesOf(targets, nullptr);
  // Without target features nothing has to take the copies, so the outermost ones count as pasted
  // and Paste keeps them.
  if (features.IsEmpty()) return outermost;

  Objects placed;
  for (const KIVICutAndPastable_var target : features) {
    // Each target gets a list of its own, since Paste takes it by reference and could change it
    // for the next target.
    Objects offered = copies;
    placed.Append(target->Paste(offered, targets, format));
  }
  if (!placed.IsEmpty()) return placed;
  // Some targets don't tell which copies they took. Then those count that have a father now or, if
  // none has, those of which the target has made an instance.
  Objects used;
  for (const KIVISpecObject_var copy : outermost) {
    if (copy->GetFather()) placed.Append(copy);
    if (copy->GetNumberOfInstances() > 0) used.Append(copy);
  }
  return placed.IsEmpty() ? used : placed;
}

void RemoveCopies(const KIVBaseUnknown_Associations& associations) {
  for (const LifeCycleObject_var copy : Outermost(ListCopies(associations))) copy->remove(0);
}

}  // namespace

KIVListPtrKIVFormat ImplementationCCP_SPEC::ListExtractFormats() { return OwnFormatOf(this); }
KIVListPtrKIVFormat ImplementationCCP_SPEC::ListPasteFormats() { return OwnFormatOf(this); }
KIVListPtrKIVFormat ImplementationCCP_SPEC::ListLinkFormats() { return OwnFormatOf(this); }
KIVListPtrKIVFormat ImplementationCCP_SPEC::ListRemoveFormats() { return OwnFormatOf(this); }

const char* ImplementationCCP_SPEC::GetType() const { return GetImpl()->IsA(); }

Objects* ImplementationCCP_SPEC::GetPasteTargets() const {
  return KIVSessionState<PasteUnderWay>().targets;
}

Objects ImplementationCCP_SPEC::SpecBoundaryConvert(const Objects& selection,
                                                    KIVIContainer* container, const char*) {
  if (selection.IsEmpty() && KIVSpecIsClipSource(container)) {
    return container->ListMembersHere("KIVISpecObject");
  }
  Objects features;
  for (const KIVBaseUnknown_var& selected : selection) {
    const KIVISpecObject_var feature = LeafOf(selected);
    if (feature && !feature->IsNull()) features.Append(feature);
  }
  // Duplicates go only after paths have become leaves, since two different paths can end in the
  // same feature.
  features.RemoveDuplicates();
  return features;
}

// Copying

int ImplementationCCP_SPEC::BoundaryExtract(Objects& boundary, const Objects* selection,
                                            const KIVFormat* format) const {
  // Not used by name below, yet needed: it enters itself in session state, and an index that a
  // feature makes on the same list while the loop runs shares its set. Without it, such an index
  // would read the list from the start.
  const KIVBoundaryIndex index(boundary);
  for (const KIVICutAndPastable_var feature : Outermost(FeaturesOf(selection, this))) {
    feature->BoundaryExtract(boundary, selection, format);
  }
  return boundary.Size();
}

int ImplementationCCP_SPEC::BoundaryExtractLight(Objects& boundary, const Objects* selection,
                                                 const KIVFormat*) const {
  KIVBoundaryIndex index(boundary);
  for (const KIVBaseUnknown_var& feature : FeaturesOf(selection, this)) index.Add(feature);
  return boundary.Size();
}

KIVBaseUnknown_var ImplementationCCP_SPEC::Extract(Objects& objects, const KIVFormat* format) {
  KIVBaseUnknown_Associations associations = ListSources(objects);
  // Must come before AddContainer, which makes the new container the clipboard's content in this
  // format: a call with nothing to copy would otherwise replace the earlier content with an empty
  // container.
  if (!format || associations.Size() == 0) return nullptr;
  const KIVICutAndPastable_var clipboard(AddContainer(GetType(), *format));
  // Hides the targets of a paste that may be under way around this call, since the copies made
  // here go to the clipboard.
  const KIVScopedValue noTargets(KIVSessionState<PasteUnderWay>().targets, nullptr);
  CreateCopies(*clipboard, associations, format);
  clipboard->Update(associations, format, nullptr);
  return clipboard;
}

// Pasting

Objects ImplementationCCP_SPEC::Paste(Objects& objects, Objects* targets, const KIVFormat* format) {
  const KIVScopedValue underWay(KIVSessionState<PasteUnderWay>().targets, targets);
  KIVBaseUnknown_Associations associations = ListSources(objects);
  Objects pasted;
  try {
    CreateCopies(*this, associations, format);
    pasted = PlaceCopies(ListCopies(associations), targets, format);
    if (!pasted.IsEmpty()) Update(associations, format, targets);
  } catch (...) {
    // Within a transaction, the copies are taken back with the rest. Without one, they are removed
    // here.
    const Objects copies = ListCopies(associations);
    if (!copies.IsEmpty() && !KIVSpecGetCurrentTransaction(KIVISpecObject_var(copies[1]))) {
      RemoveCopies(associations);
    }
    throw;
  }
  if (pasted.IsEmpty()) RemoveCopies(associations);
  return pasted;
}

// With null for the targets, PlaceCopies has no target to call, and GetPasteTargets answers null
// during Create. The qualified call stays with this class's Paste even when a derived extension
// overrides it.
Objects ImplementationCCP_SPEC::PasteLight(Objects& objects, Objects*, const KIVFormat* format) {
  return ImplementationCCP_SPEC::Paste(objects, nullptr, format);
}

int ImplementationCCP_SPEC::Create(KIVBaseUnknown_Associations& associations,
                                   const KIVFormat* format) {
  int created = 0;
  // Goes by position and reads Size anew each time, because the table can grow in the loop: a
  // source from a second container adds that container at the end.
  for (int i = 1; i <= associations.Size(); ++i) {
    const KIVISpecObject_var source = associations.WasAssociatedTo(i);
    // A feature's Create gets the whole table and may enter copies of later sources too; those
    // must not be copied twice.
    if (!source || source->IsNull() || associations.IsAssociatedTo(i)) continue;
    const KIVIContainer_var container = source->GetFeatContainer();
    // Comes before the source's own Create, so that this can find the new container in the table.
    if (!associations.IsAssociatedTo(container)) associations.AddAssociation(container, this);
    created += KIVICutAndPastable_var(source)->Create(associations, format);
  }
  return created;
}

int ImplementationCCP_SPEC::Update(KIVBaseUnknown_Associations& associations,
                                   const KIVFormat* format, Objects* targets) {
  int updated = 0;
  // The list is taken once, before the first Update, so copies entered while the loop runs are not
  // visited.
  for (const KIVISpecObject_var copy : ListCopies(associations)) {
    // A copy that is not stored has nothing of its own to complete.
    if (IsStored(copy))
      updated += KIVICutAndPastable_var(copy)->Update(associations, format, targets);
  }
  return updated;
}

int ImplementationCCP_SPEC::Link(Objects&, Objects*, const KIVFormat*) { return 0; }

// Deleting

int ImplementationCCP_SPEC::BoundaryRemove(Objects& boundary, const Objects* selection,
                                           const KIVFormat* format) const {
  const KIVBoundaryIndex index(boundary);
  for (const KIVICutAndPastable_var feature : Outermost(FeaturesOf(selection, nullptr))) {
    feature->BoundaryRemove(boundary, selection, format);
  }
  return boundary.Size();
}

int ImplementationCCP_SPEC::Remove(Objects& objects, const KIVFormat* format) {
  int removed = 0;
  for (const KIVICutAndPastable_var feature : FeaturesOf(&objects, nullptr)) {
    // Looks again although FeaturesOf gave live features only, since the Remove of an earlier one
    // may have taken this one along.
    if (!feature->IsNull()) removed += feature->Remove(objects, format);
  }
  return removed;
}
