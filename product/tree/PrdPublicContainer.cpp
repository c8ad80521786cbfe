// The node "Publications", and the nodes below it.

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVError.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/tree/KIVNavigInstance.h"
#include "platform/visualization/KIVIBuildPath.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/tree/PrdGroups.h"
#include "product/tree/PrdNodes.h"

namespace {

KIVUnicodeString PublicName(const KIVISpecAttrAccess_var& publication) {
  return publication ? publication->GetString(kPrdKeys.PUBLISHING_PubName) : "";
}

/// Whether the connector has lost its target. False also when it cannot be evaluated.
bool LeadsNowhere(const KIVIConnector_var& connector) {
  if (connector->GiveConnectorType() != "CONNECTOR" || connector->GiveReferenceObject()) {
    return false;
  }
  try {
    const KIVNoLoadScope noLoad;
    return connector->Evaluate("KIVGeometry", nullptr).IsEmpty();
  } catch (const KIVThrownError&) {
    return false;
  }
}

bool IsUnresolved(const KIVIPrdObjectPublisher_var& publisher, const KIVUnicodeString& name) {
  if (!publisher || name.IsEmpty()) return false;
  const KIVBaseUnknown_var target = PrdPublishedObject(publisher, name);
  const KIVIConnector_var connector(target);
  return connector ? LeadsNowhere(connector) : !target || !target->Answers<KIVIBuildPath>();
}

}  // namespace

KIV_DEFINE_CLASS(PrdPublicContainer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, PrdPublicContainer)
KIV_TIE(KIVINavigateObjectModify, PrdPublicContainer)

KIVListValKIVUnicodeString* PrdPublicContainer::GetIdentificators() {
  return PrdNewGroupText("Publications");
}

KIVListValKIVBaseUnknown_var* PrdPublicContainer::GetChildren() {
  if (!m_product) return nullptr;
  KIVListValKIVBaseUnknown_var named;
  for (const KIVIPrdPublication_var publication :
       TakeList(m_product->ListValues(kPrdKeys.ASMPRODUCT_PubConnectors, "KIVIPrdPublication"))) {
    if (!publication->GetName().IsEmpty()) named.Append(publication);
  }
  return NewListOrNull(std::move(named));
}

KIVPathElement* PrdPublicContainer::GetPath(int& done) {
  done = 1;
  return nullptr;
}

class PrdPublicContainerNode final : public KIVNodeExtension {
  KIV_CLASS(PrdPublicContainerNode)

 public:
  /// Redraws the node and its publications. Called whenever the product lists its children, since a
  /// publication can lead to one of them.
  void UpdateElem(KIVNavigInstance* instance) override {
    PrdClearActiveMark(this);
    const KIVINavigateObject_var group(instance ? instance->GetReference() : nullptr);
    if (!group) return;
    for (const KIVIRedrawEvent_var publication : TakeList(group->GetChildren())) {
      publication->RefreshState();
    }
  }
};

KIV_DEFINE_CLASS(PrdPublicContainerNode, KIVNodeExtension, KIVDataExtension,
                 "PrdPublicContainer_node")
KIV_TIE(KIVINavigModify, PrdPublicContainerNode)

/// A publication in the tree. It is shown by its public name, and selecting it selects the
/// published object.
class PrdPublicMember final : public KIVINavigateObject,
                              public KIVINavigateObjectModify,
                              public KIVIAlias {
  KIV_CLASS(PrdPublicMember)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{GetAlias()};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }

  KIVPathElement* GetPath(int& done) override {
    const KIVISpecObject_var owner = KIVISpecObject_var(this)->GetFather();
    const KIVBaseUnknown_var object = PrdPublishedObject(owner, GetAlias());
    KIVPathElement_var path;
    if (KIVIConnector_var(object)) {
      path = PathToGeometry(object, owner);
    } else if (object && KIVPrdDevelFlags::PublishParameters()) {
      path = PathToParameter(object);
    }
    if (path) done = 1;
    return path.Detach();
  }

  /// Does nothing: a publication is renamed through its publisher.
  void SetAlias(const KIVUnicodeString&) override {}
  KIVUnicodeString GetAlias() override { return PublicName(this); }

 private:
  /// The path to published geometry: the owner, this publication, and the connector's path below
  /// the owner. While KIVPrdDevelFlags::Background is on, only the last of these.
  KIVPathElement_var PathToGeometry(const KIVIPathAccess_var& connector,
                                    const KIVISpecObject_var& owner) {
    const auto path =
        KIVPathElement_var::Adopt(connector ? connector->ExtractPathElement() : nullptr);
    if (!path) return nullptr;
    const bool isBackground = KIVPrdDevelFlags::Background();
    const bool isPart = KIVPrdIsAProductFromKIVPart(owner) && !owner->GetFather();

    path->InitToTopElement();
    while (const KIVBaseUnknown_var element = path->NextChildElement()) {
      if (!isBackground && (isPart || element == owner)) {
        path->AddBrotherElement(GetImpl(), element);
        break;
      }
      path->RemoveElement(element);
      if (element == owner) break;
    }
    return path;
  }

  /// The path to a published parameter: the publisher, this publication, the steps of the stored
  /// path, and the parameter.
  KIVPathElement_var PathToParameter(const KIVBaseUnknown_var& parameter) {
    KIVISpecObject_var stored(this);
    if (const KIVISpecObject_var reference = stored->GetReference();
        reference && reference != stored->GetStartUp()) {
      stored = reference;
    }
    const KIVPathElement_var path = KIVNew<KIVPathElement>();
    const KIVITechnoLinkable_var origin = stored->GetFather();
    const KIVISpecAttrTechno_var paths(stored);
    // Only the steps are used. `named` receives the object that has the name in the stored path. It
    // can be another one than `parameter`, if that was renamed while its part was edited alone.
    KIVBaseUnknown_var named;
    KIVListPtrKIVITechnoLinkable steps;
    if (origin && paths) {
      (void)paths->Resolve(kPrdKeys.PUBLISHING_PointageTechno, &named.Out(), steps, origin);
    }
    for (KIVITechnoLinkable* const step : steps) {
      path->AddChildElement(KIVITechnoLinkable_var::Adopt(step));
    }
    path->AddChildElement(parameter);

    path->InitToTopElement();
    path->AddFatherElement(PrdPublisherOf(this));
    path->AddBrotherElement(GetImpl());
    return path;
  }
};

KIV_DEFINE_CLASS(PrdPublicMember, KIVBaseUnknown, KIVCodeExtension, "PUBLISHING")
KIV_TIE(KIVINavigateObject, PrdPublicMember)
KIV_TIE(KIVINavigateObjectModify, PrdPublicMember)
KIV_TIE(KIVIAlias, PrdPublicMember)

class PrdPublicMemberNode final : public KIVNodeExtension {
  KIV_CLASS(PrdPublicMemberNode)

 public:
  void UpdateElem(KIVNavigInstance* instance) override {
    const KIVIGraphNode_var node(this);
    if (!node) return;
    node->Reset();
    PrdClearActiveMark(node);
    node->SetIcon("I_Publication");
    const KIVISpecObject_var publication(instance ? instance->GetReference() : nullptr);
    if (publication && IsUnresolved(publication->GetFather(), PublicName(publication))) {
      PrdAddMask(*node, "I_MaskUnresolved", kPrdOverIcon);
    }
  }
};

KIV_DEFINE_CLASS(PrdPublicMemberNode, KIVNodeExtension, KIVDataExtension, "PUBLISHING_node")
KIV_TIE(KIVINavigModify, PrdPublicMemberNode)
