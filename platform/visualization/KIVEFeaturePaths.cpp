// Makes the paths to connectors, shapes and parameters. Paths to products are made in product/view.

#include <vector>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/visualization/KIVIBuildPath.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVPathElement.h"

// The path to a connector is the path to the object that holds it, followed by the object the
// connector points to.
class KIVEConnectorPath final : public KIVIPathAccess {
  KIV_CLASS(KIVEConnectorPath)

 public:
  KIVPathElement* ExtractPathElement() override {
    const KIVIConnector_var connector(this);
    const KIVIPathAccess_var holder(connector ? connector->GiveAssociatedConnectable() : nullptr);
    KIVPathElement_var path =
        KIVPathElement_var::Adopt(holder ? holder->ExtractPathElement() : nullptr);
    // Without a holder, or when the holder gives no path, the result starts out empty instead of
    // null.
    if (!path) path = KIVNew<KIVPathElement>();
    const KIVBaseUnknown_var pointed(connector ? connector->GiveReferenceObject() : nullptr);
    // The pointed object may already be on the holder's path, and must not appear twice.
    if (!path->FindElement(pointed.Get())) path->AddChildElement(pointed);
    // Gives up ownership, so the path outlives this method and belongs to the caller.
    return path.Detach();
  }
};

KIV_DEFINE_CLASS(KIVEConnectorPath, KIVBaseUnknown, KIVCodeExtension, "CONNECTOR")
KIV_TIE(KIVIPathAccess, KIVEConnectorPath)

class KIVEFeatureBuildPath final : public KIVIBuildPath {
  KIV_CLASS(KIVEFeatureBuildPath)

 public:
  HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) override {
    if (!path) return E_POINTER;
    // Works on a copy, so the caller's context stays unchanged.
    KIVPathElement_var result =
        context ? KIVNew<KIVPathElement>(*context) : KIVNew<KIVPathElement>();
    std::vector<KIVISpecObject_var> upward;
    // Climbs from the feature through its fathers and stops at the top, or at the first one that
    // the context already holds. If the feature itself is there, nothing is added.
    for (KIVISpecObject_var feature(this); feature && !result->FindElement(feature.GetComponent());
         feature = feature->GetFather()) {
      upward.push_back(feature);
    }
    // The climb collected the features from the bottom up, so they are added from the back. For a
    // face in a shape, upward is face, shape and the path becomes shape, face.
    for (; !upward.empty(); upward.pop_back()) result->AddChildElement(upward.back());
    *path = result.Detach();
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEFeatureBuildPath, KIVBaseUnknown, KIVCodeExtension, "SHAPE", "SHAPEELEMENT",
                 "Literal", "ParameterSet", "RelationSet", "Relation")
KIV_TIE(KIVIBuildPath, KIVEFeatureBuildPath)
