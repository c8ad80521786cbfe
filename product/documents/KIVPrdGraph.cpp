// The nodes of a graph and their order. KIVPrdGraphBuild.cpp makes the products.

#include "product/documents/KIVPrdGraph.h"

#include <unordered_set>
#include <utility>

#include "platform/exchange/KIVWBSServices.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"

namespace {

/// The number of graphs that exist. Like KIVPrdServices::LockForPrdGraph, it outlasts a session.
int g_livingGraphs = 0;

// Answers a plain pointer, while the table keeps the ownership. The node lies on the heap, so the
// pointer stays valid when the table grows; it ends when the node is erased.
template <class Table>
auto* Find(const Table& table, const KIVString& id) {
  const auto found = table.find(id);
  return found == table.end() ? nullptr : found->second.get();
}

}  // namespace

unsigned char KIVPrdServices::LockForPrdGraph = 0;

void KIVPrdProductNode::SetProduct(KIVIProduct* product) { m_product = product; }

// Detaches a temporary handle, so that the caller gets a reference of its own and m_product keeps
// its value.
KIVIProduct* KIVPrdProductNode::GetProduct() { return KIVIProduct_var(m_product).Detach(); }

KIVBaseUnknown* KIVPrdReferenceNode::GetDocDesc(int index) {
  if (index < 1 || index > m_descriptions.Size()) return nullptr;
  return KIVBaseUnknown_var(m_descriptions[index]).Detach();
}

// An index outside the list does not leave a gap: with two descriptions, index 5 stores the new
// one at position 3, and so does index 0.
void KIVPrdReferenceNode::SetDocDesc(KIVBaseUnknown* description, int index) {
  if (index >= 1 && index <= m_descriptions.Size()) {
    m_descriptions[index] = description;
  } else {
    m_descriptions.Append(KIVBaseUnknown_var(description));
  }
}

// Both lists hold plain pointers and the destructor does not take them out. Whoever deletes an
// instance node alone must first clear it from them, as ResetAsPart does. Neither node may be
// null, which CreateInstanceNode checks beforehand.
KIVPrdInstanceNode::KIVPrdInstanceNode(const KIVString& id, KIVPrdReferenceNode* reference,
                                       KIVPrdReferenceNode* father)
    : KIVPrdProductNode(id), m_reference(reference), m_father(father) {
  KIVPrdReferenceNode* const _refNode = reference;
  KIV_ASSERT(_refNode != NULL);
  father->GetChildren().Append(this);
  reference->GetInstances().Append(this);
}

void KIVPrdPCONode::AddLink(KIVPrdInstanceNode* node) {
  if (node) m_links.Append(node);
}

void KIVPrdPCONode::SetPCO(KIVIBasicPCO* pco) { m_pco = pco; }

KIVIBasicPCO* KIVPrdPCONode::GetPCO() { return KIVIBasicPCO_var(m_pco).Detach(); }

KIVPrdGraph::KIVPrdGraph(const KIVString& name) : m_name(name) {
  ++g_livingGraphs;
  KIVPrdServices::LockForPrdGraph = 1;
}

// The lock falls only with the last graph: of two graphs, the first to go leaves the count at 1
// and the lock at 1, the second brings both to 0.
KIVPrdGraph::~KIVPrdGraph() { KIVPrdServices::LockForPrdGraph = --g_livingGraphs > 0; }

HRESULT KIVPrdGraph::CreateRootNode(const KIVString& id, KIVPrdReferenceNode*& node) {
  node = m_root && m_root->GetId() == id ? m_root : nullptr;
  if (node) return S_FALSE;
  // CreateReferenceNode would accept an identifier that a reference already has, so an ordinary
  // reference is kept from becoming the root here.
  if (m_root || IdIsUsedInGraph(id)) return E_FAIL;
  const HRESULT result = CreateReferenceNode(id, /*buildToDo=*/1, node, /*loadRef=*/1, "");
  m_root = node;
  return result;
}

HRESULT KIVPrdGraph::CreateReferenceNode(const KIVString& id, unsigned char buildToDo,
                                         KIVPrdReferenceNode*& node, unsigned char loadRef,
                                         KIVUnicodeString documentType) {
  node = GetReferenceNode(id);
  if (node) {
    // Has to come before SetBuildToDo, which clears the flag that is tested here. A second
    // declaration as a part therefore resets nothing.
    if (documentType == "KIVPart" && !buildToDo && node->BuildToDo()) ResetAsPart(*node);
    node->SetBuildToDo(buildToDo);
    return S_OK;
  }
  if (IdIsUsedInGraph(id)) return E_FAIL;
  node = (m_references[id] = std::make_unique<KIVPrdReferenceNode>(id, buildToDo, loadRef)).get();
  return S_OK;
}

// Deletes the instances and children of the node in three steps: collect the lists that can point
// to them, filter these lists, then erase the nodes.
void KIVPrdGraph::ResetAsPart(KIVPrdReferenceNode& node) {
  // A set, since a node that is placed under itself has the same instance in both lists, and it
  // must be erased only once.
  std::unordered_set<void*> doomed(node.GetInstances().begin(), node.GetInstances().end());
  doomed.insert(node.GetChildren().begin(), node.GetChildren().end());
  std::unordered_set<KIVRawCollPV*> lists;
  for (void* const each : doomed) {
    auto* const instance = static_cast<KIVPrdInstanceNode*>(each);
    lists.insert(&instance->GetFatherNode()->GetChildren());
    lists.insert(&instance->GetReferenceNode()->GetInstances());
  }
  for (const auto& [id, pco] : m_pcos) lists.insert(&pco->GetLinks());

  for (KIVRawCollPV* const list : lists) {
    // The list is emptied first and refilled with the survivors in their old order.
    for (void* const each : std::exchange(*list, {})) {
      if (!doomed.contains(each)) list->Append(each);
    }
  }
  for (void* const each : doomed) {
    // Erases by iterator, because the identifier belongs to the node that is being deleted.
    m_instances.erase(m_instances.find(static_cast<KIVPrdInstanceNode*>(each)->GetId()));
  }
  node.SetProduct(nullptr);
  node.SetData({});
}

HRESULT KIVPrdGraph::CreateInstanceNode(const KIVString& id, KIVPrdReferenceNode* reference,
                                        KIVPrdReferenceNode* father, KIVPrdInstanceNode*& node) {
  node = GetInstanceNode(id);
  if (node) return S_FALSE;
  // The instances need no test, as the look-up above found none with this identifier.
  if (!reference || !father || IdIsUsedByAReference(id) || IdIsUsedByAPCO(id)) return E_FAIL;
  node = (m_instances[id] = std::make_unique<KIVPrdInstanceNode>(id, reference, father)).get();
  return S_OK;
}

HRESULT KIVPrdGraph::CreatePCONode(const KIVString& id, KIVPrdPCONode* father,
                                   KIVPrdPCONode*& node) {
  node = GetPCONode(id);
  if (node) return S_FALSE;
  if (IdIsUsedInGraph(id)) return E_FAIL;
  node = (m_pcos[id] = std::make_unique<KIVPrdPCONode>(id, father)).get();
  return S_OK;
}

KIVPrdNode* KIVPrdGraph::GetNode(const KIVString& id) {
  if (KIVPrdNode* const reference = GetReferenceNode(id)) return reference;
  if (KIVPrdNode* const instance = GetInstanceNode(id)) return instance;
  return GetPCONode(id);
}

KIVPrdReferenceNode* KIVPrdGraph::GetReferenceNode(const KIVString& id) {
  return Find(m_references, id);
}

KIVPrdInstanceNode* KIVPrdGraph::GetInstanceNode(const KIVString& id) {
  return Find(m_instances, id);
}

KIVPrdPCONode* KIVPrdGraph::GetPCONode(const KIVString& id) { return Find(m_pcos, id); }

// Puts each reference node behind the nodes below it. Uses a stack of its own and no recursion,
// since a graph can have any depth.
HRESULT KIVPrdGraph::ReorderReferences() {
  struct Step {
    KIVPrdReferenceNode* node;
    int walkedChildren;
  };
  m_order.clear();
  if (!m_root) return E_FAIL;
  std::vector<KIVPrdReferenceNode*> order;
  // A missing entry means not reached yet, false means on the current way down from the root, true
  // means already in the order. With A and B under the root and C under both, the order is C, A,
  // B, root; C is entered once.
  std::unordered_map<const KIVPrdReferenceNode*, bool> isDone{{m_root, false}};
  for (std::vector<Step> way{{m_root, 0}}; !way.empty();) {
    auto& [node, walked] = way.back();
    if (walked == node->GetChildren().Size()) {
      isDone[node] = true;
      order.push_back(node);
      way.pop_back();
      continue;
    }
    KIVPrdReferenceNode* const below =
        static_cast<KIVPrdInstanceNode*>(node->GetChildren()[++walked])->GetReferenceNode();
    const auto [entry, isNew] = isDone.try_emplace(below, false);
    if (isNew) {
      way.push_back({below, 0});
    } else if (!entry->second) {
      return E_FAIL;  // the node contains itself
    }
  }
  // Stored only when the walk succeeds. After a failure m_order stays empty, and Open refuses to
  // build.
  m_order = std::move(order);
  return S_OK;
}
