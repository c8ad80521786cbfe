/*
 * Carries one feature through copy, paste and deletion. A boundary call first collects the
 * features concerned; Create then makes or finds a copy for a source, and Update, called on a
 * copy, turns its pointers to other copies. Create has to come first, because Update finds the new
 * targets in the associations that Create fills. Extraction itself is passed on to the adapter of
 * the container.
 */
#include "platform/document/clipboard/ObjectCCP_SPEC.h"

#include <vector>

#include "platform/document/clipboard/KIVBoundaryIndex.h"
#include "platform/document/clipboard/KIVClipboardInternals.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/LifeCycleObject.h"

using namespace kiv_clipboard;

KIV_DEFINE_CLASS(ObjectCCP_SPEC, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE(KIVICutAndPastable, ObjectCCP_SPEC)

namespace {

KIVIContainer_var ContainerOf(const ObjectCCP_SPEC* adapter) {
  return KIVISpecObject_var(adapter)->GetFeatContainer();
}

}  // namespace

KIVListPtrKIVFormat ObjectCCP_SPEC::ListExtractFormats() { return OwnFormatOf(ContainerOf(this)); }
KIVListPtrKIVFormat ObjectCCP_SPEC::ListPasteFormats() { return OwnFormatOf(ContainerOf(this)); }
KIVListPtrKIVFormat ObjectCCP_SPEC::ListLinkFormats() { return OwnFormatOf(ContainerOf(this)); }
KIVListPtrKIVFormat ObjectCCP_SPEC::ListRemoveFormats() { return OwnFormatOf(ContainerOf(this)); }

int ObjectCCP_SPEC::BoundaryExtract(Objects& boundary, const Objects*, const KIVFormat*) const {
  if (IsNull()) return 0;
  KIVBoundaryIndex index(boundary);
  index.Add(this);
  // Starts from this feature even if the boundary lists it already, so that its components are
  // still looked at. The list grows while the loop runs, level by level: a group with two parts
  // gives group, part 1, part 2.
  std::vector<KIVISpecObject_var> fathers = {KIVISpecObject_var(this)};
  for (std::size_t i = 0; i < fathers.size(); ++i) {
    for (const KIVISpecObject_var& component : KIVSpecCopies::ListTelling(fathers[i])) {
      if (IsStored(component) && index.Add(component)) fathers.push_back(component);
    }
  }
  // Counts the whole boundary, with the entries from before this call.
  return boundary.Size();
}

KIVBaseUnknown_var ObjectCCP_SPEC::Extract(Objects& objects, const KIVFormat* format) {
  const KIVICutAndPastable_var container(ContainerOf(this));
  return container ? container->Extract(objects, format) : nullptr;
}

Objects ObjectCCP_SPEC::Paste(Objects& objects, Objects*, const KIVFormat*) {
  Objects pasted;
  for (const KIVISpecObject_var copy : objects) {
    // A copy with a father comes along with it, so just the tops of the copied trees are reported.
    if (copy && !copy->GetFather()) pasted.Append(copy);
  }
  return pasted;
}

int ObjectCCP_SPEC::Create(KIVBaseUnknown_Associations& associations, const KIVFormat*) {
  if (associations.IsAssociatedTo(this)) return 1;
  const KIVISpecObject_var source(this);
  const KIVISpecObject_var father = source->GetFather();
  if (const KIVISpecObject_var copiedFather = associations.IsAssociatedTo(father)) {
    // The copied father may have brought a counterpart of this feature already, as an instance
    // does with the parts of its reference. Mapping finds it; cloning at once would make a second
    // one.
    MapDirectComponents(father, copiedFather, associations);
    if (associations.IsAssociatedTo(this)) return 1;
  }

  const KIVIContainer_var container = associations.IsAssociatedTo(source->GetFeatContainer());
  // Without an associated container there is no place for the copy.
  if (!container) return 0;
  const KIVISpecObject_var copy =
      KIVSpecClone(source, nullptr, container, [&](KIVISpecObject* from, KIVISpecObject* clone) {
        // Records what the clone consists of, so that a later Create for one of these sources ends
        // at the first test.
        associations.AddAssociation(from, clone);
      });
  if (!copy) return 0;
  FollowClonedReference(copy, associations);
  AttachToCopiedFather(source, copy, associations);
  return 1;
}

int ObjectCCP_SPEC::Update(KIVBaseUnknown_Associations& associations, const KIVFormat*, Objects*) {
  if (IsNull()) return 0;
  KIVSpecReaim(KIVISpecObject_var(this), [&](KIVISpecObject* target) -> KIVISpecObject_var {
    return associations.IsAssociatedTo(target);
  });
  return 1;
}

int ObjectCCP_SPEC::Link(Objects&, Objects*, const KIVFormat*) { return 0; }

int ObjectCCP_SPEC::BoundaryRemove(Objects& boundary, const Objects*, const KIVFormat*) const {
  if (IsNull()) return 0;
  KIVBoundaryIndex index(boundary);
  // A feature whose father is listed goes with the father, so nothing is appended, yet the answer
  // is 1.
  for (KIVISpecObject_var above(this); above; above = above->GetFather()) {
    if (index.Contains(above)) return 1;
  }
  index.Add(this);
  return 1;
}

int ObjectCCP_SPEC::Remove(Objects&, const KIVFormat*) {
  if (IsNull()) return 0;
  LifeCycleObject_var(this)->remove(0);
  // Judged by the feature itself, not by the result of the call: 1 when it is gone now. One that
  // was gone before gives 0.
  return IsNull();
}
