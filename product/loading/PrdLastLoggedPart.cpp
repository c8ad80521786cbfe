/*
 * Keeps one logged part in the session state, and replaces it with each new product logged.
 */
#include "product/loading/PrdLastLoggedPart.h"

#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"

namespace {

struct LastLoggedPart {
  KIVBaseUnknown_var product;
};

KIVBaseUnknown_var& Held() { return KIVSessionState<LastLoggedPart>().product; }

}  // namespace

void PrdLogNewPartForAutoSave(KIVBaseUnknown* object) {
  const KIVIProduct_var product(object);
  if (!product) return;
  // No part is held while the new one is written to the log.
  PrdReleaseLastLoggedPart();
  if (KIVOmbAutoSaveManager* log = KIVOmbAutoSaveManager::GetAutoSaveManager()) {
    (void)log->SaveToLogFile(KIVNew<KIVPrdModStartup>(product.Get()));  // only a crash needs it
  }
  // Held even without an auto-save manager.
  Held() = product;
}

// The copy's own reference goes to the caller; ours stays.
KIVBaseUnknown* PrdGetLastLoggedPart() { return KIVBaseUnknown_var(Held()).Detach(); }

void PrdReleaseLastLoggedPart() { Held() = nullptr; }
