/*
 * Supplies what a node does where its class overrides nothing: an icon from the object's type,
 * unchanged help text, and selection, container and instance read from the node, which NodeOf
 * finds at each call.
 */
#include "platform/tree/KIVNodeExtension.h"

#include "platform/tree/KIVNavigTree.h"

KIV_DEFINE_CLASS(KIVNodeExtension, KIVBaseUnknown, KIVDataExtension, "KIVNavigNode")
KIV_TIE(KIVINavigModify, KIVNodeExtension)
KIV_TIE(KIVINavigElement, KIVNodeExtension)
KIV_TIE(KIVINavigNodeCtrl, KIVNodeExtension)

namespace {

// The node to which the extension belongs; null when that has left its tree, or is no node.
KIVNavigNode* NodeOf(const KIVNodeExtension* extension) {
  // The cast gives null for another class as well as for a null pointer, so one test covers both.
  auto* const node = dynamic_cast<KIVNavigNode*>(extension->GetImpl());
  return node && node->tree ? node : nullptr;
}

}  // namespace

void KIVNodeExtension::UpdateElem(KIVNavigInstance* instance) {
  const KIVIGraphNode_var node(this);
  // Returns before Reset, so a node without an object keeps the look it has.
  if (!node || !instance || !instance->GetReference()) return;
  node->Reset();
  node->SetIcon(KIVString("I_") + instance->GetReference()->IsA());
}

HRESULT KIVNodeExtension::ModifyShortHelp(KIVUnicodeString&) { return S_OK; }

void KIVNodeExtension::Select(int selected) {
  if (KIVNavigNode* const node = NodeOf(this)) node->selected = selected != 0;
}

int KIVNodeExtension::IsSelected() {
  // Without a node in a tree the answer is 0, just as for a node that is not selected.
  const KIVNavigNode* const node = NodeOf(this);
  return node && node->selected;
}

KIVNavigContainer* KIVNodeExtension::GetFatherContainer() {
  const KIVNavigNode* const node = NodeOf(this);
  return node ? &node->tree->ContainerOf(*node) : nullptr;
}

KIVNavigInstance* KIVNodeExtension::GetAssociatedInstance() {
  KIVNavigNode* const node = NodeOf(this);
  return node ? &node->instance : nullptr;
}

HRESULT KIVNodeExtension::GetExpansionMode(ExpansionMode& mode) {
  mode = ByChildren;
  return S_OK;
}
