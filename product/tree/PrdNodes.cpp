/*
 * Small helpers with which the node classes of this folder add masks, clear the active mark, limit
 * expansion and build the text of a group.
 */
#include "product/tree/PrdNodes.h"

#include "platform/system/KIVMsgCatalog.h"
#include "platform/tree/KIVNavigController.h"
#include "product/settings/KIVPrdSettings.h"

void PrdAddMask(KIVIGraphNode& node, const KIVUnicodeString& name, PrdMaskPlace place) {
  KIVUnicodeString pixmap;
  if (KIVGraphNode::isPixmapNameValid(name, pixmap)) {
    node.AddMask(pixmap, place.first, place.second, 1);
  }
}

void PrdClearActiveMark(const KIVIGraphNode_var& node) {
  if (node) node->SetUIActiveMark(0);
}

KIVNavigController* PrdControllerAbove(KIVNodeExtension& node) {
  // A node that was taken out of its tree has no container, and then the answer is null.
  KIVNavigContainer* const container = node.GetFatherContainer();
  return container ? container->GetController() : nullptr;
}

void PrdStopEndlessExpansion(KIVNodeExtension& node) {
  KIVNavigController* const controller = PrdControllerAbove(node);
  // A negative depth means no limit, so a limited one such as 2 passes unchanged.
  if (controller && controller->GetDepth() < 0 && !KIVPrdSettings::AutomaticExpand()) {
    controller->SetDepth(0);
  }
}

KIVListValKIVUnicodeString* PrdNewGroupText(const char* key) {
  return new KIVListValKIVUnicodeString{
      KIVMsgCatalog::BuildMessage("KIVPrdNavigNls", key, nullptr, 0, key)};
}
