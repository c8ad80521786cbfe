/*
 * Offers the context operations of a product, passing those on a single context to the
 * KIVIPrdOldContextualProduct interface of the same object. Its own work is to swap all ordinary
 * contexts for one: it checks every repository, swaps them, merges their inputs into one target
 * repository and redraws the instances. Context indexes count from 1, and 0 means that a context
 * was not found.
 */
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/PrdContextRepositories.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIContextualProduct.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

/// Edits the contexts of a product. KIVIPrdOldContextualProduct edits a single one; this class adds
/// the operations on all ordinary contexts (KIVPrdOrdinaryContext) at once.
class KIVEPrdContextualProduct final : public KIVIContextualProduct {
  KIV_CLASS(KIVEPrdContextualProduct)

 public:
  int GetContextCount() override { return Editor()->GetContextCount(); }

  HRESULT GetContext(int index, KIVIProduct*& context) override {
    return Editor()->GetContext(index, context);
  }

  HRESULT RemoveContext(int index) override { return Editor()->RemoveContext(index); }

  HRESULT AddContext(KIVIProduct* context, int& index) override {
    return Editor()->AddContext(context, index);
  }

  HRESULT AddObjectToContext(int index, KIVBaseUnknown* object) override {
    return Editor()->AddObjectToContext(index, object);
  }

  HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* object) override {
    return Editor()->RemoveObjectFromContext(index, object);
  }

  HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) override {
    return Editor()->GetObjectsFromContext(index, objects);
  }

  // The first refusal is returned unchanged. A context without a document passes without any
  // repository being asked, and so does any context when the product has no ordinary ones.
  HRESULT CanSwapAllContexts(KIVIProduct* context) override {
    if (!PrdDocumentOf(context)) return S_OK;
    for (const PrdContextRepository& repository : OrdinaryContexts()) {
      if (const HRESULT result = repository.CanSwap(context); FAILED(result)) return result;
    }
    return S_OK;
  }

  // Returns S_OK when the context was new or there was nothing to swap, and S_FALSE when the
  // product already had it. Both pass SUCCEEDED, so a caller has to compare the value to tell them
  // apart.
  HRESULT SwapAllContexts(KIVIProduct* context) override {
    // This copy serves both the swap and the merge, so deleting repositories later does not
    // disturb either loop.
    const std::vector<PrdContextRepository> repositories = OrdinaryContexts();
    if (repositories.empty()) return S_OK;
    if (!context || context->IsNull() || FAILED(CanSwapAllContexts(context))) return E_FAIL;

    const int known = FindContextOfLinkType(context, KIVPrdOrdinaryContext);
    // `known` is an index into the full list, not into the filtered `repositories`, hence the
    // lookup through PrdContextList.
    const PrdContextRepository target = known ? PrdContextList(this)[known] : repositories.back();
    for (const PrdContextRepository& repository : repositories) {
      // With a new context every repository is swapped. With contexts 1 to 3 and the given one
      // known as 2, only 1 and 3 are, and only if they have contextual inputs.
      if (!known || (repository != target && !repository.ContextualInputs().empty())) {
        Swap(repository, context);
      }
    }
    MergeContextRepositories(repositories, target);
    PrdRedrawInstances(KIVIProduct_var(this)->GetReferenceProduct());
    return known ? S_FALSE : S_OK;
  }

  int FindContextOfLinkType(KIVIProduct* context, int linkType) override {
    return PrdContextList(this).Find(context, linkType);
  }

 private:
  KIVIPrdOldContextualProduct_var Editor() { return this; }

  std::vector<PrdContextRepository> OrdinaryContexts() {
    std::vector<PrdContextRepository> repositories = PrdContextList(this).All();
    std::erase_if(repositories, [](const auto& repository) { return !repository.IsOrdinary(); });
    return repositories;
  }

  // The former context is read before the swap, because afterwards the repository gives the new
  // one. It is redrawn only if the swap succeeded.
  static void Swap(const PrdContextRepository& repository, KIVIProduct* context) {
    const KIVIRedrawEvent_var former(repository.Context());
    if (SUCCEEDED(repository.Swap(context)) && former) former->Redraw();
  }

  /// Moves the inputs of these repositories to the repository `target`, and deletes the
  /// repositories that are empty then. A repository without contextual inputs stays as it is.
  void MergeContextRepositories(const std::vector<PrdContextRepository>& repositories,
                                const PrdContextRepository& target) {
    for (const PrdContextRepository& repository : repositories) {
      // The target must not be merged into itself, as it would be deleted at the end.
      if (repository == target || repository.ContextualInputs().empty()) continue;
      bool allMoved = true;
      for (const KIVPrdInputAdapter_var& input : repository.Inputs()) {
        // The loop goes on after a failure, so the other inputs still move. One failure out of
        // three keeps the repository, and with it the entry that could not be moved.
        allMoved &= SUCCEEDED(target.Add(input.GetComponent()));
      }
      if (allMoved) (void)PrdContextList(this).Delete(repository);
    }
  }
};

KIV_DEFINE_CLASS(KIVEPrdContextualProduct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIContextualProduct, KIVEPrdContextualProduct)
