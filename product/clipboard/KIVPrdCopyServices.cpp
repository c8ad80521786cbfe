/*
 * Entry points that prepare arguments for the shared copy helpers and pass back their results.
 * They duplicate a root product's document, name a pasted product after its source and place it at
 * the source's position. The integration entry for names forwards to the same naming method, so
 * both give the same name. The integration mode is looked up once and then kept in the session
 * state.
 */
#include <optional>

#include "platform/document/KIVIContainer.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "product/clipboard/KIVPrdWX4CCPService.h"
#include "product/clipboard/PrdCCPDuplication.h"
#include "product/clipboard/PrdCCPInstanceData.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdCopyServices.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

struct Integration {
  std::optional<int> mode;
};

}  // namespace

HRESULT KIVPrdCopyServices::DuplicateRootProductDocument(const KIVIProduct_var& root,
                                                         KIVIProduct_var& copy,
                                                         const KIVIContainer_var& container) {
  const KIVIProduct_var original = root;  // `copy` may be the same handle
  // Cleared before the check, so a refused call leaves the caller with null and not with an old
  // product. From here on `root` may be null too, which is why the rest uses `original`.
  copy = nullptr;
  if (!KIVPrdIsItARootProduct(original)) return E_INVALIDARG;
  PrdFileNamesInUse fileNames;
  return DuplicateProductDocumentThroughFile(original, copy, container, fileNames);
}

HRESULT KIVPrdCopyServices::PrdCopyInstanceNameCCP(KIVIProduct_var& father, KIVIProduct_var& pasted,
                                                   KIVIProduct_var& source) {
  const KIVUnicodeString name = PrdInstanceNameOf(source);
  PrdNameAfter(name, pasted, father, /*allowsPlainName=*/false);
  return S_OK;
}

HRESULT KIVPrdCopyServices::PrdCopyPositionForCCP(KIVIProduct_var& target, KIVIProduct_var& source,
                                                  KIVIProduct_var& pasted) {
  KIVMathTransformation position;
  // A null source gives E_FAIL, and on any failure the pasted product is not moved.
  const HRESULT result = source ? KIVIMovable_var(source)->GetAbsPosition(position) : E_FAIL;
  return FAILED(result) ? result : PrdPlaceAt(position, pasted, target);
}

unsigned char KIVPrdWX4CCPService::EnableWX4_CCP_PS() {
  std::optional<int>& mode = KIVSessionState<Integration>().mode;
  if (!mode) {
    // Set before the lookup, so a missing repository also counts as an answer: the mode stays 0
    // and later calls do not search again.
    mode = 0;
    if (const KIVSettingRepository* const settings = KIVSettingRepository::GetRepository("RZ8")) {
      settings->ReadSetting("RZ8IntegrationMode", &*mode);
    }
  }
  return mode == 1;
}

HRESULT KIVPrdWX4CCPService::PrdCopyInstanceName_CCP(KIVIProduct_var& father,
                                                     KIVIProduct_var& pasted,
                                                     KIVIProduct_var& source) {
  return KIVPrdCopyServices::PrdCopyInstanceNameCCP(father, pasted, source);
}
