// Listing and adding components. A component is stored once, in the list of its father's reference;
// every instance of that reference shows a copy of it, which is made when somebody asks for it.

#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVInstanceListeners.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/documents/PrdProductLinks.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/object/KIVProductExt.h"

namespace {

struct ReplaceState {
  int index = KIVProductExt::kAppend;
};

/// The knowledge events that tell rules and reactions of a new component, as far as any listen.
class InsertionEvents {
 public:
  InsertionEvents() {
    static const KIVUnicodeString kInsert = "Insert", kInserted = "Inserted";
    FindHeard(kInsert, m_insert);
    FindHeard(kInserted, m_inserted);
  }

  void Send(const KIVIProduct_var& father, const KIVIProduct_var& inserted,
            const KIVIProduct_var& component) const {
    if (m_insert) KIVPrdPrivateServices::SendKnowledgeEvent(father, component, m_insert);
    if (m_inserted) KIVPrdPrivateServices::SendKnowledgeEvent(inserted, component, m_inserted);
  }

 private:
  static void FindHeard(const KIVUnicodeString& name, KIVICkeSignature_var& event) {
    if (KIVInstanceListeners::CountHearing(name) == 0) return;
    (void)KIVPrdPrivateServices::GetKnowledgeEvent(name, event.Out());
  }

  KIVICkeSignature_var m_insert, m_inserted;
};

/// The active components; null when there are none. Most occurrences have no components. These are
/// answered first, without making the extension that knows which components are active.
KIVListValKIVBaseUnknown_var* ListActiveChildren(const KIVIProduct* product,
                                                 const char* interfaceName) {
  if (KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_Component) <= 0) return nullptr;
  KIVListValKIVBaseUnknown_var* children = nullptr;
  if (const KIVIPrdGhost_var ghost{product}) {
    (void)ghost->ListChildren(/*includeInactive=*/0, interfaceName, children);
  }
  return children;
}

/// The container for new components: `given` or, when that is empty, the one of the father's
/// reference.
KIVIContainer_var ChooseContainer(const KIVIContainer_var& given, KIVISpecObject* father) {
  KIVIContainer_var InContainer = given ? given : father->GetFeatContainer();
  KIV_ASSERT(InContainer != NULL_var);
  return InContainer;
}

/// A component lies in the container of the reference that lists it.
void AssertSameContainer(KIVISpecObject* father, const KIVISpecObject_var& instance) {
  const KIVIContainer_var contRef = father ? father->GetFeatContainer() : nullptr;
  const KIVIContainer_var contInst = instance->GetFeatContainer();
  KIV_ASSERT(contRef != NULL_var);
  KIV_ASSERT(contInst != NULL_var);
  KIV_ASSERT(contRef->GetImpl() == contInst->GetImpl());
}

/// Whether the document is a process that works on this reference. The process links to the
/// reference, so a link back to the process would close a circle.
bool IsProcessOn(KIVDocument* document, KIVISpecObject* reference) {
  if (document->GetDocId()->GetType() != "KIVProcess") return false;
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllInstances(reference));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    if (PrdDocumentOf(instance) == document) return true;
  }
  return false;
}

/// Adds the instance to the father's list of components at the given rank, or at the end.
void ListAsComponent(KIVISpecObject* father, const KIVISpecObject_var& instance, int rank) {
  const KIVISpecAttrAccess_var attributes(father);
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  const bool hasRank = rank >= 1 && rank <= attributes->GetListSize(components);
  const HRESULT listed = hasRank ? attributes->InsertSpecObject(components, instance, rank)
                                 : attributes->AppendSpecObject(components, instance);
  KIV_ASSERT(SUCCEEDED(listed));
}

/// Enters a new component among its father's names: as `name` when that is free, else as "Valve.1",
/// after its part number.
void NameComponent(KIVISpecObject* father, KIVINameServer* server, KIVISpecObject* instance,
                   KIVUnicodeString name) {
  const KIVIPrdProperties_var properties(instance);
  const HRESULT check = name.IsEmpty() ? E_FAIL : properties->CheckInstanceName(name);
  if (FAILED(check)) {
    KIVPrdPrivateServices::ReleaseError(check);
    static const KIVUnicodeString kPoint = ".";
    KIVUnicodeString partNumber;
    (void)properties->GetPartNumber(partNumber);  // stays empty when there is none
    (void)server->CreateName(PrdWithoutForbiddenSymbols(partNumber) + kPoint, name);
  }
  if (const HRESULT result = properties->SetInstanceName(name); FAILED(result)) {
    KIVPrdPrivateServices::ReleaseError(result);
    // Files from older versions can hold a name that no path can contain, and that is refused here.
    // The component keeps it all the same, since it needs some name.
    (void)KIVPrdRealPrivateServices::SetSpecName(KIVISpecObject_var(instance), name);
    (void)KIVICollectionAlias_var(father)->AddObject(KIVIAlias_var(instance));
  }
}

/// Removes the values that an instance of a part has of its own for these attributes. It then shows
/// those of its reference.
void ResetOnPartInstance(KIVISpecObject* instance, std::initializer_list<KIVISpecAttrKey*> keys) {
  for (KIVISpecAttrKey* const key : keys) {
    if (KIVSpecIsLocalValue(instance, key) != S_OK) continue;  // the usual case
    const KIVIProduct_var product(instance);
    if (!KIVPrdIsAProductFromKIVPart(product) || SUCCEEDED(product->IsReference())) return;
    (void)KIVSpecReset(instance, key);
  }
}

void SynchronizeComponents(const KIVISpecObject_var& father) {
  if (KIVPrdPrivateServices::IsSynchroOn()) {
    (void)KIVSpecSynchronizeAllInstances(father, {kPrdKeys.ASMPRODUCT_Component});
  } else {
    KIVListValKIVISpecAttribute_var attributes{father->GetAttribute("_Component")};
    KIVPrdPrivateServices::SynchronizeAllInstancesInContainer(father, &attributes);
  }
}

/// Enters the products below a new component in the log of data management. The component itself
/// was entered when it was instantiated.
void LogProductsBelow(KIVIPDMLog* log, const KIVIProduct_var& product) {
  const auto below = TakeList(product->GetAllChildren("KIVIProduct"));
  for (int i = below.Size(); i >= 1; --i) (void)log->LogCreation(below[i]);
}

/// When KIVOsmLevelManager treats copies as "virtual instances": logs the creation of every
/// instance of the component for data management. Otherwise logs nothing and answers false.
bool LogVirtualInstances(KIVISpecObject* component, bool withProductsBelow) {
  if (!KIVOsmLevelManager::IsVirtualInstanceOn()) return false;
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllInstances(component));
  for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
    const KIVIPDMLog_var log(PrdDocumentOf(instance));
    if (log && SUCCEEDED(log->LogCreation(instance)) && withProductsBelow) {
      LogProductsBelow(log, instance);
    }
  }
  return instances != nullptr;
}

void LogWithProductsBelow(KIVISpecObject* component) {
  if (LogVirtualInstances(component, /*withProductsBelow=*/true)) return;
  if (const KIVIPDMLog_var log{PrdDocumentOf(component)}) LogProductsBelow(log, component);
}

/// Deletes a new reference that could not be used, which frees its part number.
void Discard(const KIVISpecObject_var& reference) {
  const KIVICollectionAlias_var partNumbers(reference->GetFeatContainer());
  (void)partNumbers->RemoveObject(KIVIAlias_var(reference));
  reference->remove(0);
}

}  // namespace

KIVIProduct_var KIVProductExt::GetFatherProduct() { return KIVSpecStructure::FatherOf(this); }

int KIVProductExt::GetChildrenCount() {
  return TakeList(ListActiveChildren(this, "KIVIProduct")).Size();
}

KIVListValKIVBaseUnknown_var* KIVProductExt::GetChildren(const char* interfaceName) {
  KIVPSPlixorServices::ProhibitLoadInYBTMode();
  return ListActiveChildren(this, interfaceName);
}

KIVListValKIVBaseUnknown_var* KIVProductExt::GetAllChildren(const char* interfaceName) {
  KIVListValKIVBaseUnknown_var* children = nullptr;
  if (const KIVIPrdGhost_var ghost{this}) {
    (void)ghost->ListAllChildren(/*includeInactive=*/0, interfaceName, children);
  }
  return children;
}

KIVListValKIVISpecObject_var* KIVProductExt::GetChild(const char* interfaceName) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> children(GetChildren(interfaceName));
  if (!children) return nullptr;
  auto features = std::make_unique<KIVListValKIVISpecObject_var>(children->Size());
  for (const KIVBaseUnknown_var& child : *children) features->Append(KIVISpecObject_var(child));
  return features.release();
}

KIVIProduct_var KIVProductExt::AddProduct(const KIVUnicodeString& partNumber,
                                          const KIVIContainer_var& container) {
  const KIVISpecObject_var father = i_GetReferenceProduct();
  if (!father) return nullptr;
  KIVIAsmPiecesFactory_var factory(container);
  if (!factory) factory = father->GetFeatContainer();
  const KIVIProduct_var reference =
      factory->CreateReferenceProduct(partNumber, /*uniqueName=*/1, nullptr);
  if (!reference) return nullptr;

  const HRESULT check = KIVWithOwnReason(
      [&] { return KIVPrdDocServices::IsInsertPossible(this, reference, /*sameDocument=*/0); });
  if (SUCCEEDED(check)) return AddProduct(reference, factory, /*asGiven=*/1);

  const KIVError_var error = KIVError::KIVGetLastError(check);
  if (error) (void)KIVPrdPrivateServices::ReportError(nullptr, error);
  Discard(reference);
  (void)KIVError::KIVSetLastError(error);  // KIVIAProducts::AddNewProduct gives it as the reason
  return nullptr;
}

KIVIProduct_var KIVProductExt::AddProduct(const KIVIProduct_var& reference,
                                          const KIVIContainer_var& container) {
  return AddProduct(reference, container, /*asGiven=*/0);
}

KIVIProduct_var KIVProductExt::AddProduct(const KIVIProduct_var& product,
                                          const KIVIContainer_var& container,
                                          unsigned char asGiven) {
  const KIVIProduct_var reference = asGiven ? product : PrdLoadedReferenceOf(product);
  const KIVISpecObject_var father =
      reference && !reference->IsNull() ? i_GetReferenceProduct() : nullptr;
  if (!father) return nullptr;
  PrdCheckNewComponent(reference, KIVIProduct_var(father));
  const KIVIContainer_var home = ChooseContainer(container, father);
  const KIVISpecObject_var model(reference);
  Link(father, model);
  const KIVISpecObject_var instance = model->Instanciate({}, home, 1);
  (void)PlugInstance(instance);  // throws when it fails
  return Introduce(product, instance);
}

void KIVProductExt::Link(const KIVISpecObject_var& father, const KIVISpecObject_var& model) {
  KIVDocument* const pointing = PrdDocumentOf(father);
  KIVDocument* const pointed = PrdDocumentOf(model);
  if (!pointed || SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) return;
  if (!IsProcessOn(pointed, father)) PrdLinkBeforeUse(pointing, pointed);
}

KIVIProduct_var KIVProductExt::Introduce(const KIVIProduct_var& product,
                                         const KIVISpecObject_var& instance) {
  KIVPrdGhostCBManager::AddGhostCB(KIVIProduct_var(instance));
  const KIVIProduct_var component = AsSeenHere(instance);
  InsertionEvents().Send(GetReferenceProduct(), product, component);
  return component;
}

HRESULT KIVProductExt::AddProducts(const KIVListValKIVBaseUnknown_var& products,
                                   KIVIContainer_var& container,
                                   KIVListValKIVBaseUnknown_var*& created) {
  if (products.IsEmpty()) return S_OK;
  created = nullptr;
  const KIVISpecObject_var father = i_GetReferenceProduct();
  const KIVINameServer_var names = PrdNameServerOf(father);
  if (!names) return E_FAIL;
  container = ChooseContainer(container, father);

  const auto modelOf = [](const KIVIProduct_var& product) {
    const KIVIProduct_var reference = PrdLoadedReferenceOf(product);
    return reference ? reference : product;
  };
  // Check all products first, so that a refused one leaves no component behind.
  std::unordered_set<KIVIProduct_var> checked;
  for (const KIVIProduct_var product : products) {
    if (!product) continue;
    const KIVIProduct_var model = modelOf(product);
    if (checked.insert(model).second) PrdCheckNewComponent(model, KIVIProduct_var(father));
  }

  std::vector<std::pair<KIVIProduct_var, KIVISpecObject_var>> added;
  int rank = _CurrentReplaceIndex();
  for (const KIVIProduct_var product : products) {
    if (!product) continue;
    const KIVISpecObject_var model(modelOf(product));
    KIVISpecObject_var instance = model->Instanciate("", container, 1);
    if (!instance) continue;
    ListAsComponent(father, instance, rank >= 1 ? rank++ : kAppend);
    KIVPrdGhostCBManager::AddGhostCB(KIVIProduct_var(instance));
    LogWithProductsBelow(instance);
    NameComponent(father, names, instance, "");
    ResetOnPartInstance(instance, {kPrdKeys.ASMPRODUCT_CtxRepos});
    added.emplace_back(product, std::move(instance));
  }
  SynchronizeComponents(father);

  const InsertionEvents events;
  for (const auto& [product, instance] : added) events.Send(this, product, instance);
  auto components = std::make_unique<KIVListValKIVBaseUnknown_var>(static_cast<int>(added.size()));
  for (const auto& [product, instance] : added) {
    components->Append(KIVBaseUnknown_var(AsSeenHere(instance)));
  }
  created = components.release();
  return S_OK;
}

HRESULT KIVProductExt::PlugInstance(const KIVISpecObject_var& instance) {
  const KIVISpecObject_var father = i_GetReferenceProduct();
  AssertSameContainer(father, instance);
  // Get the name server before the instance joins the list. When it is made, it reads all names in
  // the list, and this instance has none yet.
  const KIVINameServer_var names = PrdNameServerOf(father);

  ListAsComponent(father, instance, _CurrentReplaceIndex());
  LogVirtualInstances(instance, /*withProductsBelow=*/false);
  if (const KIVIAlias_var alias{instance}; alias && names) {
    NameComponent(father, names, instance, alias->GetAlias());
  }
  ResetOnPartInstance(instance, {kPrdKeys.ASMPRODUCT_CtxRepos, kPrdKeys.ASMPRODUCT_PartNumber});
  SynchronizeComponents(father);
  return S_OK;
}

int& KIVProductExt::_CurrentReplaceIndex() { return KIVSessionState<ReplaceState>().index; }

KIVIProduct_var KIVProductExt::AsSeenHere(const KIVISpecObject_var& component) {
  if (component->GetFather() == this) return component;
  return KIVSpecCopies::GetCopy(KIVISpecObject_var(this), component);
}
