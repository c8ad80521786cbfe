/*
 * Builds the steps of a path from a context down to a publication or a geometry, finds the
 * publication of a selected parameter, and maintains the inverse links that a pointed object keeps
 * to those pointing at it. Both step builders clear their outputs, collect the instances between
 * context and target, and then append the steps from the top down, so the order of the list is the
 * order of the path. Outputs are filled as soon as they are known, and a failure later on does not
 * clear them again. The class has no fields; each call works from its arguments alone.
 */
#include "platform/exchange/KIVDataManagement.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdTechnoLinksObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdQueries.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"

namespace {

/// Appends the steps that lead from the context down to the target. For the last step, the target
/// is asked for its step of the kind `lastStep`.
HRESULT AppendStepsDownTo(KIVBaseUnknown* context, KIVBaseUnknown* target,
                          const KIVListValKIVBaseUnknown_var& instances, const GUID& lastStep,
                          KIVListPtrKIVITechnoLinkable& steps) {
  // With no instance in between, the target's own step is the whole list. Otherwise the context's
  // components step comes first and the instances follow; with two of them, PrdAppendInstanceSteps
  // is given the count 2, and `lastStep` for the end.
  if (instances.IsEmpty()) return PrdAppendStep(target, lastStep, steps);
  const HRESULT result = PrdAppendStep(context, IID_KIVITechnoLinkableComponents, steps);
  if (FAILED(result)) return result;
  return PrdAppendInstanceSteps(instances, instances.Size(), IID_KIVITechnoLinkableComponents,
                                lastStep, steps);
}

/// Clears the results. False when one of the pointers is null.
bool Clear(KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed, int* depth) {
  // Each pointer is tested by itself, so the outputs that do exist are cleared even when another
  // one is null.
  if (steps) *steps = nullptr;
  if (pointed) *pointed = nullptr;
  if (depth) *depth = 0;
  return steps && pointed && depth;
}

// Tells two faults apart: E_FAIL for a missing object, E_NOINTERFACE when the pointing one is no
// KIVISpecObject or the pointed one cannot keep inverse links.
HRESULT CheckPair(const KIVBaseUnknown_var& pointing, const KIVBaseUnknown_var& pointed) {
  if (!pointing || !pointed) return E_FAIL;
  const bool fit = pointing->Answers<KIVISpecObject>() && pointed->Answers<KIVIPrdInverseLink>();
  return fit ? S_OK : E_NOINTERFACE;
}

}  // namespace

/// The services of paths for applications that write a path from a first step of their own.
class KIVPrdTLObjectExt final : public KIVIPrdTechnoLinksObject {
  KIV_CLASS(KIVPrdTLObjectExt)

 public:
  HRESULT GetStepsToPublication(KIVBaseUnknown* context, KIVBaseUnknown* publisher,
                                const KIVUnicodeString& publicName,
                                KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed,
                                int* depth) override {
    // Clear stands first in the condition so that the outputs are reset also when the context or
    // the publisher is null.
    if (!Clear(steps, pointed, depth) || !context || !publisher) return E_INVALIDARG;
    *steps = new KIVListPtrKIVITechnoLinkable;
    KIVListValKIVBaseUnknown_var instances;
    // From here on the caller holds a list even when the call fails; nothing in this method
    // deletes it.
    if (const HRESULT below = PrdInstancesBetween(context, publisher, instances); FAILED(below)) {
      return below;
    }
    *depth = instances.Size();
    *pointed = KIVBaseUnknown_var(PrdFindPublication(publisher, publicName)).Detach();
    // Looked up before any step is appended, so an unknown name leaves the list empty, though the
    // depth is already set.
    if (!*pointed) return E_FAIL;
    // The last step is asked of the publisher, not of the publication, which is handed out
    // separately in `pointed`.
    return AppendStepsDownTo(context, publisher, instances, IID_KIVITechnoLinkablePublication,
                             **steps);
  }

  HRESULT GetStepsToPublication(KIVBaseUnknown* context, KIVBaseUnknown* publisher,
                                const KIVUnicodeString& publicName,
                                KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed) override {
    // Clear refuses a null depth, so a local one is passed and then dropped.
    int depth = 0;
    return GetStepsToPublication(context, publisher, publicName, steps, pointed, &depth);
  }

  // Works in two stages: steps down to the target, which ends with its step towards a
  // representation, and then from that step to the geometry. `pointed` receives the geometry with
  // a reference of its own.
  HRESULT GetStepsToGeometry(KIVBaseUnknown* context, KIVBaseUnknown* target,
                             KIVUnicodeString& representation, KIVILinkableObject* geometry,
                             KIVListPtrKIVITechnoLinkable** steps, IUnknown** pointed,
                             int* depth) override {
    if (!Clear(steps, pointed, depth) || !context || !target || !geometry) return E_INVALIDARG;
    KIVListPtrKIVITechnoLinkable& list = *(*steps = new KIVListPtrKIVITechnoLinkable);
    KIVListValKIVBaseUnknown_var instances;
    if (const HRESULT below = PrdInstancesBetween(context, target, instances); FAILED(below)) {
      return below;
    }
    *depth = instances.Size();
    *pointed = KIVBaseUnknown_var(geometry).Detach();
    const HRESULT result =
        AppendStepsDownTo(context, target, instances, IID_KIVITechnoLinkableProdToRep, list);
    if (FAILED(result)) return result;
    // Lists count from 1, so list[list.Size()] is the step just appended, from which the rest of
    // the path continues. This needs the success tested above, as an empty list has no last step.
    return KIVPrdTechnoLinks::FromPrdToLast(list[list.Size()], geometry, representation,
                                            IID_KIVITechnoLinkableGeometry, IID_KIVITechnoLinkable,
                                            &list);
  }

  /// Finds the publication of a parameter. When there are several, the last one.
  HRESULT FindParameterPublication(KIVBaseUnknown_var& publication, KIVUnicodeString& publicName,
                                   KIVBaseUnknown_var& publisher,
                                   KIVPathElement& selection) override {
    const KIVIPrdObjectPublisher_var product = selection.FindElement("KIVIAProduct");
    const KIVBaseUnknown_var parameter = selection.FindElement("KIVICkeParm");
    // The selection has to contain both the product and the parameter.
    if (!product || !parameter) return E_FAIL;
    KIVListValKIVUnicodeString names;
    KIVListValKIVUnicodeString* list = &names;
    product->ListPublicationNames(list);

    // Runs backwards so that the first match is the last publication. If the names are A, B and C,
    // and both A and C publish the parameter, position 3 matches and C is the answer.
    for (int position = names.Size(); position >= 1; --position) {
      const KIVUnicodeString& name = names[position];
      // Compares the objects themselves, so another parameter with an equal value does not match.
      if (PrdPublishedObject(product, name) != parameter) continue;
      publicName = name;
      publisher = product;
      publication = PrdFindPublication(product, name);
      // The name and the publisher are already set if this ends in E_FAIL, so callers must go by
      // the result and not by those outputs.
      return publication ? S_OK : E_FAIL;
    }
    return E_FAIL;
  }

  HRESULT AddToInverseLinks(const KIVBaseUnknown_var& pointing, const KIVBaseUnknown_var& pointed,
                            int depth) override {
    if (const HRESULT result = CheckPair(pointing, pointed); FAILED(result)) return result;
    const KIVIPrdInverseLink_var links(pointed);
    // Keeps one link for each pointing object. A second call for the same pair is no error, but
    // its depth is ignored: after depth 2, a call with 3 leaves the link as it was added with 2.
    if (!links->FindInverseLink(pointing)) links->AddInverseLink(pointing, depth);
    return S_OK;
  }

  HRESULT RemoveFromInverseLinks(const KIVBaseUnknown_var& pointing,
                                 const KIVBaseUnknown_var& pointed) override {
    if (const HRESULT result = CheckPair(pointing, pointed); FAILED(result)) return result;
    // S_OK follows whether or not there was a link to remove.
    KIVIPrdInverseLink_var(pointed)->RemoveInverseLink(pointing);
    return S_OK;
  }

  HRESULT QueueWarnOrDelete(const KIVBaseUnknown_var& pointing) override {
    // Reconnects and deletes nothing itself; it only registers the pointing object with the
    // dispatcher, together with the function PrdReconnectOrGo.
    KIVGetConnectorEventDispatcher()->AddConnection(pointing, PrdReconnectOrGo, nullptr);
    return E_FAIL;  // callers expect this code for success
  }

  HRESULT CheckContextualLink(KIVBaseUnknown* pointing, KIVBaseUnknown* pointed,
                              const KIVUnicodeString& kind) override {
    return KIVPLMCheckRules::CheckContextualLink(pointing, pointed, kind);
  }
};

KIV_DEFINE_CLASS(KIVPrdTLObjectExt, KIVBaseUnknown, KIVCodeExtension, "KIVPrdTLObject")
KIV_BOA(KIVIPrdTechnoLinksObject, KIVPrdTLObjectExt)
