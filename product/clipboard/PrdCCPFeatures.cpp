/*
 * Helps copy and paste at the level of features: it finds references, ancestors and counterparts,
 * makes clones and instances with their log entries, links documents, and repairs pasted objects.
 * The repair goes over the list of pasted objects in separate passes: one points connectors at
 * their own product, one claims, replaces or restores proxies, and one makes the proxies of
 * connector families again. The family pass gives back counts that HoldProxiesOfPastedObjects has
 * added, so it must come after it.
 */
#include "product/clipboard/PrdCCPFeatures.h"

#include <vector>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIEarlySpec.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecInstanceContext.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdProductLinks.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdProxyCounting.h"

namespace {

void RepointConnectorsOf(const KIVIProduct_var& product) {
  KIVISpecAttrKey* const key = kPrdKeys.CONNECTOR_ShapeConnector;
  for (const KIVISpecObject_var connector : TakeList(GetConnectorsFromProduct(product))) {
    const KIVISpecObject_var model = connector ? connector->GetReference() : nullptr;
    // Only connectors that hold the value themselves are changed. An inherited value belongs to
    // the reference, and setting it here would override it for this one connector.
    if (!model || model->GetReference() || KIVSpecIsLocalValue(connector, key) != S_OK) continue;
    const KIVISpecAttrAccess_var attributes(connector);
    const KIVIProduct_var target = attributes->GetObject(key, 0, IN_SESSION);
    // A target that is some other instance is taken for the source of the copy. A reference, or
    // the product itself, stays as the target.
    if (!target || target == product || SUCCEEDED(target->IsReference())) continue;
    (void)attributes->Unset(key);
    (void)attributes->SetSpecObject(key, product);
  }
}

/// Makes the proxies of a pasted connector family again. When the source was cut, its proxies were
/// deleted with it; when it was copied into another document, they were not copied.
void RebuildProxiesOf(const KIVISpecObject_var& family) {
  KIVISpecAttrKey* const connectors = kPrdKeys.CONNECTORSFAMILY_ToConnectors;
  KIVISpecAttrKey* const proxies = kPrdKeys.CONNECTORSFAMILY_ToProxies;
  const KIVISpecAttrAccess_var attributes(family);
  if (!attributes || !attributes->HasAttribute(connectors)) return;
  if (KIVSpecIsLocalValue(family, connectors) != S_OK) return;
  const KIVISpecAttrAccess_var inherited = PrdReferenceObjectOf(family);
  if (!inherited) return;

  // The full list is read from the reference of the family, and `held` gets the positions of the
  // proxies in the family's own document. If the first and third of three proxies lie there,
  // `held` is {1, 3}; as 2 differs from 3, the whole list is made again.
  const int count = inherited->GetListSize(proxies);
  std::vector<int> held;  // see HoldProxiesOf
  for (int i = 1; i <= count; ++i) {
    const KIVBaseUnknown_var proxy = inherited->GetObject(proxies, i);
    if (proxy && PrdDocumentOf(proxy) == PrdDocumentOf(family)) held.push_back(i);
  }
  // Nothing was lost in the paste. This also covers a reference without proxies, where both
  // numbers are 0.
  if (static_cast<int>(held.size()) == count) return;

  // Gives back the counts that HoldProxiesOf added. This must happen before Unset, which drops the
  // list that the positions refer to.
  for (const int position : held) (void)ReleaseAProxy(attributes, proxies, position);
  (void)attributes->Unset(proxies);
  // For a family directly in a root product the list stays unset, and no new proxies are made.
  if (KIVPrdIsItARootProduct(PrdProductAbove(family))) return;
  for (int i = 1, size = attributes->GetListSize(connectors); i <= size; ++i) {
    const KIVIConnector_var connector = attributes->GetSpecObject(connectors, i);
    if (connector) KIVPrdProxyServices::AddProxyAndContainer(connector, nullptr, family);
  }
}

/// Call it for a pasted publication or input whose proxy lies in the document of its source. Gives
/// it a proxy in its own document.
void ReplaceForeignProxy(const KIVISpecObject_var& owner, KIVISpecAttrKey* key,
                         const KIVIProxyObject_var& proxy) {
  const KIVISpecAttrAccess_var attributes(owner);
  // The target can only be learned from the old proxy, so it is read before Unset cuts the link.
  KIVILinkableObject_var target;
  if (proxy) (void)proxy->GetTarget(IID_KIVILinkableObject, target.OutVoid());
  (void)attributes->Unset(key);
  (void)KIVPrdProxyServices::AddProxyToFeature(target, KIVIProduct_var(owner->GetFather()), nullptr,
                                               attributes, key, 0);
}

void HoldProxiesOf(const KIVISpecObject_var& clone) {
  const KIVISpecAttrAccess_var attributes(clone);
  for (const char* const name : {"_ToProxy", "_ToProxies"}) {
    KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey(name) : nullptr;
    // Only a value of its own makes the clone a further user of the proxy.
    if (!key || KIVSpecIsLocalValue(clone, key) != S_OK) continue;
    for (int i = 1, count = attributes->GetListSize(key); i <= count; ++i) {
      const KIVBaseUnknown_var held = attributes->GetObject(key, i, IN_SESSION);
      const KIVIProxyObject_var proxy(held);
      // After a copy within one document, source and clone share the proxy. Without the extra
      // count, deleting one of them could take the proxy away from the other.
      if (held && PrdDocumentOf(held) == PrdDocumentOf(clone)) {
        (void)AddRefAProxy(proxy);
      } else if (key->GetType() != tk_list) {
        // Single values are replaced at once. Foreign proxies in a list are left alone here,
        // because RebuildProxiesOf makes the list of a connector family again as a whole.
        ReplaceForeignProxy(clone, key, proxy);
      }
    }
  }
}

/// Makes the proxy of a pasted publication again. It was deleted when the publication was cut.
void RestoreProxyOf(const KIVISpecObject_var& publication) {
  KIVISpecAttrKey* const pointer = kPrdKeys.PUBLISHING_Pointage;
  const KIVISpecAttrAccess_var attributes(publication);
  if (!attributes || !attributes->HasAttribute(pointer)) return;
  if (KIVSpecIsLocalValue(publication, pointer) != S_OK) return;
  if (attributes->HasValue(attributes->GetAttrKey("_ToProxy"))) return;
  const KIVIConnector_var connector = attributes->GetObject(pointer);
  if (!connector) return;
  (void)KIVPrdProxyServices::AddProxyToFeature(connector->GiveReferenceObject(),
                                               KIVIProduct_var(publication->GetFather()), nullptr,
                                               attributes, nullptr, 0);
}

/// Whether `pointed` is a process that works on a product of `pointing`. A link to such a process
/// would close a circle.
bool IsProcessOn(KIVDocument* pointed, KIVDocument* pointing) {
  return pointed->GetDocId()->GetType() == "KIVProcess" &&
         SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointed, pointing));
}

}  // namespace

PrdObjects ObjectsToProducts(const PrdObjects* objects) {
  PrdObjects products;
  if (!objects) return products;
  // Takes products as well as selection paths, for which the product that FindElement returns
  // counts. Other objects are dropped, so positions in the result need not match those in the
  // input.
  for (const KIVBaseUnknown_var& object : *objects) {
    const KIV_var<KIVPathElement> path(object);
    const KIVIProduct_var product =
        path ? KIVBaseUnknown_var(path->FindElement(IID_KIVIProduct)) : object;
    if (product) products.Append(product);
  }
  return products;
}

KIVIProduct_var ResolveReferenceProduct(const KIVIProduct_var& product) {
  // The first try uses what is already bound. Only if that fails may the product bind ANYWHERE,
  // which can load documents; the setting is not taken back here. The result can still be null.
  if (KIVIProduct_var reference = product->GetReferenceProduct()) return reference;
  (void)KIVISpecObject_var(product)->SetBindParameter(ANYWHERE);
  return product->GetReferenceProduct();
}

KIVIProduct_var GetTopProductOfFeature(const KIVISpecObject_var& feature) {
  return feature->GetRootFather();
}

int AncestorPositionInList(const PrdObjects& list, const KIVISpecObject_var& feature) {
  // The search goes upwards from the father, so the nearest listed ancestor wins and the feature
  // itself does not count. With the list {A, B} and a feature in B, which lies in A, the result is
  // 2. Positions start at 1, which leaves 0 for "none".
  for (KIVISpecObject_var father = feature->GetFather(); father; father = father->GetFather()) {
    if (const int position = list.Locate(father)) return position;
  }
  return 0;
}

bool HasCopiedAncestor(const KIVBaseUnknown_Associations& associations,
                       const KIVISpecObject_var& feature) {
  if (!feature) return false;
  // Starts at the father, so a copy of the feature itself does not count.
  for (KIVISpecObject_var father = feature->GetFather(); father; father = father->GetFather()) {
    if (associations.WasAssociatedTo(father)) return true;
  }
  return false;
}

int CountRootLevelsUpTo(const KIVIProduct_var& ancestor, const KIVIProduct_var& product) {
  int count = 0;
  // Both ends are counted. For a product from a KIVPart, in an assembly that is a root product, in
  // an `ancestor` that is one too, the sum is 0 + 1 + 1 = 2. If `ancestor` is not met on the way
  // up, the count is discarded and the result is 0.
  for (KIVIProduct_var level = product; level; level = level->GetFatherProduct()) {
    const KIVIProduct_var reference = level->GetReferenceProduct();
    count += KIVPrdIsItARootProduct(reference) && !KIVPrdIsAProductFromKIVPart(reference);
    if (level == ancestor) return count;
  }
  return 0;
}

bool LiesInClipboard(const KIVBaseUnknown* feature) {
  return KIVSpecIsClipSource(KIVISpecObject_var(feature)->GetFeatContainer());
}

KIVISpecObject_var CloneWithNewReference(const KIVISpecObject_var& newReference,
                                         const KIVISpecObject_var& source,
                                         const KIVIContainer_var& container) {
  KIVISpecObject_var clone;
  if (CloneWithData(newReference, container, source, clone.Out()) != 1) return nullptr;
  if (!newReference->Answers<KIVIEarlySpec>()) LogCreationOfCopy(clone);
  return clone;
}

void CreateExtensionCopies(const KIVISpecObject_var& source,
                           KIVBaseUnknown_Associations& associations, const KIVFormat* format) {
  const KIVBaseUnknown_var copy = associations.IsAssociatedTo(source);
  // The copy is missing when the source itself was not cloned. Its extensions then have nothing to
  // sit on.
  if (!IsBreakLink(format) || !copy) return;

  for (const KIVISpecObject_var extension : PrdListExtensions(source, IID_KIVISpecObject)) {
    if (associations.IsAssociatedTo(extension)) continue;
    // The clone has copies of these extensions already. CreateExtensionIn finds them.
    const KIVISpecObject_var counterpart =
        KIVISpecInstanceContext_var(extension)->CreateExtensionIn(copy);
    if (!counterpart) continue;
    // Recording the pair makes a repeated call skip this extension. The components inside it are
    // then mapped in the same way, so that links to them can be followed to the copy.
    associations.AddAssociation(extension, counterpart);
    int mapped = 0;
    KIVSpecMapComponents(extension, counterpart, associations, mapped);
  }
}

KIVISpecObject_var FindCounterpartInCopiedDocument(const KIVISpecObject_var& feature,
                                                   const KIVISpecObject_var& root,
                                                   const KIVISpecObject_var& copiedRoot) {
  KIVISpecObject_var original = feature;
  // Climbs from instance to reference until it reaches an object in the document of `root`, since
  // only such an object has a counterpart in the copy of that document. If none is met, the result
  // is null.
  while (original && PrdDocumentOf(original) != PrdDocumentOf(root)) {
    original = original->GetReference();
  }
  KIVISpecObject_var found;
  if (original) {
    (void)KIVSpecLinkServices::GetSameObjectInDocument(original, PrdDocumentOf(copiedRoot), 2,
                                                       found.Out());
  }
  return found;
}

void LogCreationOfCopy(const KIVISpecObject_var& copy) {
  // For a document that does not answer KIVIPDMLog1 this does nothing, so callers need not ask
  // first.
  if (const KIVIPDMLog1_var log{PrdDocumentOf(copy)}) log->LogCreation(copy->GetImpl(), 1);
}

KIVISpecObject_var LoggedInstance(const KIVISpecObject_var& reference,
                                  const KIVISpecObject_var& model,
                                  const KIVIContainer_var& container) {
  const KIVISpecObject_var instance = InstanciateAs(reference, model, "", container);
  if (instance && model != reference) LogCreationOfCopy(instance);  // a plain one logs itself
  return instance;
}

void AddProductLinkAtPaste(const KIVIContainer_var& container, const KIVIProduct_var& root) {
  KIVDocument* const pointing = PrdDocumentOf(container);
  KIVDocument* const pointed = PrdDocumentOf(root);
  if (!pointing || !pointed || pointing == pointed) return;
  if (!IsProcessOn(pointed, pointing)) PrdLinkBeforeUse(pointing, pointed);
}

void RemoveListedProducts(const PrdObjects& objects) {
  for (const KIVIProduct_var product : objects) {
    // Removing a product can take along another one of the list that lies below it. IsNull passes
    // over entries that are gone by then.
    if (product && !product->IsNull()) LifeCycleObject_var(product)->remove(0);
  }
}

void RepointPastedConnectors(const PrdObjects& pasted) {
  // The list also holds every product below a pasted one.
  for (const KIVIProduct_var product : pasted) {
    if (product && FAILED(product->IsReference())) RepointConnectorsOf(product);
  }
}

void HoldProxiesOfPastedObjects(const PrdObjects& pasted) {
  for (const KIVISpecObject_var object : pasted) {
    // The order matters: HoldProxiesOf may keep or replace the proxy of a publication, and
    // RestoreProxyOf adds one only if there is still none.
    HoldProxiesOf(object);
    RestoreProxyOf(object);
  }
}

void RebuildFamilyProxiesOfPastedObjects(const PrdObjects& pasted) {
  // Objects that are not connector families lack the attribute that RebuildProxiesOf asks for
  // first, so the whole list can be passed.
  for (const KIVISpecObject_var object : pasted) RebuildProxiesOf(object);
}
