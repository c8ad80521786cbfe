/*
 * Keeps the views in step with a graph that builds or merges a product structure. The constructor
 * records which products are active before the build, the Note methods collect what the build
 * does, and Visualize then restores the recorded activation, activates what the nodes ask for and
 * redraws. The recorded sets are changed on the way, so the order of these steps matters.
 * References that wait for shapes take another route: a list in the session state, which
 * NoteLoadedInstance fills and PreProcess empties.
 */
#include "product/documents/PrdGraphDisplay.h"

#include <algorithm>
#include <iterator>

#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/documents/PrdVisualizationFiles.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

/// The references of the instances that NoteLoadedInstance has listed for the next PreProcess. All
/// instances of a reference have the same shapes.
struct AwaitingShapes {
  KIVListValKIVIProduct_var references;
};

KIVIDocId_var DefaultShapeOf(const KIVIProduct_var& product) {
  const KIVIPrdRepresentation_var representation = PrdDefaultRepOf(product);
  KIVIDocId_var id;
  if (representation) (void)representation->GetDocId(1, id);
  return id;
}

/// Whether the product is an instance of an assembly with a document of its own. Such an assembly
/// is shown as a whole.
bool IsForeignAssembly(const KIVIProduct_var& product) {
  return KIVPrdIsItARootProduct(product->GetReferenceProduct()) &&
         !KIVPrdIsAProductFromKIVPart(product);
}

/// Draws the components of these references again in all views. Drawing an instance also draws
/// everything below it, so instances below another one are left out.
template <class Products>
void ShowAnew(const Products& fathers) {
  std::vector<KIVIProduct_var> instances;
  for (const KIVIProduct_var& father : fathers) {
    if (father->IsNull()) continue;
    std::ranges::move(PrdListVisualizableInstances(father), std::back_inserter(instances));
  }
  // The set is complete before the first instance is drawn, so the order of the fathers does not
  // matter. If A has the component B, B has C, and both A and B were filled, B and C are listed. C
  // finds B above it and is not drawn by itself, but both get the event below.
  const std::unordered_set<KIVIProduct_var> shown(instances.begin(), instances.end());
  const auto comesWithAnother = [&shown](KIVIProduct_var product) {
    // The walk starts at the father, since the instance itself is in the set. An empty handle at
    // the end means that no listed instance lies above.
    do product = product->GetFatherProduct();
    while (product && !shown.contains(product));
    return !!product;
  };
  for (const KIVIProductInSession_var instance : instances) {
    if (!comesWithAnother(instance)) {
      instance->ConnectAndVisualize(KIVNew<KIVPrdTotalNotification>(instance), /*redraw=*/1,
                                    /*allInstances=*/0);
    }
    // ConnectAndVisualize leaves removed components in the view. This event takes them out, for one
    // level.
    KIVIModelEvents_var(instance)->Dispatch(KIVModify(instance->GetImpl(), IID_KIVBaseUnknown, 1));
  }
}

/// Undo record that updates the views after an undo or redo of what a KIVPrdGraph has built.
class BuildRecord final : public KIVPrdModification {
 public:
  BuildRecord(KIVIProduct* root, std::vector<KIVIProduct_var> filled)
      : KIVPrdModification(root, nullptr, PrdForThisProduct, 1), m_filled(std::move(filled)) {}

  void Refuse() override { AddModificationToDocument(PrdUndo); }
  void Redo() override { AddModificationToDocument(PrdRedo); }
  // Undo and redo can make the same call, because ShowAnew lists the instances anew at the time of
  // the replay.
  void ReplayUndo() override { ShowAnew(m_filled); }
  void ReplayRedo() override { ShowAnew(m_filled); }

 private:
  const std::vector<KIVIProduct_var> m_filled;
};

/// The view dims everything outside the edited object. Setting that object again dims the new
/// components.
void RenewLowLight() {
  KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  if (editor && KIVPrdSettings::LowLight()) {
    editor->SetUIActiveObject(KIVPathElement(editor->GetUIActiveObject()));
  }
}

}  // namespace

PrdGraphDisplay::PrdGraphDisplay(const KIVIProduct_var& documentRoot)
    : m_documentRoot(documentRoot) {
  // A product without KIVIPrdActivation is passed over together with everything below it. An empty
  // root therefore leaves both sets empty.
  for (std::vector<KIVIProduct_var> open{documentRoot}; !open.empty();) {
    const KIVIProduct_var product = std::move(open.back());
    open.pop_back();
    const KIVIPrdActivation_var activation(product);
    if (!activation) continue;
    (activation->IsActive() ? m_shownBefore : m_hiddenBefore).insert(product);
    for (KIVIProduct_var& child : PrdListChildren(product)) open.push_back(std::move(child));
  }
}

void PrdGraphDisplay::NoteAdded(const KIVIProduct_var& father, const KIVIProduct_var& instance) {
  m_added.emplace_back(father, instance);
}

void PrdGraphDisplay::NoteReused(const KIVIProduct_var& instance) { m_reused.push_back(instance); }

void PrdGraphDisplay::RecordForUndo() {
  // When the graph finds all its products in the document, this record is all that the transaction
  // has. That must not become a step of undo.
  const KIVSpecUpkeepScope noUndoStep;
  // The record holds the fathers noted so far, so the calls of NoteFilled have to come first.
  // Without a document root there is no record.
  if (m_documentRoot) PrdRecordForUndo<BuildRecord>(m_documentRoot, m_documentRoot, m_filled);
}

void PrdGraphDisplay::NoteLoadedInstance(const KIVIProduct_var& instance) {
  KIVListValKIVIProduct_var& references = KIVSessionState<AwaitingShapes>().references;
  const KIVIProduct_var reference = instance->GetReferenceProduct();
  // The list counts from 1, so this compares with the last entry and drops only repeats in a row.
  // Instances of A, A, B, A leave A, B, A here, and RemoveDuplicates in PreProcess reduces that to
  // two.
  if (references.IsEmpty() || references[references.Size()] != reference) {
    references.Append(reference);
  }
}

void PrdGraphDisplay::PreProcess() {
  // The list is taken over before the cache setting is tested. With the cache off it is emptied
  // all the same, and no references are left over for a later graph.
  auto references = std::exchange(KIVSessionState<AwaitingShapes>().references, {});
  if (KIVPrdSettings::IsCacheOn() <= 0) return;
  references.RemoveDuplicates();
  KIVListValKIVBaseUnknown_var missing;
  std::vector<KIVIProduct_var> withoutPicture;
  for (const KIVIProduct_var& reference : references) {
    const KIVIDocId_var id =
        reference && !reference->IsNull() ? DefaultShapeOf(reference) : nullptr;
    if (!id || !PrdLacksVisualizationFile(id)) continue;
    missing.Append(KIVBaseUnknown_var(id));
    withoutPicture.push_back(reference);
  }
  if (const auto cache = KIVPrdSettings::GetVisualizationMode()) (void)cache->FillCache(missing);
  ShowAnew(withoutPicture);  // also in assemblies that used these parts before
}

void PrdGraphDisplay::Activate(const KIVIProduct_var& product) const {
  const auto activate = [this](const KIVIProduct_var& each) {
    if (!m_hiddenBefore.contains(each)) (void)KIVIPrdActivation_var(each)->SetActive();
  };
  activate(product);
  // Below an instance whose reference is the root of a document, the whole subtree is activated
  // too. Elsewhere only the product itself is.
  if (!KIVPrdIsItARootProduct(product->GetReferenceProduct())) return;
  for (const KIVIProduct_var below : TakeList(product->GetAllChildren("KIVIProduct"))) {
    activate(below);
  }
}

HRESULT PrdGraphDisplay::Visualize(KIVPrdReferenceNode& root, int mode) {
  // Only a merge respects what was hidden before. In the other modes the empty set lets Activate
  // show whatever it is given.
  if (mode != KIVPrdGraph::kMerge) m_hiddenBefore.clear();
  // This has to come before the loop. It deactivates what was not shown before, which includes new
  // components, and the loop then activates those that the graph wants.
  HRESULT result = RestoreActivation(root.Product());
  for (void* const child : root.GetChildren()) {
    auto& node = *static_cast<KIVPrdInstanceNode*>(child);
    if (!node.Product()) continue;
    for (const int path : node.GetPath()) {
      m_hiddenBefore.erase(node.Product());  // the graph wants it shown
      ActivateAlong(path, node, node.Product(), mode == KIVPrdGraph::kMerge);
    }
    Activate(node.Product());
  }

  if (mode == KIVPrdGraph::kBuildAndRefresh) {
    if (!root.Product()) return E_FAIL;
    ShowAnew(m_filled);
    PrdRedraw(root.Product());
    result = S_OK;
  } else if (mode == KIVPrdGraph::kMerge) {
    AnnounceMerge();
    result = S_OK;
  }
  RenewLowLight();
  return result;
}

HRESULT PrdGraphDisplay::RestoreActivation(const KIVIProduct_var& root) {
  if (!root) return E_FAIL;
  for (std::vector<KIVIProduct_var> open{root}; !open.empty();) {
    const KIVIProduct_var product = std::move(open.back());
    open.pop_back();
    const KIVIPrdActivation_var activation(product);
    // A product that the build has created is not in the set, so it counts as not shown and is
    // deactivated here.
    const bool wasShown = m_shownBefore.contains(product);
    if (wasShown != (activation->IsActive() != 0)) {
      (void)(wasShown ? activation->SetActive() : activation->SetInactive());
    }
    if (product != root && IsForeignAssembly(product)) continue;
    for (KIVIProduct_var& child : PrdListChildren(product)) open.push_back(std::move(child));
  }
  // The set is used up. A second run on the same object would find it empty and deactivate each
  // active product that it reaches, so an object serves for one call of Visualize.
  m_shownBefore.clear();
  return S_OK;
}

void PrdGraphDisplay::ActivateAlong(int path, KIVPrdInstanceNode& from,
                                    const KIVIProduct_var& product, bool announces) {
  // Follows one path number downward and stops where a child node does not list it. If a node
  // lists the paths 1 and 2 and its child only 2, path 1 ends at the node and path 2 goes on to
  // the child. FindInstance yields the instance below `product`, which is the starting point for
  // the next level.
  for (void* const child : from.GetReferenceNode()->GetChildren()) {
    auto& node = *static_cast<KIVPrdInstanceNode*>(child);
    if (!node.Product() || !node.GetPath().Locate(path)) continue;
    const KIVIProduct_var below = node.Product()->FindInstance(product);
    if (!below) continue;
    // This has to be asked before Activate, after which the component would count as shown and
    // would not be announced. The erase also comes first, because Activate skips what is still in
    // m_hiddenBefore.
    if (announces && !KIVIPrdActivation_var(below)->IsActive()) NoteAdded(product, below);
    m_hiddenBefore.erase(below);
    Activate(below);
    ActivateAlong(path, node, below, announces);
  }
}

void PrdGraphDisplay::AnnounceMerge() {
  const auto show = [](const KIVIProductInSession_var& product, KIVNotification* change) {
    product->ConnectAndVisualize(change, /*redraw=*/1, /*allInstances=*/1);
  };
  // The entries are announced from the last to the first. Components that ActivateAlong has just
  // appended therefore come before those noted during the build.
  for (auto added = m_added.rbegin(); added != m_added.rend(); ++added) {
    show(added->first, KIVNew<KIVPrdProductAddedNotification>(added->first, added->second));
  }
  for (const KIVIProduct_var& kept : m_reused) show(kept, KIVNew<KIVPrdTotalNotification>(kept));
  ShowAnew(m_exchanged);
  if (!m_documentRoot) return;

  PrdRedraw(m_documentRoot);
  // The guard lives to the end of the function and so covers the dispatch below.
  const KIVPrdDispatchOff withoutQueue;
  DispatchCallbacks(KIVPrdGetRootEventDispatcher(),
                    KIVNew<KIVPrdMultiImportNotif>(m_documentRoot, 0));
}
