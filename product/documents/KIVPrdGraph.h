#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVSequence.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIBasicPCO)
class KIVIContainer;
class KIVPrdInstanceNode;

/// A node of a KIVPrdGraph, which owns it.
class KIVPrdNode {
 public:
  explicit KIVPrdNode(const KIVString& id) : m_id(id) {}
  KIVPrdNode(const KIVPrdNode&) = delete;
  KIVPrdNode& operator=(const KIVPrdNode&) = delete;
  virtual ~KIVPrdNode() = default;

  const KIVString& GetId() const { return m_id; }

  /// Bytes kept for the caller.
  void SetData(const _SEQUENCE_octet& data) { m_data = data; }
  const _SEQUENCE_octet& GetData() { return m_data; }

 private:
  const KIVString m_id;
  _SEQUENCE_octet m_data;
};

/// A node that stands for a product.
class KIVPrdProductNode : public KIVPrdNode {
 public:
  using KIVPrdNode::KIVPrdNode;

  void SetProduct(KIVIProduct* product);

  /// The product of this node, which the caller has to release. Null until it is known.
  KIVIProduct* GetProduct();

  /// The product of this node, as a handle.
  const KIVIProduct_var& Product() const { return m_product; }

 private:
  KIVIProduct_var m_product;
};

/// A node that stands for a reference product.
class KIVPrdReferenceNode : public KIVPrdProductNode {
 public:
  KIVPrdReferenceNode(const KIVString& id, unsigned char buildToDo, unsigned char loadRef)
      : KIVPrdProductNode(id), m_buildToDo(buildToDo), m_loadRef(loadRef) {}

  /// The n-th description of a document, counted from 1; null when there is none. The caller
  /// releases it.
  KIVBaseUnknown* GetDocDesc(int index);
  int GetDocDescCount() { return m_descriptions.Size(); }

  /// Replaces the description of a document at `index`, or appends one when there is none.
  void SetDocDesc(KIVBaseUnknown* description, int index);

  /// The KIVPrdInstanceNode objects placed under this reference.
  KIVRawCollPV& GetChildren() { return m_children; }
  void RemoveChild(KIVPrdInstanceNode* node) { m_children.RemoveValue(node); }

  /// The KIVPrdInstanceNode objects of this reference.
  KIVRawCollPV& GetInstances() { return m_instances; }
  void RemoveInstance(KIVPrdInstanceNode* node) { m_instances.RemoveValue(node); }

  /// Whether the graph makes the product itself; otherwise the decoder loads it. Once false, this
  /// stays false.
  unsigned char BuildToDo() { return m_buildToDo; }
  void SetBuildToDo(unsigned char on) { m_buildToDo = m_buildToDo && on; }

  /// Whether the product is made or loaded before its instances. Otherwise each instance is made
  /// from a link, also while the document is closed.
  unsigned char LoadRef() { return m_loadRef; }
  void SetLoadRef(unsigned char on) { m_loadRef = on; }

 private:
  KIVListValKIVBaseUnknown_var m_descriptions;
  KIVRawCollPV m_children;
  KIVRawCollPV m_instances;
  unsigned char m_buildToDo;
  unsigned char m_loadRef;
};

/// An instance of a reference node under a father node.
class KIVPrdInstanceNode : public KIVPrdProductNode {
 public:
  /// Enters itself in the lists of both nodes.
  KIVPrdInstanceNode(const KIVString& id, KIVPrdReferenceNode* reference,
                     KIVPrdReferenceNode* father);

  KIVPrdReferenceNode* GetReferenceNode() const { return m_reference; }
  KIVPrdReferenceNode* GetFatherNode() const { return m_father; }

  /// The position of the instance. It is kept for the caller: the build does not apply it.
  void SetPosition(const KIVMathTransformation& position) { m_position = position; }
  const KIVMathTransformation& GetPosition() { return m_position; }

  /// Adds the number of a path. The instances with this number form a path down from the root, and
  /// the products on it are shown, also those that the user had hidden.
  void AddPathIndex(int index) { m_path.Append(index); }
  const KIVRawCollint& GetPath() { return m_path; }

  /// Whether the reference node has the flag LoadRef.
  unsigned char IsIsolated() { return m_reference->LoadRef(); }

 private:
  KIVMathTransformation m_position;
  KIVPrdReferenceNode* const m_reference;
  KIVPrdReferenceNode* const m_father;
  KIVRawCollint m_path;
};

/// A node that stands for a configuration object of an application (KIVIBasicPCO), with the
/// instance nodes that it links.
class KIVPrdPCONode : public KIVPrdNode {
 public:
  KIVPrdPCONode(const KIVString& id, KIVPrdPCONode* father) : KIVPrdNode(id), m_father(father) {}

  void AddLink(KIVPrdInstanceNode* node);

  /// KIVPrdInstanceNode objects.
  KIVRawCollPV& GetLinks() { return m_links; }

  KIVPrdPCONode* GetFatherNode() { return m_father; }
  void SetPCO(KIVIBasicPCO* pco);

  /// The configuration object, which the caller releases.
  KIVIBasicPCO* GetPCO();

 private:
  KIVRawCollPV m_links;
  KIVPrdPCONode* const m_father;
  KIVIBasicPCO_var m_pco;
};

/// A product structure described from outside, node by node, and then built in a container.
///
/// The graph owns its nodes. An identifier names one node, whatever its kind. Create the root, then
/// the other nodes, then call Init and Open with one container and one mode.
class KIVPrdGraph {
 public:
  /// Modes. With kMerge (a *merge*), Open keeps the products that the document has where they are,
  /// exchanges those that are described with another part, and adds the missing ones. The decoder
  /// (KIVIPrdGraphDecode) tells the identifiers of the existing products, and can give them another
  /// position in InstanceFound. In any other mode Open builds everything anew.
  static constexpr int kMerge = 0;
  static constexpr int kBuildAndRefresh = 1;

  /// Why Open fails in the mode kMerge. A reference is described as a product document but is the
  /// root of none: its father gets neither this component nor those after it, and the rest is
  /// built. Components are described below a product that data management controls
  /// ("ProductERR_1112"): nothing is built.
  static constexpr auto kReferenceWithoutDocument = static_cast<HRESULT>(-5);
  static constexpr auto kFatherUnderControl = static_cast<HRESULT>(-6);

  /// `name` is the late type that answers KIVIPrdGraphDecode.
  explicit KIVPrdGraph(const KIVString& name);
  ~KIVPrdGraph();

  /// The Create functions answer the existing node when a node is declared again: S_OK for a
  /// reference, S_FALSE for the others. E_FAIL when a node of another kind has the identifier. A
  /// reference that was to be built can be declared again as a "KIVPart" that is not to be built.
  /// The nodes of its instances and children are then deleted.
  HRESULT CreateRootNode(const KIVString& id, KIVPrdReferenceNode*& node);
  HRESULT CreateReferenceNode(const KIVString& id, unsigned char buildToDo,
                              KIVPrdReferenceNode*& node, unsigned char loadRef,
                              KIVUnicodeString documentType);
  HRESULT CreateInstanceNode(const KIVString& id, KIVPrdReferenceNode* reference,
                             KIVPrdReferenceNode* father, KIVPrdInstanceNode*& node);
  HRESULT CreatePCONode(const KIVString& id, KIVPrdPCONode* father, KIVPrdPCONode*& node);

  /// The look-ups answer null for an unknown identifier.
  KIVPrdNode* GetNode(const KIVString& id);
  KIVPrdReferenceNode* GetReferenceNode(const KIVString& id);
  KIVPrdInstanceNode* GetInstanceNode(const KIVString& id);
  KIVPrdPCONode* GetPCONode(const KIVString& id);
  KIVPrdReferenceNode* GetRootNode() { return m_root; }
  int IdIsUsedInGraph(const KIVString& id) { return GetNode(id) != nullptr; }
  int IdIsUsedByAReference(const KIVString& id) { return m_references.contains(id); }
  int IdIsUsedByAnInstance(const KIVString& id) { return m_instances.contains(id); }
  int IdIsUsedByAPCO(const KIVString& id) { return m_pcos.contains(id); }

  /// Kept for the caller.
  void SetPathCount(int count) { m_pathCount = count; }
  int GetPathCount() { return m_pathCount; }

  /// Prepares Open: orders the reference nodes, and makes the application's object that supplies
  /// products for them. The caller releases this `decoder`. E_FAIL when a reference contains
  /// itself, at any depth.
  HRESULT Init(KIVIContainer* container, int mode, KIVIPrdGraphDecode*& decoder);

  /// Builds the products. E_FAIL without Init. S_FALSE when some nodes failed: these products are
  /// missing, or as they were. Merge again, with Init and Open, once the reason is gone.
  HRESULT Open(KIVIContainer* container, int mode, KIVIPrdGraphDecode* decoder);

 private:
  template <class Node>
  using Table = std::unordered_map<KIVString, std::unique_ptr<Node>>;

  void ResetAsPart(KIVPrdReferenceNode& node);
  HRESULT ReorderReferences();

  const KIVString m_name;
  KIVPrdReferenceNode* m_root = nullptr;
  Table<KIVPrdReferenceNode> m_references;
  Table<KIVPrdInstanceNode> m_instances;
  Table<KIVPrdPCONode> m_pcos;
  /// Each node after the nodes below it; the root last.
  std::vector<KIVPrdReferenceNode*> m_order;
  /// The products that a merge has found in the document, by identifier.
  std::unordered_map<KIVString, KIVIProduct_var> m_existing;
  KIVBaseUnknown_var m_decoder;
  int m_pathCount = 0;
};
