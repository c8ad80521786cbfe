#include "product/loading/KIVProdContImpl.h"

#include <memory>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIStoredProjectFlag.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/system/KIVError.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdDocListener.h"
#include "product/model/KIVPrdDevelFlags.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdReadSetting.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdStartUps.h"
#include "product/model/PrdVersionTags.h"
#include "product/naming/PrdEditedNames.h"

KIV_DEFINE_CLASS(KIVProdContImpl, KIVBaseUnknown, KIVDataExtension, "KIVProdCont")
KIV_TIE(KIVIPrdInit, KIVProdContImpl)
KIV_TIE(KIVProdContImplCalls, KIVProdContImpl)

namespace {

void OpenLiteralCatalog(const KIVICatalogManager_var& catalogs) {
  KIVBaseUnknown_var catalog;
  if (FAILED(catalogs->OpenCatalog("Literals.feat", "KIVICkeParmFactory", catalog.Out()))) return;
  if (const KIVICkeParmFactory_var factory = catalog) factory->Initialize();
}

void RestoreLiterals(const KIVIContainer_var& container) {
  const KIVListValKIVBaseUnknown_var members = container->ListMembersHere("KIVIParmRestore");
  KIVListPtrKIVBaseUnknown pointers(members.Size());
  for (const KIVBaseUnknown_var& member : members) pointers.Append(member);
  (void)KIVKweServices::RestoreLiteralForInit(&pointers);
}

/// While the documents of components are not loaded, an assembly can be edited into containing
/// itself unnoticed. So the first component that is met once they are loaded again gets checked.
class InsertionCheck {
 public:
  /// Reads the user's setting; called at each start of a container.
  void Refresh() {
    m_loading = PrdReadSetting("SymbolicLinks", "LoadLinkStatus", -1);
    if (m_loading == 0) m_due = true;
  }

  /// Raises the error of a refusal.
  void RunIfDue(const KIVIProduct_var& father, const KIVIProduct_var& reference) {
    if (!m_due || m_loading != 1) return;
    const HRESULT result = KIVPrdDocServices::IsInsertPossible(father, reference, 1);
    if (FAILED(result)) {
      if (const KIVError_var error = KIVError::KIVGetLastError(result)) error->raise();
    }
    m_due = false;
  }

 private:
  int m_loading = -1;
  bool m_due = false;
};

/// The component or, when its reference lies in the same document, those at any level below it.
void AppendWithoutReference(const KIVIProduct_var& top, KIVListValKIVBaseUnknown_var& waiting) {
  std::unordered_set<KIVIProduct_var> seen;
  std::vector<KIVIProduct_var> components{top};
  for (std::size_t next = 0; next < components.size(); ++next) {
    const KIVIProduct_var reference = components[next]->GetReferenceProduct();
    if (!reference) {
      waiting.Append(components[next]);
    } else if (PrdDocumentOf(reference) == PrdDocumentOf(top) && seen.insert(reference).second) {
      const auto below = TakeList(KIVISpecAttrAccess_var(reference)->ListValues(
          kPrdKeys.ASMPRODUCT_Component, "KIVIProduct"));
      components.insert(components.end(), below.begin(), below.end());
    }
  }
}

/// Nothing is loaded for them, but their documents are linked like any other when they arrive.
void AppendInactiveWithoutReference(const KIVISpecAttrAccess_var& father, int activeCount,
                                    KIVListValKIVBaseUnknown_var& waiting) {
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  if (father->GetListSize(components) == activeCount) return;
  const KIVNoLoadScope noLoad;
  for (const KIVIProduct_var child : TakeList(father->ListValues(components, "KIVIProduct"))) {
    if (!KIVIPrdGhost_var(child)->IsActive()) AppendWithoutReference(child, waiting);
  }
}

}  // namespace

HRESULT KIVProdContImpl::Init() {
  const KIVIContainer_var container(this);
  const KIVICatalogManager_var catalogs(this);
  if (!container || !catalogs) return S_OK;
  OpenLiteralCatalog(catalogs);
  PrdOpenModelCatalog(catalogs);

  KIVDocument* const document = PrdDocumentOf(this);
  if (!KIVPrdDevelFlags::NoMorePartR1()) {
    if (const HRESULT result = MigrateProductData(container); FAILED(result)) return result;
  } else if (IsTagged() && !KIVISpecAttrAccess_var(PrdGiveDocRootProduct(document))) {
    return HandleMissingRoot(document);
  }

  RestoreLiterals(container);
  RegisterProviders(document);
  if (const KIVIProduct_var root = PrdGiveDocRootProduct(document)) RegisterInDocListener(root);
  if (const auto references = PrdListContainerReferences(container); !references.IsEmpty()) {
    PrdWatchEditedNames(references[1]);
  }
  return S_OK;
}

void KIVProdContImpl::AppendToProductKOList(const KIVBaseUnknown_var& product) {
  m_unconnected.Append(product);
}

void KIVProdContImpl::GetProductKOList(KIVListValKIVBaseUnknown_var& products) {
  products = m_unconnected;
}

void KIVProdContImpl::SetProductKOList(const KIVListValKIVBaseUnknown_var& products) {
  m_unconnected = products;
}

// The listener holds the container, so there is nothing left for a destructor to do.
HRESULT KIVProdContImpl::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) {
    UnregisterFromDocListener();
    m_unconnected.RemoveAll();
  }
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

void KIVProdContImpl::UnregisterFromDocListener() {
  if (KIVPrdDocListener* listener = KIVPrdGetDocListener(0)) listener->RemPrdContainer(this);
}

bool KIVProdContImpl::IsTagged() {
  const KIVIStoredProjectFlag_var stored(this);
  KIVListValKIVUnicodeString tags;
  if (!stored || FAILED(stored->GetStoredFlags(tags))) return false;
  return tags.Locate(kPrdTag2) || tags.Locate(kPrdTag3) || tags.Locate(kPrdCurrentTag);
}

void KIVProdContImpl::RegisterProviders(KIVDocument* document) {
  const KIVIProviders_var providers(document);
  if (!providers) return;
  // The registry keeps one of each class, however many containers the document has.
  (void)providers->AddProvider(IID_KIVIUpdateProvider, PrdNewUpdateProvider());
  (void)providers->AddProvider(IID_KIVIParmProvider, PrdNewStepAttrProvider());
}

void KIVProdContImpl::RegisterInDocListener(const KIVIProduct_var& root) {
  CollectUnconnectedProducts(root);
  if (m_unconnected.IsEmpty()) return;
  m_unconnected.RemoveDuplicates();  // The container may be started more than once.
  if (KIVPrdDocListener* listener = KIVPrdGetDocListener(1)) listener->AddPrdContainer(this);
}

// Depth first through the references of this document, each of them once: that also ends the walk
// in a file whose references contain each other.
void KIVProdContImpl::CollectUnconnectedProducts(const KIVIProduct_var& root) {
  InsertionCheck& check = KIVSessionState<InsertionCheck>();
  check.Refresh();

  struct Level {
    KIVIProduct_var product;
    std::unique_ptr<KIVListValKIVBaseUnknown_var> children;
    int next = 1;
  };
  std::vector<Level> path;
  std::unordered_set<KIVIProduct_var> entered;
  const auto enter = [&](const KIVIProduct_var& product) {
    if (!entered.insert(product).second) return;
    std::unique_ptr<KIVListValKIVBaseUnknown_var> children(product->GetChildren("KIVIProduct"));
    AppendInactiveWithoutReference(product, children ? children->Size() : 0, m_unconnected);
    if (children) path.push_back({product, std::move(children)});
  };

  const KIVDocument* const document = PrdDocumentOf(root);
  for (enter(root); !path.empty();) {
    Level& level = path.back();
    if (level.next > level.children->Size()) {
      path.pop_back();
      continue;
    }
    const KIVIProduct_var child = (*level.children)[level.next++];
    const KIVIProduct_var reference = child->GetReferenceProduct();
    if (!reference) {
      m_unconnected.Append(child);
    } else if (reference != level.product && PrdDocumentOf(reference) == document) {
      enter(reference);
    } else {
      check.RunIfDue(level.product, reference);
    }
  }
}
