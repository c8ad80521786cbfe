/*
 * Turns a redraw request on an object into marks in every tree of the process; the drawing itself
 * waits until a tree is read.
 */
#include "platform/tree/KIVRedrawObject.h"

#include <algorithm>

#include "platform/tree/KIVNavigTree.h"

KIV_DEFINE_CLASS(KIVRedrawObject, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject", "KIVFeatCont",
                 "KIVCompoundCont", "KIVDocument")
KIV_TIE(KIVIRedrawEvent, KIVRedrawObject)

namespace {

void MarkEverywhere(const KIVBaseUnknown* object, unsigned marks) {
  for (KIVNavigTree* const tree : KIVNavigTree::All()) tree->Mark(object, marks);
}

}  // namespace

int KIVRedrawObject::AnyTree() {
  const std::vector<KIVNavigTree*>& trees = KIVNavigTree::All();
  return std::any_of(trees.begin(), trees.end(), [](auto* tree) { return tree->HasNodes(); });
}

bool KIVRedrawObject::IsInTree(const KIVBaseUnknown* object) {
  const std::vector<KIVNavigTree*>& trees = KIVNavigTree::All();
  return std::any_of(trees.begin(), trees.end(), [&](auto* tree) { return tree->Shows(object); });
}

// KIVNodeItself covers text, look and list of children, but does not draw the children again.
void KIVRedrawObject::Redraw() { MarkEverywhere(this, KIVNodeItself); }

void KIVRedrawObject::RedrawChildren() { MarkEverywhere(this, KIVNodeChildren); }

// KIVNodeBelow makes the difference to Redraw: the nodes underneath are drawn too.
void KIVRedrawObject::Refresh() { MarkEverywhere(this, KIVNodeItself | KIVNodeBelow); }

// After a change of name this leaves the old text standing.
void KIVRedrawObject::RefreshState() { MarkEverywhere(this, KIVNodeLook); }

void KIVRedrawObject::RefreshAll() { Refresh(); }
