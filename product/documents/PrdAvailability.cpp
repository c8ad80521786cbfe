// Safe save decides what a command may do. The rules come from the checker of data management.
// Without a checker, or while safe save is off, everything is allowed, and the answer is fast.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/exchange/KIVDataManagement.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIPrdCmdsManageAvailability.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// Every rule below answers S_OK for "allowed", S_FALSE for "refused", or a failure.

using Checker = KIVIPDMProdSpecChecker;
using CheckerTest = HRESULT (Checker::*)(KIVIProduct_var&, unsigned char&);

/// When TestC refuses a product as the target of a paste, the paste is allowed all the same if the
/// document of the product has this mode (KIVIPDMPersistency).
constexpr int kOpenToPaste = 1;

/// The object of data management that restricts what may be done with a product. Empty without one,
/// and while safe save is off (KIVPrdDevelFlags::EnableVuzSafeSave).
KIV_var<Checker> SessionChecker() {
  return KIVPrdDevelFlags::EnableVuzSafeSave() ? KIVSession::GetPtrSession() : nullptr;
}

KIV_var<Checker> ActiveChecker() {
  KIV_var<Checker> checker = SessionChecker();
  return checker && checker->IsActive() ? checker : nullptr;
}

HRESULT Run(Checker* checker, CheckerTest test, KIVIProduct_var product) {
  unsigned char restricted = 1;
  if (FAILED((checker->*test)(product, restricted))) return E_FAIL;
  return restricted ? S_FALSE : S_OK;
}

/// Passes a result on, and names the rule when it is a refusal.
HRESULT Explain(HRESULT result, KIVPrdSafeSaveDiagnostic rule,
                KIVPrdSafeSaveDiagnostic& diagnostic) {
  if (result == S_FALSE) diagnostic = rule;
  return result;
}

/// Asks TestC of the checker about `product`. A refusal counts only when data management stores the
/// document of `father`'s reference.
HRESULT RunTestCBelow(Checker* checker, KIVIProduct* product, const KIVIProduct_var& father) {
  if (const HRESULT result = Run(checker, &Checker::TestC, product); result != S_FALSE) {
    return result;
  }
  const KIVIPrdPLMPersistency_var storage = PrdReferenceDocumentOf(father);
  int isHosted = 0;
  if (!storage || FAILED(storage->get_PersistencyMode(isHosted))) return E_FAIL;
  return isHosted ? S_FALSE : S_OK;
}

/// The first answer other than S_OK that the rule gives for a product of the selection.
template <class Rule>
HRESULT CheckEach(const KIVListValKIVBaseUnknown_var& objects, Rule rule) {
  for (const KIVBaseUnknown_var& object : objects) {
    if (!object) return E_INVALIDARG;
    const KIVIProduct_var product(object);
    if (const HRESULT result = product ? rule(product) : S_OK; result != S_OK) return result;
  }
  return S_OK;
}

}  // namespace

HRESULT KIVPrdPrivateServices::IsCopyAvailable(KIVListValKIVBaseUnknown_var* objects,
                                               KIVPrdSafeSaveDiagnostic& diagnostic) {
  if (!objects) return E_INVALIDARG;
  const auto checker = SessionChecker();
  if (!checker) return S_OK;
  const auto mayCopy = [&](const KIVIProduct_var& product) {
    const HRESULT result = Run(checker, &Checker::TestE, product);
    return result == S_OK ? Run(checker, &Checker::TestB, product) : result;
  };
  return Explain(CheckEach(*objects, mayCopy), PrdSafeSaveCopy, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsCutAvailable(KIVListValKIVBaseUnknown_var* objects,
                                              KIVPrdSafeSaveDiagnostic& diagnostic) {
  if (!KIVPrdDevelFlags::EnableVuzSafeSave()) return S_OK;
  if (const HRESULT result = IsCopyAvailable(objects, diagnostic); result != S_OK) return result;
  const auto checker = SessionChecker();
  if (!checker) return E_FAIL;
  const auto mayRemove = [&](const KIVIProduct_var& product) {
    const HRESULT result = Run(checker, &Checker::TestC, product);
    if (result != S_OK) return result;
    return KIVPSCmdAvailabilityService::CheckInstanceCmdAvailability(product, "Remove");
  };
  return Explain(CheckEach(*objects, mayRemove), PrdSafeSaveCut, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsPasteAvailable(KIVListValKIVBaseUnknown_var* objects,
                                                KIVPrdSafeSaveDiagnostic& diagnostic) {
  if (!objects) return E_INVALIDARG;
  const auto checker = SessionChecker();
  if (!checker) return S_OK;
  const auto mayPaste = [&](const KIVIProduct_var& product) {
    if (const HRESULT e = Run(checker, &Checker::TestE, product); e != S_OK) return e;
    if (const HRESULT c = Run(checker, &Checker::TestC, product); c != S_FALSE) return c;
    const KIVIPDMPersistency_var storage = PrdReferenceDocumentOf(product);
    int mode = 0;
    if (!storage || storage->GetPersistencyMode(mode) != S_OK) return E_FAIL;
    return mode == kOpenToPaste ? S_OK : S_FALSE;
  };
  return Explain(CheckEach(*objects, mayPaste), PrdSafeSavePaste, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsInsertAvailable(KIVIProduct* father,
                                                 KIVPrdSafeSaveDiagnostic& diagnostic) {
  diagnostic = PrdSafeSaveOk;
  if (!father) return E_FAIL;
  const auto checker = ActiveChecker();
  if (!checker) return S_OK;
  const HRESULT result = Run(checker, &Checker::TestE, father);
  if (result != S_OK) return Explain(result, PrdSafeSaveFatherTestE, diagnostic);
  return Explain(RunTestCBelow(checker, father, father), PrdSafeSaveFatherTestC, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsInsertPossible(KIVIProduct* father, KIVIProduct* product,
                                                KIVPrdSafeSaveDiagnostic& diagnostic,
                                                unsigned char option) {
  diagnostic = PrdSafeSaveOk;
  if (const KIVIPrdCmdsManageAvailability_var manager{product}) {
    const HRESULT result =
        manager->IsDocumentInsertPossible(PrdReferenceDocumentOf(father), PrdDocumentOf(product));
    if (FAILED(result)) return result;
  }
  if (const HRESULT result = IsInsertAvailable(father, diagnostic); result != S_OK) return result;

  if (const auto checker = ActiveChecker()) {
    for (const auto& [test, rule] : {std::pair(&Checker::TestE, PrdSafeSaveProductTestE),
                                     std::pair(&Checker::TestB, PrdSafeSaveProductTestB)}) {
      const HRESULT result = Run(checker, test, product);
      if (FAILED(result)) return S_OK;  // a test that cannot run lets the insertion pass
      if (result == S_FALSE) return Explain(result, rule, diagnostic);
    }
  }
  if (SUCCEEDED(KIVPrdDocServices::IsInsertPossibleForSafeSave(father, product, option))) {
    return S_OK;
  }
  return Explain(S_FALSE, PrdSafeSaveInsertRefused, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsReplaceAvailable(KIVIProduct* instance,
                                                  KIVPrdSafeSaveDiagnostic& diagnostic) {
  diagnostic = PrdSafeSaveOk;
  if (!instance) return E_FAIL;
  if (!KIVPrdDevelFlags::EnableVuzSafeSave()) return S_OK;
  if (SUCCEEDED(instance->IsReference())) {
    return Explain(S_FALSE, PrdSafeSaveReplaceOfReference, diagnostic);
  }
  const auto checker = ActiveChecker();
  if (!checker) return S_OK;
  const HRESULT result = Run(checker, &Checker::TestE, instance);
  if (result != S_OK) return Explain(result, PrdSafeSaveReplaceTestE, diagnostic);
  return Explain(RunTestCBelow(checker, instance, instance->GetFatherProduct()),
                 PrdSafeSaveReplaceTestC, diagnostic);
}

HRESULT KIVPrdPrivateServices::IsReplacePossible(KIVIProduct* instance, KIVIProduct* newProduct,
                                                 KIVPrdSafeSaveDiagnostic& diagnostic) {
  if (const HRESULT result = IsReplaceAvailable(instance, diagnostic); result != S_OK) {
    return result;
  }
  const KIVIProduct_var father = instance->GetFatherProduct();
  return father ? IsInsertPossible(father, newProduct, diagnostic, 1) : S_OK;
}
