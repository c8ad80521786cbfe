// How links between documents see publications.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVCrossDocumentLinks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

/// Finds the product's connector that points at the object, and answers the first publication of
/// this connector.
KIVIXDLPublication_var FindThroughConnector(const KIVIProduct_var& product,
                                            const KIVILinkableObject_var& object) {
  // FindPublication passes its raw pointer on, and it becomes null here when the object does not
  // answer KIVILinkableObject. Such an object has no connector to look for, and FindDirectly gets
  // its turn.
  const KIVIConnector_var connector = object ? product->GetConnector(object) : nullptr;
  if (!connector) return nullptr;
  const KIVIPrdObjectPublisher_var publisher(product);
  KIVListValKIVUnicodeString* found = nullptr;
  publisher->IsObjectPublished(connector, found);
  // The list decides, not the HRESULT: a connector without a publication is recognised by an empty
  // list.
  const auto names = TakeList(found);
  // Lists count from 1, so names[1] is the first. IsObjectPublished yields names, so the
  // publication itself has to be looked up by name afterwards.
  return names.IsEmpty() ? nullptr : PrdFindPublication(publisher, names[1]);
}

/// The first publication of the object itself, such as a parameter.
KIVIXDLPublication_var FindDirectly(const KIVISpecAttrAccess_var& product, KIVBaseUnknown* object) {
  for (const KIVIPrdPublication_var publication :
       TakeList(product->ListValues(kPrdKeys.ASMPRODUCT_PubConnectors, "KIVIPrdPublication"))) {
    // GetObject hands over a counted pointer and Adopt takes that count, so each object is
    // released after its comparison. The first match in the order of the list wins.
    if (KIVBaseUnknown_var::Adopt(publication->GetObject()) == object) return publication;
  }
  return nullptr;
}

}  // namespace

// Lets an object of type "PUBLISHING" answer KIVIXDLPublication. It holds no data of its own: both
// methods ask the KIVIPrdPublication of the same object each time, so a renamed publication
// answers its new name.
class KIVEPrdXDLPublication final : public KIVIXDLPublication {
  KIV_CLASS(KIVEPrdXDLPublication)

 public:
  /// For a published connector, answers the connector's target.
  HRESULT GetPublishedObject(KIVBaseUnknown** object) override {
    if (!object) return E_INVALIDARG;
    auto published = KIVBaseUnknown_var::Adopt(KIVIPrdPublication_var(this)->GetObject());
    // When the connector refers to nothing, `published` becomes null, and the method fails below
    // instead of answering the connector itself.
    if (const KIVIConnector_var connector = published) published = connector->GiveReferenceObject();
    *object = published.Detach();
    return *object ? S_OK : E_FAIL;
  }

  // The string is new for each call and belongs to the caller.
  HRESULT GetPublicationName(KIVUnicodeString** name) override {
    if (!name) return E_INVALIDARG;
    *name = new KIVUnicodeString(KIVIPrdPublication_var(this)->GetName());
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdXDLPublication, KIVBaseUnknown, KIVCodeExtension, "PUBLISHING")
KIV_TIE(KIVIXDLPublication, KIVEPrdXDLPublication)

class KIVEPrdXDLPublisher final : public KIVIXDLPublisher {
  KIV_CLASS(KIVEPrdXDLPublisher)

 public:
  HRESULT IsObjectPublished(KIVBaseUnknown* object) override {
    KIVIXDLPublication_var publication;
    return FindPublication(object, &publication.Out());
  }

  HRESULT FindPublication(KIVBaseUnknown* object, KIVIXDLPublication** publication) override {
    if (!object || !publication) return E_POINTER;
    *publication = nullptr;
    const KIVIProduct_var root = PrdGiveDocRootProduct(KIVDocument_var(this).Get());
    // The caller's pointer is null by now, so a document without a root product leaves no stale
    // value in it.
    if (!root) return E_FAIL;
    KIVIXDLPublication_var found = FindThroughConnector(root, object);
    // An object that is published without a connector is not found by the first search, so the
    // publications are compared one by one.
    if (!found) found = FindDirectly(root, object);
    *publication = found.Detach();
    return *publication ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdXDLPublisher, KIVBaseUnknown, KIVCodeExtension, "KIVPart")
KIV_TIE(KIVIXDLPublisher, KIVEPrdXDLPublisher)

class KIVEPrdXDLRefRefPubAsStrategyLink final : public KIVIXDLStrategyLink {
  KIV_CLASS(KIVEPrdXDLRefRefPubAsStrategyLink)

 public:
  /// `objects` holds publications, each of which leads to the next one, and last their target.
  /// Appends the publications to `steps`.
  HRESULT GetPublicationSteps(KIVListPtrKIVITechnoLinkable** steps,
                              KIVListValKIVBaseUnknown_var* objects) override {
    if (!steps || !objects) return E_INVALIDARG;
    // A list that the caller brings is extended. Otherwise the caller gets a new one, even when
    // there is no step to append.
    if (!*steps) *steps = new KIVListPtrKIVITechnoLinkable;
    // Positions count from 1 and the last entry is the target, so the loop stops before it. With
    // two publications and a target, Size() is 3 and the steps are entries 1 and 2.
    for (int position = 1; position < objects->Size(); ++position) {
      KIVITechnoLinkablePublication_var step((*objects)[position]);
      // An entry that is no KIVITechnoLinkablePublication is passed over. The list holds plain
      // pointers, so Detach leaves it the count that `step` had.
      if (step) (*steps)->Append(step.Detach());
    }
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdXDLRefRefPubAsStrategyLink, KIVBaseUnknown, KIVCodeExtension,
                 "KIVXDLRefRefPublication")
KIV_TIE(KIVIXDLStrategyLink, KIVEPrdXDLRefRefPubAsStrategyLink)
