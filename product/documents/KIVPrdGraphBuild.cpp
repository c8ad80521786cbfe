// Builds the structure that a graph describes: first the references, from the lowest to the root,
// then the instances. A node that fails is left out, and the build goes on.

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocDescriptor.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVObject.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/documents/PrdCycles.h"
#include "product/documents/PrdGraphControl.h"
#include "product/documents/PrdGraphDisplay.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGraphDecode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

using Products = std::unordered_map<KIVString, KIVIProduct_var>;
using References = std::vector<KIVPrdReferenceNode*>;

KIVIProduct_var RootProductOf(KIVIContainer* container) {
  return PrdGiveDocRootProduct(PrdDocumentOf(container));
}

/// References that are about to be replaced. Each gets a provisional part number, so that its
/// successor can have the real one. At the end, a reference that is still in use gets its own
/// number back, or a derived one.
class PartNumbersAside {
 public:
  void Add(const KIVIProduct_var& reference) {
    const KIVUnicodeString number = reference->GetPartNumber();
    if (!m_numbers.try_emplace(reference, number).second) return;
    reference->SetPartNumber(number + "wrridkjeflafrhnpo1241");
  }

  void GiveBack() {
    for (const auto& [reference, number] : m_numbers) {
      if (!reference->IsNull()) PrdTakePartNumberAgain(reference, number);
    }
    m_numbers.clear();
  }

 private:
  std::unordered_map<KIVIProduct_var, KIVUnicodeString> m_numbers;
};

/// One run of KIVPrdGraph::Open, up to the display.
class Build {
 public:
  Build(KIVPrdReferenceNode* root, KIVIContainer* container, KIVIPrdGraphDecode* decoder,
        bool merges, Products& existing, PrdGraphDisplay& display)
      : m_root(root),
        m_container(container),
        m_decoder(decoder),
        m_merges(merges),
        m_checksControl(merges && !KIVIsEnvSet("KQ9_LOQ_NOCONTROLFORBB")),
        m_existing(existing),
        m_display(display) {}

  /// Whether a merge would add components to a product that data management controls. Reports it.
  bool IsRefused(const References& order) const {
    if (!m_checksControl) return false;
    for (KIVPrdReferenceNode* const father : order) {
      const KIVIProduct_var controlled =
          father->GetChildren().IsEmpty() ? nullptr : Controlling(father);
      if (!controlled) continue;
      PrdReportError(nullptr, KIVErrorTypeError, "ProductERR_1112", {controlled->GetPartNumber()});
      return true;
    }
    return false;
  }

  HRESULT CreateAllReferences(const References& order) {
    bool isWhole = true;
    for (KIVPrdReferenceNode* const node : order) {
      if (node != m_root && node->LoadRef() && !CreateReference(*node)) isWhole = false;
    }

    KIVIProduct_var root = Existing(*m_root);
    if (!root && m_merges) (void)m_decoder->LoadReference(m_root, m_container, root.Out());
    if (!root) root = RootProductOf(m_container);
    if (root) Found(*m_root, root);
    return isWhole ? S_OK : S_FALSE;
  }

  HRESULT CreateAllInstances(const References& order) {
    HRESULT result = S_OK;
    try {
      result = Fill(order);
    } catch (...) {  // the decoder is foreign code
      KIVAttempt("The end of a broken build", [&] { TidyUp(); });
      throw;
    }
    TidyUp();
    return result;
  }

 private:
  void TidyUp() {
    m_aside.GiveBack();
    // Deletes the references of this build that got no instance. Otherwise their part numbers would
    // stay taken.
    for (; !m_made.empty(); m_made.pop_back()) {
      KIVPrdRealPrivateServices::DeleteLocalRef(m_made.back(), /*force=*/0);
    }
  }

  HRESULT Fill(const References& order) {
    HRESULT result = S_OK;
    for (KIVPrdReferenceNode* const father : order) {
      if (father->GetChildren().IsEmpty()) continue;
      if (father->Product()) m_display.NoteFilled(father->Product());
      m_fitting.clear();
      for (void* const child : father->GetChildren()) {
        auto& node = *static_cast<KIVPrdInstanceNode*>(child);
        if (m_checksControl && LacksOwnDocument(*node.GetReferenceNode())) {
          result = KIVPrdGraph::kReferenceWithoutDocument;
          break;
        }
        if (!CreateInstance(node) && result == S_OK) result = S_FALSE;
      }
    }
    return result;
  }

  /// The product that the document had for this node before a merge; otherwise empty.
  KIVIProduct_var Existing(const KIVPrdNode& node) const {
    const auto found = m_merges ? m_existing.find(node.GetId()) : m_existing.end();
    return found == m_existing.end() ? nullptr : found->second;
  }

  // Found, Load, CreateReference and CreateInstance give a node of the graph its product. They
  // answer false when that fails, or when the decoder refuses the product.

  bool Found(KIVPrdReferenceNode& node, KIVIProduct* product) {
    node.SetProduct(product);
    return SUCCEEDED(m_decoder->ProductFound(product, &node, &node == m_root));
  }

  bool Found(KIVPrdInstanceNode& node, KIVIProduct* instance) {
    node.SetProduct(instance);
    return SUCCEEDED(m_decoder->InstanceFound(instance, &node));
  }

  bool Load(KIVPrdReferenceNode& node) {
    KIVIProduct_var product;
    const HRESULT result = m_decoder->LoadReference(&node, m_container, product.Out());
    if (FAILED(result) || !product) return false;
    if (result == S_OK) return Found(node, product);
    node.SetProduct(product);
    return true;
  }

  bool CreateReference(KIVPrdReferenceNode& node) {
    if (const KIVIProduct_var product = Existing(node)) return Found(node, product);
    if (!node.BuildToDo()) return Load(node);
    for (void* const instance : node.GetInstances()) {
      if (Existing(*static_cast<KIVPrdInstanceNode*>(instance))) return true;
    }

    const KIVIAsmPiecesFactory_var factory(m_container);
    KIVBaseUnknown_var prototype;
    if (!factory || FAILED(m_decoder->GetFactoryObject(m_container, prototype.Out()))) return false;
    const KIVIProduct_var product = factory->CreateReferenceProduct(node.GetId(), /*uniqueName=*/0,
                                                                    KIVISpecObject_var(prototype));
    if (!product) return false;
    m_made.push_back(product);
    return Found(node, product);
  }

  bool CreateInstance(KIVPrdInstanceNode& node) {
    KIVPrdReferenceNode& reference = *node.GetReferenceNode();
    const KIVIProduct_var existing = Existing(node);
    const KIVIProduct_var& father = node.GetFatherNode()->Product();
    if (existing && Stays(existing, reference)) {
      if (!reference.LoadRef()) m_display.NoteReused(existing);
      return Found(node, existing);
    }
    if (!father) return false;
    if (!PrdTakesComponents(father)) return true;

    const KIVIProduct_var instance = IsAnother(existing, reference) ? ExchangePart(node, existing)
                                     : existing                     ? Exchange(node, existing)
                                     : reference.LoadRef()          ? AddLoaded(node)
                                                                    : AddByLink(node);
    if (!instance) return false;
    if (reference.LoadRef()) PrdGraphDisplay::NoteLoadedInstance(instance);
    if (m_merges) m_display.NoteAdded(father, instance);
    if (existing) m_display.NoteSuccessor(existing, instance);
    return Found(node, instance);
  }

  /// Whether the graph now describes another document for this instance than the one that it uses.
  static bool IsAnother(const KIVIProduct_var& instance, KIVPrdReferenceNode& described) {
    const KIVIProduct_var reference = instance ? instance->GetReferenceProduct() : nullptr;
    const KIVIProduct_var product = described.LoadRef() ? described.Product() : nullptr;
    return product && KIVPrdIsItARootProduct(reference) && KIVPrdIsItARootProduct(product) &&
           product != reference;
  }

  static bool Stays(const KIVIProduct_var& instance, KIVPrdReferenceNode& described) {
    if (IsAnother(instance, described)) return false;
    const KIVIProduct_var reference = instance->GetReferenceProduct();
    return !reference || KIVPrdIsItARootProduct(reference) ||
           (described.LoadRef() && described.BuildToDo());
  }

  /// Whether the father may get an instance of the reference: not when the reference contains the
  /// father. No node of the graph contains itself, but a product that the application loads for a
  /// node can contain more than the graph tells.
  bool Fits(const KIVIProduct_var& father, const KIVIProduct_var& reference) {
    if (m_fitting.contains(reference)) return true;
    if (!reference || !reference->GetReferenceProduct()) return false;
    if (PrdTestCycle(father, reference, /*partNumbers=*/0)) return false;
    m_fitting.insert(reference);
    return true;
  }

  // The ways to make the instance of a node. Each answers an empty handle on failure.

  KIVIProduct_var AddLoaded(KIVPrdInstanceNode& node) {
    const KIVIProduct_var& father = node.GetFatherNode()->Product();
    const KIVIProduct_var& reference = node.GetReferenceNode()->Product();
    return Fits(father, reference) ? father->AddProduct(reference, nullptr) : nullptr;
  }

  KIVIProduct_var AddByLink(KIVPrdInstanceNode& node) {
    _SEQUENCE_octet link;
    KIVIProduct_var instance;
    if (SUCCEEDED(m_decoder->GetReferenceLink(node.GetReferenceNode(), link))) {
      (void)KIVPrdServices::CreatePartInstanceByLink(node.GetFatherNode()->Product(), link,
                                                     node.GetId(), instance);
    }
    return instance;
  }

  KIVIProduct_var ExchangePart(KIVPrdInstanceNode& node, const KIVIProduct_var& existing) {
    const KIVIProduct_var& father = node.GetFatherNode()->Product();
    const KIVIProduct_var& reference = node.GetReferenceNode()->Product();
    KIVIProduct_var instance;
    if (!Fits(father, reference) || !father->ReplaceProduct(existing, reference, instance)) {
      return nullptr;
    }
    m_display.NoteExchanged(father);
    m_existing[node.GetId()] = instance;
    return instance;
  }

  KIVIProduct_var Exchange(KIVPrdInstanceNode& node, const KIVIProduct_var& existing) {
    KIVPrdReferenceNode& reference = *node.GetReferenceNode();
    const KIVIProduct_var& father = node.GetFatherNode()->Product();
    m_aside.Add(existing->GetReferenceProduct());
    KIVIProduct_var instance;
    if (!Load(reference) || !Fits(father, reference.Product()) ||
        !father->ReplaceProduct(existing, reference.Product(), instance)) {
      return nullptr;
    }
    m_display.NoteExchanged(father);
    m_existing[node.GetId()] = instance;
    m_existing[reference.GetId()] = reference.Product();
    return instance;
  }

  // Products that a merge must not change

  /// The nearest product, from this node upwards, that data management controls; otherwise empty.
  KIVIProduct_var Controlling(KIVPrdReferenceNode* node) const {
    std::unordered_set<const KIVPrdNode*> passed;
    while (node != m_root && passed.insert(node).second) {
      if (const KIVIProduct_var product = Existing(*node)) {
        return PrdIsUnderControl(product) ? product : nullptr;
      }
      if (node->GetInstances().IsEmpty()) break;
      node = static_cast<KIVPrdInstanceNode*>(node->GetInstances()[1])->GetFatherNode();
    }
    return nullptr;
  }

  /// Whether the graph describes a product document for the node, while the existing product of the
  /// node is the root of no document.
  bool LacksOwnDocument(KIVPrdReferenceNode& node) const {
    const KIVIProduct_var product = Existing(node);
    if (!product || PrdGiveDocRootProduct(PrdDocumentOf(product)) == product) return false;
    const KIVIDocDescriptor_var description = KIVBaseUnknown_var::Adopt(node.GetDocDesc(1));
    return description && description->GetTypeName() == "KIVProduct";
  }

  KIVPrdReferenceNode* const m_root;
  KIVIContainer* const m_container;
  KIVIPrdGraphDecode* const m_decoder;
  const bool m_merges;
  const bool m_checksControl;
  Products& m_existing;
  PrdGraphDisplay& m_display;
  PartNumbersAside m_aside;
  /// References that were built, from the lowest to the root.
  std::vector<KIVIProduct_var> m_made;
  /// References that were found not to contain the father that gets its components now.
  std::unordered_set<KIVIProduct_var> m_fitting;
};

/// Fills `products` with the products that the document has, by the identifiers that the decoder
/// tells. The first product with an identifier counts. Inactive products are entered too, since the
/// graph would otherwise build them a second time.
void Identify(const KIVIProduct_var& root, KIVIPrdGraphDecode* decoder, Products& products) {
  const auto enter = [&](const KIVIProduct_var& identified, const KIVIProduct_var& product) {
    KIVString id;
    if (identified && SUCCEEDED(decoder->GetIdentifier(identified, id))) {
      products.try_emplace(id, product);
    }
  };
  enter(root, root);
  KIVListValKIVBaseUnknown_var* below = nullptr;
  (void)KIVIPrdGhost_var(root)->ListAllChildren(/*includeInactive=*/1, "KIVIProduct", below);
  for (const KIVIProduct_var product : TakeList(below)) {
    const KIVIProduct_var reference = product->GetReferenceProduct();
    const KIVIProduct_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    // The merge may take away the place in which `product` is seen. What the father's reference
    // stores lasts as long as another place shows it.
    const KIVIProduct_var& lasting = stored ? stored : product;
    enter(product, lasting);
    enter(stored, lasting);
    enter(reference, reference);
  }
}

}  // namespace

HRESULT KIVPrdGraph::Init(KIVIContainer* container, int mode, KIVIPrdGraphDecode*& decoder) {
  decoder = nullptr;
  if (const HRESULT result = ReorderReferences(); FAILED(result)) return result;
  m_decoder = KIVNew<KIVObject>(m_name.c_str());
  KIVIPrdGraphDecode_var answering(m_decoder);
  if (!answering) return E_NOINTERFACE;
  if (mode == kMerge) {
    const KIVIProduct_var root = RootProductOf(container);
    if (!root) return E_FAIL;
    Identify(root, answering, m_existing);
  }
  decoder = answering.Detach();
  return S_OK;
}

HRESULT KIVPrdGraph::Open(KIVIContainer* container, int mode, KIVIPrdGraphDecode* decoder) {
  if (!container || !decoder || m_order.empty()) return E_FAIL;
  PrdGraphDisplay display(RootProductOf(container));
  Build build(m_root, container, decoder, mode == kMerge, m_existing, display);
  if (build.IsRefused(m_order)) return kFatherUnderControl;
  const HRESULT references = build.CreateAllReferences(m_order);
  const HRESULT instances = build.CreateAllInstances(m_order);
  display.RecordForUndo();
  // The components were added without a check of their part numbers. It is done here for all of
  // them at once.
  (void)KIVPrdDocServices::CheckAndReportPartNumberConflicts(PrdDocumentOf(container));
  if (FAILED(instances)) {
    display.AnnounceMerge();  // the rest was built; Visualize would hide what lies on no path
    return instances;
  }

  if (!KIVPrdSettings::NoDefaultShapesOnOpen()) PrdGraphDisplay::PreProcess();
  const HRESULT shown = display.Visualize(*m_root, mode);
  if (FAILED(shown)) return shown;
  if (KIVPrdNewVisuMode()) RestoreBindParameters();
  return references == S_OK && instances == S_OK && shown == S_OK ? S_OK : S_FALSE;
}
