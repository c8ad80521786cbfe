/*
 * Keeps the list of contexts in which a product is designed, with the inputs that belong to each.
 * A context is stored as a repository feature on the reference product, and callers address it by
 * an index from 1. Adding appends a repository, and removing its last input removes the repository
 * too, so later indexes move down. A swap first unsets contexts in other documents, because all
 * contexts of a product have to share one. Methods that change the list also redraw the instances
 * of the reference.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/LifeCycleObject.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/context/PrdContextRepositories.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The document (borrowed) of a product's context `n`, counted from 1; null when there is none.
KIVDocument* GetDocumentPointedByNthCtxRepo(int n, KIVBaseUnknown* product) {
  const PrdContextRepository repository = PrdContextList(product)[n];
  const KIVIDocId_var id = repository ? repository.ContextDocument() : nullptr;
  // The search covers the session only, so a context whose document is not loaded gives null as
  // well.
  return id ? KIVDocumentServices::GetDocumentInSession(id.Get()) : nullptr;
}

/// Whether the user works in another instance of the context's reference.
bool IsAnotherInstanceActive(const KIVIProduct_var& context) {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  if (!editor || !context) return false;
  const KIVIProduct_var active(editor->GetUIActiveObject().FindElement(IID_KIVIProduct));
  // With Seat.1 as the context, an active Seat.2 gives true, while Seat.1 itself or an instance of
  // another reference gives false.
  return active && active != context &&
         active->GetReferenceProduct() == context->GetReferenceProduct();
}

// Fills in the new repository before it is appended, so the product never lists one whose context
// could not be set.
HRESULT AppendRepository(const KIVISpecObject_var& reference, KIVIProduct* context) {
  const KIVIAsmPiecesFactory_var factory(reference->GetFeatContainer());
  KIVISpecObject_var feature;
  if (!factory || FAILED(factory->CreateCtxRepository(feature.Out()))) return E_FAIL;

  const PrdContextRepository repository(feature);
  HRESULT result = repository.SetContext(context);
  if (KIVPrdDevelFlags::ProtoRefRef()) {
    (void)repository.Feature()->SetInteger(  // older catalogs lack the attribute
        kPrdKeys.PRDCTXREPO_LinkType,
        SUCCEEDED(context->IsReference()) ? KIVPrdReferenceContext : KIVPrdOrdinaryContext);
  }
  if (SUCCEEDED(result)) {
    result =
        KIVISpecAttrAccess_var(reference)->AppendSpecObject(kPrdKeys.ASMPRODUCT_CtxRepos, feature);
  }
  // Covers a failed context as well as a failed append. In both cases nothing refers to the
  // feature.
  if (FAILED(result)) LifeCycleObject_var(feature)->remove(0);
  return result;
}

}  // namespace

/// Edits the list of a product's contexts. Changes go to the reference, also through an instance.
class KIVEPrdOldContextualProduct final : public KIVIPrdOldContextualProduct {
  KIV_CLASS(KIVEPrdOldContextualProduct)

 public:
  int GetContextCount() override { return Contexts().Size(); }

  HRESULT GetContext(int index, KIVIProduct*& context) override {
    const PrdContextRepository repository = Contexts()[index];
    context = repository ? repository.Context().Detach() : nullptr;
    return context ? S_OK : PrdFailure();
  }

  // On success `index` is the place of the context. It is also set when the context is refused as
  // already present, so the caller can find the existing one.
  HRESULT AddContext(KIVIProduct* context, int& index) override {
    index = 0;
    const KIVIProduct_var reference = Reference();
    if (!context || context->IsNull() || !reference) return PrdRefuse("ProductERR_832");
    const PrdContextList contexts(reference);
    index = contexts.Find(context);
    if (index != 0) {
      return PrdRefuse("ProductERR_841", {reference->GetPartNumber(), PrdInstanceNameOf(context)});
    }
    // While multiple contexts are disabled and another instance of the first context's reference
    // is active, the call succeeds with that first context and adds nothing.
    if (const PrdContextRepository first = contexts[1];
        first && KIVPrdDevelFlags::PS_DisableMultiContext() &&
        IsAnotherInstanceActive(first.Context())) {
      index = 1;
      return S_OK;
    }

    if (const HRESULT result = AppendRepository(reference, context); FAILED(result)) return result;
    PrdTopOf(context)->GetDiscipline("ASMGEOMETRY", /*create=*/1);
    // The repository was appended, so the new count is its index: with two contexts before, it is
    // 3.
    index = contexts.Size();
    PrdRedrawInstances(reference);
    return S_OK;
  }

  // Contextual inputs lose their context before the repository that lists them is deleted. An
  // index without a repository is refused, but contextual parameters are broken in that case too.
  HRESULT RemoveContext(int index) override {
    const KIVIProduct_var reference = Reference();
    if (!reference) return PrdRefuse("ProductERR_832");
    const PrdContextRepository repository = Contexts()[index];
    HRESULT result = E_FAIL;
    if (repository) {
      const auto inputs = repository.ContextualInputs();
      // The inputs are held in a local list, so unsetting them does not affect the loop.
      for (auto input = inputs.rbegin(); input != inputs.rend(); ++input) {
        (void)(*input)->UnsetContext();
      }
      result = Contexts().Delete(repository);
      PrdRedrawInstances(reference);
    }
    BreakContextualParameters();
    return repository ? result : HasNone(index);
  }

  HRESULT AddObjectToContext(int index, KIVBaseUnknown* object) override {
    const PrdContextRepository repository = Contexts()[index];
    if (!repository) return HasNone(index);
    if (!object) return PrdRefuse("ProductERR_832");
    const KIVIPrdContextInput_var input(object);
    if (!input) return E_NOINTERFACE;

    // A repository for a reference context may take inputs that already have a context. An
    // ordinary one refuses them.
    const bool takesUsedInputs = KIVPrdDevelFlags::ProtoRefRef() && !repository.IsOrdinary();
    KIVIProduct_var former;
    // Success means that the input already has a context, so here it is the reason to fail.
    if (!takesUsedInputs && SUCCEEDED(input->GetContext(former.Out()))) return E_FAIL;
    const KIVIProduct_var context = repository.Context();
    if (!context) return E_FAIL;
    // Only this class of input stores a context of its own. Others are merely listed in the
    // repository.
    if (auto* const contextual = KIVDownCast<KIVPrdCtxInput>(input.Get())) {
      if (FAILED(contextual->SetContext(context))) return E_FAIL;
      // Has to come before the input is added below. It clears the input from all repositories of
      // this product, including the one at `index`, and would otherwise undo the new entry.
      if (!takesUsedInputs) LeaveContexts(object);
    }
    if (const HRESULT result = repository.Add(object); FAILED(result)) return result;
    // Logging is optional: a document without this interface is passed over, and the outcome of
    // the log call does not affect the result.
    if (const KIVIPDMLog_var log = PrdDocumentOf(object)) {
      (void)log->LogCreation(object->GetImpl());
    }
    return S_OK;
  }

  HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* object) override {
    const PrdContextRepository repository = Contexts()[index];
    if (!repository) return HasNone(index);
    if (!object) return PrdRefuse("ProductERR_832");
    const KIVIPrdContextInput_var input(object);
    if (!input) return E_NOINTERFACE;
    if (const HRESULT result = repository.Remove(object); FAILED(result)) return result;
    if (!input->IsNull()) {  // a plain input is deleted together with its entry in the list
      (void)input->UnsetContext();
      LifeCycleObject_var(input)->remove(0);
    }
    // A context without inputs is not kept. After removing the last input of context 2, the former
    // context 3 has index 2.
    return repository.HasInputs() ? S_OK : RemoveContext(index);
  }

  // Creates the list if the caller passes null and appends to it otherwise, so earlier entries
  // stay. A context without inputs counts as a failure and leaves the list untouched.
  HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& list) override {
    const PrdContextRepository repository = Contexts()[index];
    if (!repository || !repository.HasInputs()) return PrdFailure();
    if (!list) list = new KIVListValKIVBaseUnknown_var;
    for (const KIVPrdInputAdapter_var& input : repository.Inputs()) list->Append(input);
    return S_OK;
  }

  // Returns 1 if the swap may go ahead and 0 otherwise. A context without inputs, or a new one
  // without a document, is never swapped.
  unsigned char IsSwapPossible(int index, KIVIProduct* newContext) override {
    const PrdContextRepository repository = Contexts()[index];
    if (!repository || !repository.HasInputs() || !PrdDocumentOf(newContext)) return 0;
    // SwapContext would unset these contexts, so each of them has to agree as well.
    for (const PrdContextRepository& other : ContextsElsewhere(index, newContext)) {
      if (FAILED(other.CanSwap(newContext))) return 0;
    }
    return SUCCEEDED(repository.CanSwap(newContext));
  }

  HRESULT SwapContext(int index, KIVIProduct* newContext) override {
    const KIVIProduct_var reference = Reference();
    // A context may be listed only once. Swapping one for itself succeeds with no change, but one
    // that is already listed at another index is refused.
    if (const int found = FindContext(newContext)) return found == index ? S_OK : E_FAIL;
    if (!reference || !IsSwapPossible(index, newContext)) return E_FAIL;

    // All contexts of a product have to lie in one document. So unset those in other documents.
    for (const PrdContextRepository& other : ContextsElsewhere(index, newContext)) {
      // Contextual inputs are cut loose while their repository still has its context. Plain inputs
      // follow once it is unset, and have theirs swapped for none.
      for (const KIVPrdCtxInput_var input : other.ContextualInputs()) input->CutLoose();
      (void)other.SetContext(nullptr);
      for (const auto& input : other.PlainInputs()) (void)input->SwapContext(nullptr);
    }
    // Runs last, when no context in another document is left set.
    const HRESULT result = Contexts()[index].Swap(newContext);
    // Marks the reference as needing an update, since its inputs now belong to another context.
    KIVISpecObject_var(reference)->SetUpToDate(0);
    PrdRedrawInstances(reference);
    return result;
  }

  int FindContext(KIVIProduct* context) override { return Contexts().Find(context); }

 private:
  // Reports the product and the requested index, and returns the failure for the caller to pass
  // on.
  HRESULT HasNone(int index) {
    return PrdRefuse("ProductERR_842", {KIVIProduct_var(this)->GetPartNumber(),
                                        KIVUnicodeString(std::to_string(index))});
  }

  PrdContextList Contexts() { return PrdContextList(this); }

  KIVIProduct_var Reference() { return PrdLoadedReferenceOf(this); }

  /// The repositories of this product whose context lies in another document than `product`, except
  /// the one at `index`. Repositories without a context are left out.
  std::vector<PrdContextRepository> ContextsElsewhere(int index, KIVIProduct* product) {
    const PrdContextList contexts = Contexts();
    std::vector<PrdContextRepository> found;
    for (int other = 1; other <= contexts.Size(); ++other) {
      // If context 1 is to move to document Q while 2 lies in P and 3 in Q, only 2 is returned. A
      // context that is set but whose document is not loaded is returned too.
      if (other != index && contexts[other] && contexts[other].ContextDocument() &&
          GetDocumentPointedByNthCtxRepo(other, this) != PrdDocumentOf(product)) {
        found.push_back(contexts[other]);
      }
    }
    return found;
  }

  /// An input whose own context was unset is still listed in its repository, and is taken out here.
  void LeaveContexts(KIVBaseUnknown* contextualInput) {
    const auto any = [](const KIVBaseUnknown*) { return true; };
    // Leaves early when no repository points to the input, which saves going through all contexts.
    if (!KIVSpecStructure::FindPointing(contextualInput, kPrdKeys.PRDCTXREPO_Inputs, any)) return;
    for (const PrdContextRepository& former : Contexts().All()) {
      (void)former.Remove(contextualInput);  // fails for a repository that does not list the input
    }
  }

  // Runs after a removal to break the parameters still tied to a context. A product that publishes
  // no parameters has nothing to break.
  void BreakContextualParameters() {
    const KIVIParmPublisher_var publisher(this);
    if (!publisher) return;
    for (const KIVIBreak_var parameter :
         TakeList(KIVKweServices::ListContextualParameters(publisher))) {
      // Entries without the KIVIBreak interface are skipped.
      if (parameter) (void)parameter->Break();
    }
  }
};

KIV_DEFINE_CLASS(KIVEPrdOldContextualProduct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIPrdOldContextualProduct, KIVEPrdOldContextualProduct)
