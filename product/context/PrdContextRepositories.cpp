#include "product/context/PrdContextRepositories.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/LifeCycleObject.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/interfaces/KIVIPrdInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

namespace {

KIVISpecAttrKey* ListKeyFor(KIVBaseUnknown* input) {
  return input->Answers<KIVIPrdInput>() ? kPrdKeys.PRDCTXREPO_AggrInputs
                                        : kPrdKeys.PRDCTXREPO_Inputs;
}

std::vector<KIVPrdInputAdapter_var> InputsIn(KIVISpecAttrAccess* repository, KIVISpecAttrKey* key) {
  std::vector<KIVPrdInputAdapter_var> inputs;
  for (int position = 1, size = repository->GetListSize(key); position <= size; ++position) {
    const KIVIPrdContextInput_var input(repository->GetSpecObject(key, position));
    if (KIVPrdInputAdapter_var adapter = input) inputs.push_back(std::move(adapter));
  }
  return inputs;
}

/// `component` is a component whose reference is not loaded. Answers the product of the same name
/// in `document`, which is a copy of that reference's file.
KIVIProduct_var NamesakeIn(KIVDocument* document, const KIVISpecObject_var& component) {
  _SEQUENCE_octet link;
  KIVBaseUnknown_var found;
  (void)KIVSpecObjServices::GetSequenceStartUp(component, link);
  if (SUCCEEDED(KIVReplaceDocInfo(link, link, document->GetDocId()))) {
    (void)KIVBindInterface(link, "KIVIProduct", IN_SESSION, found);
  }
  return found;
}

/// Whether the assembly contains the design, at any level. Searches upwards from the design, since
/// few assemblies lie above it, and many products may lie below the assembly.
bool IsPlacedBelow(const KIVISpecObject_var& design, const KIVIProduct_var& assembly) {
  std::unordered_set<KIVISpecObject_var> seen;
  std::vector<KIVISpecObject_var> next{design};
  while (!next.empty()) {
    const KIVISpecObject_var reference = std::exchange(next.back(), nullptr);
    next.pop_back();
    if (!reference || !seen.insert(reference).second) continue;
    if (reference == assembly) return true;
    for (const KIVIProduct_var instance : TakeAll(KIVSpecListInstances(reference))) {
      const KIVIProduct_var father = instance->GetFatherProduct();
      if (father) next.emplace_back(father->GetReferenceProduct());
    }
  }
  return false;
}

}  // namespace

KIVIProduct_var PrdStoredContext(const KIVBaseUnknown* feature, KIVISpecAttrKey* key) {
  const KIVIProduct_var context = KIVSpecStructure::TargetOf(feature, key, 1);
  const KIVIProduct_var reference = context ? context->GetReferenceProduct() : nullptr;
  if (!context || reference == context) return context;
  // `context` is a component that shows the design itself, another version of it, or an assembly
  // around it. If it shows any other product now, that product has taken the place of the design,
  // which then has no context. Versions of a design are recognized by their common origin.
  KIVDocument* const own = PrdDocumentOf(feature);
  KIVDocument* const other = PrdDocumentOf(reference);
  if (own == other) return context;
  const KIVISpecObject_var designed = PrdGiveDocRootProduct(own);
  const KIVISpecObject_var shown = other ? PrdGiveDocRootProduct(other) : NamesakeIn(own, context);
  const bool isAnother = designed && !KIVSpecObjServices::HaveOneOrigin(shown, designed);
  return isAnother && !IsPlacedBelow(designed, reference) ? nullptr : context;
}

bool PrdIsContextClosed(const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* key) {
  const KIVIDocId_var document = KIVCreateDocIdFromNameB(feature->GetLink(key));
  return document && !KIVDocumentServices::GetDocumentInSession(document.Get());
}

KIVIProduct_var PrdContextRepository::Context() const {
  return PrdStoredContext(m_feature, kPrdKeys.PRDCTXREPO_Ctx);
}

HRESULT PrdContextRepository::SetContext(KIVIProduct* context) const {
  KIVISpecAttrKey* const key = kPrdKeys.PRDCTXREPO_Ctx;
  return context ? m_feature->SetSpecObject(key, context) : m_feature->Unset(key);
}

KIVIDocId_var PrdContextRepository::ContextDocument() const {
  return KIVCreateDocIdFromNameB(m_feature->GetLink(kPrdKeys.PRDCTXREPO_Ctx));
}

bool PrdContextRepository::IsContextClosed() const {
  return PrdIsContextClosed(m_feature, kPrdKeys.PRDCTXREPO_Ctx);
}

KIVPrdLinkType PrdContextRepository::LinkType() const {
  return m_feature->GetInteger(kPrdKeys.PRDCTXREPO_LinkType) == 0 ? KIVPrdOrdinaryContext
                                                                  : KIVPrdReferenceContext;
}

std::vector<KIVPrdInputAdapter_var> PrdContextRepository::Inputs() const {
  std::vector<KIVPrdInputAdapter_var> inputs = PlainInputs();
  for (KIVPrdInputAdapter_var& input : ContextualInputs()) inputs.push_back(std::move(input));
  return inputs;
}

std::vector<KIVPrdInputAdapter_var> PrdContextRepository::PlainInputs() const {
  return InputsIn(m_feature, kPrdKeys.PRDCTXREPO_AggrInputs);
}

std::vector<KIVPrdInputAdapter_var> PrdContextRepository::ContextualInputs() const {
  return InputsIn(m_feature, kPrdKeys.PRDCTXREPO_Inputs);
}

bool PrdContextRepository::HasInputs() const {
  if (m_feature->HasValue(kPrdKeys.PRDCTXREPO_AggrInputs)) return true;
  // The user has deleted a contextual input. Its entry in the list stays, and is null.
  for (int position = m_feature->GetListSize(kPrdKeys.PRDCTXREPO_Inputs); position > 0;
       --position) {
    if (m_feature->GetObject(kPrdKeys.PRDCTXREPO_Inputs, position)) return true;
  }
  return false;
}

HRESULT PrdContextRepository::Add(KIVBaseUnknown* input) const {
  return m_feature->AppendSpecObject(ListKeyFor(input), input);
}

HRESULT PrdContextRepository::Remove(KIVBaseUnknown* input) const {
  KIVISpecAttrKey* const list = ListKeyFor(input);
  const int position = m_feature->GetPosition(list, input);
  return position != 0 ? m_feature->RemoveElement(list, position) : E_FAIL;
}

HRESULT PrdContextRepository::CanSwap(KIVIProduct* context) const {
  for (const KIVPrdInputAdapter_var& input : Inputs()) {
    if (const HRESULT result = input->InputCanSwap(context); FAILED(result)) return result;
  }
  return S_OK;
}

HRESULT PrdContextRepository::Swap(KIVIProduct* context) const {
  if (const HRESULT result = SetContext(context); FAILED(result)) return result;
  // CanSwap has checked before that all inputs can change their context.
  for (const KIVPrdInputAdapter_var& input : Inputs()) (void)input->SwapContext(context);
  return S_OK;
}

int PrdContextList::Size() const {
  return std::max(KIVSpecStructure::SizeOf(m_product, kPrdKeys.ASMPRODUCT_CtxRepos), 0);
}

PrdContextRepository PrdContextList::operator[](int index) const {
  return PrdContextRepository(
      KIVSpecStructure::TargetOf(m_product, kPrdKeys.ASMPRODUCT_CtxRepos, index));
}

std::vector<PrdContextRepository> PrdContextList::All() const {
  std::vector<PrdContextRepository> all;
  for (int index = 1, size = Size(); index <= size; ++index) {
    if (PrdContextRepository repository = (*this)[index]) all.push_back(std::move(repository));
  }
  return all;
}

int PrdContextList::Find(KIVIProduct* context, int linkType) const {
  for (int index = context ? Size() : 0; index > 0; --index) {
    const PrdContextRepository repository = (*this)[index];
    if (repository && repository.Context() == context &&
        (linkType == kAnyLinkType || linkType == repository.LinkType())) {
      return index;
    }
  }
  return 0;
}

HRESULT PrdContextList::Delete(const PrdContextRepository& repository) const {
  const KIVISpecAttrAccess_var reference(KIVIProduct_var(m_product)->GetReferenceProduct());
  if (!reference) return E_FAIL;
  const HRESULT result =
      reference->RemoveSpecObject(kPrdKeys.ASMPRODUCT_CtxRepos, repository.Feature());
  if (SUCCEEDED(result)) LifeCycleObject_var(repository.Feature())->remove(0);
  return result;
}
