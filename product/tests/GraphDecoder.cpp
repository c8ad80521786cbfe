/*
 * Merges a product graph into a container, with the caller's function supplying the products for
 * its reference nodes. MergeGraph parks that function in session state, because the decoder comes
 * out of Init and is never handed it directly. LoadReference picks it up from there.
 */
#include "product/tests/GraphDecoder.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct Loader {
  std::function<KIVIProduct_var(KIVPrdReferenceNode*)> load;
};

}  // namespace

class TestGraphDecoder final : public KIVIPrdGraphDecode {
  KIV_CLASS(TestGraphDecoder)

 public:
  HRESULT ProductFound(KIVIProduct*, KIVPrdReferenceNode*, unsigned char) override { return S_OK; }
  HRESULT InstanceFound(KIVIProduct*, KIVPrdInstanceNode*) override { return S_OK; }
  HRESULT GetFactoryObject(KIVIContainer*, KIVBaseUnknown*&) override { return S_OK; }
  HRESULT GetIdentifier(KIVIProduct* product, KIVString& identifier) override {
    identifier = NameOf(product);
    return S_OK;
  }
  HRESULT LoadReference(KIVPrdReferenceNode* node, KIVIContainer*, KIVIProduct*& product) override {
    // Detach gives up the smart pointer's reference without releasing it, so the caller of
    // LoadReference takes over the product.
    product = KIVSessionState<Loader>().load(node).Detach();
    return S_OK;
  }
  HRESULT GetReferenceLink(KIVPrdReferenceNode*, _SEQUENCE_octet&) override { return E_FAIL; }
};
KIV_DEFINE_CLASS(TestGraphDecoder, KIVBaseUnknown, KIVCodeExtension, kTestGraph)
KIV_TIE(KIVIPrdGraphDecode, TestGraphDecoder)

bool MergeGraph(KIVPrdGraph& graph, const KIVIContainer_var& container,
                std::function<KIVIProduct_var(KIVPrdReferenceNode*)> load) {
  // Has to be set before LoadReference can run; it stays there after the return.
  KIVSessionState<Loader>().load = std::move(load);
  KIVIPrdGraphDecode_var decoder;
  Must(graph.Init(container, KIVPrdGraph::kMerge, decoder.Out()));
  return SUCCEEDED(graph.Open(container, KIVPrdGraph::kMerge, decoder));
}
