#pragma once

#include "platform/system/KIVSequence.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIBasicPCO;
class KIVIContainer;
class KIVMathTransformation;
class KIVPrdInstanceNode;

/// A node of a KIVPrdGraph, which owns it.
class KIVPrdNode {
 public:
  virtual ~KIVPrdNode();

  /// Bytes kept for the caller.
  void SetData(const _SEQUENCE_octet& data);
  const _SEQUENCE_octet& GetData();
};

/// A node that stands for a product.
class KIVPrdProductNode : public KIVPrdNode {
 public:
  void SetProduct(KIVIProduct* product);

  /// With a reference; null until the product is known.
  KIVIProduct* GetProduct();
};

/// A reference product.
class KIVPrdReferenceNode : public KIVPrdProductNode {
 public:
  /// The descriptions of its documents count from 1. With a reference; null outside the range.
  KIVBaseUnknown* GetDocDesc(int index);
  int GetDocDescCount();

  /// Replaces the description at `index`, or appends when there is none.
  void SetDocDesc(KIVBaseUnknown* description, int index);

  /// The KIVPrdInstanceNode objects placed under this reference.
  KIVRawCollPV& GetChildren();
  void RemoveChild(KIVPrdInstanceNode* node);

  /// The KIVPrdInstanceNode objects of this reference.
  KIVRawCollPV& GetInstances();
  void RemoveInstance(KIVPrdInstanceNode* node);

  /// Whether the graph makes the product itself. The flag can only be lowered.
  unsigned char BuildToDo();
  void SetBuildToDo(unsigned char on);

  /// Whether the product is obtained before its instances are built.
  unsigned char LoadRef();
  void SetLoadRef(unsigned char on);
};

/// An instance of a reference node under a father node.
class KIVPrdInstanceNode : public KIVPrdProductNode {
 public:
  /// Kept for the caller: the build does not apply it.
  void SetPosition(const KIVMathTransformation& position);
  const KIVMathTransformation& GetPosition();

  /// Notes a path to which the instance belongs.
  void AddPathIndex(int index);
  const KIVRawCollint& GetPath();

  /// The LoadRef flag of its reference node.
  unsigned char IsIsolated();
};

/// A configuration object and the instances that it links.
class KIVPrdPCONode : public KIVPrdNode {
 public:
  void AddLink(KIVPrdInstanceNode* node);

  /// KIVPrdInstanceNode objects.
  KIVRawCollPV& GetLinks();

  KIVPrdPCONode* GetFatherNode();
  void SetPCO(KIVIBasicPCO* pco);

  /// With a reference.
  KIVIBasicPCO* GetPCO();
};

/// A product structure described from outside, node by node, and then built in a container.
///
/// The graph owns its nodes. An identifier names one node, whatever its kind.
class KIVPrdGraph {
 public:
  /// `name` is the late type that answers KIVIPrdGraphDecode.
  explicit KIVPrdGraph(const KIVString& name);
  ~KIVPrdGraph();

  /// Each of these hands out the existing node with S_FALSE when it is declared again, and answers
  /// E_FAIL when a node of another kind has the identifier.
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
  KIVPrdReferenceNode* GetRootNode();
  int IdIsUsedInGraph(const KIVString& id);
  int IdIsUsedByAReference(const KIVString& id);
  int IdIsUsedByAnInstance(const KIVString& id);
  int IdIsUsedByAPCO(const KIVString& id);

  /// Kept for the caller.
  void SetPathCount(int count);
  int GetPathCount();

  /// Orders the references and makes the decoder. E_FAIL when a reference contains itself.
  HRESULT Init(KIVIContainer* container, int mode, KIVIPrdGraphDecode*& decoder);

  /// Builds the products. S_FALSE when some nodes failed; E_FAIL, -5 or -6 when the build stopped.
  HRESULT Open(KIVIContainer* container, int mode, KIVIPrdGraphDecode* decoder);
};
