#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;
class KIVPrdInstanceNode;
class KIVPrdReferenceNode;

/// Supplies what a KIVPrdGraph needs while it builds products. Answered by the application, on the
/// late type that is named like the graph.
///
/// When an operation fails for a node, the build goes on without that node, and KIVPrdGraph::Open
/// answers S_FALSE. But an instance whose InstanceFound has failed stays in the document. The next
/// graph that is merged into this document (KIVPrdGraph::kMerge) does not recognize it, and adds a
/// second one. To have the whole build taken back, throw.
KIV_INTERFACE(KIVIPrdGraphDecode, "{D6925B0A-6A01-11D5-A3CA-00D0B7668DB6}")
class KIVIPrdGraphDecode : public virtual KIVBaseUnknown {
 public:
  /// A reference node has got its product.
  virtual HRESULT ProductFound(KIVIProduct* product, KIVPrdReferenceNode* node,
                               unsigned char isRoot) = 0;

  /// An instance node has got its product.
  virtual HRESULT InstanceFound(KIVIProduct* instance, KIVPrdInstanceNode* node) = 0;

  virtual HRESULT GetFactoryObject(KIVIContainer* container, KIVBaseUnknown*& object) = 0;

  /// The identifier of the node that stands for a product which exists already.
  virtual HRESULT GetIdentifier(KIVIProduct* product, KIVString& identifier) = 0;

  /// The product of a reference node. After S_FALSE, ProductFound is not called.
  virtual HRESULT LoadReference(KIVPrdReferenceNode* node, KIVIContainer* container,
                                KIVIProduct*& product) = 0;

  /// The stored link to a reference that stays unloaded.
  virtual HRESULT GetReferenceLink(KIVPrdReferenceNode* node, _SEQUENCE_octet& link) = 0;
};
