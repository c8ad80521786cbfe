/*
 * Holds the settings for inserting documents, and applies the read-only one to a document that is
 * open already. With 1, a writable document is set read-only; with 0, a read-only one has its
 * state computed; with -1, both steps are skipped. The last two checks run with every setting, so
 * one call can send several messages.
 */
#include "product/model/PrdImportSwitches.h"

#include "platform/document/KIVDocument.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

int kivPrdReadOnlyImportedDoc = -1;
int kivPrdUseGlobalSag = 0;
int kivPrdSkipFileMenuPanels = 0;
int kivPrdBREPModeFromPDM = 0;
KIVIDocId* kivDocIdForBRepModePDM = nullptr;

void PrdApplyReadOnlyPolicy(KIVDocument* document, const KIVUnicodeString& name) {
  const auto inform = [&](const char* key) {
    // Without a root product the message is dropped, but a change to the document stays.
    if (const KIVIProduct_var root = PrdGiveDocRootProduct(document)) {
      PrdReportError(root, KIVErrorTypeInformation, key, {name});
    }
  };
  if (kivPrdReadOnlyImportedDoc == 1 && !document->IsReadOnly()) {
    document->SetReadOnly(1);
    inform("ProductERR_930");
  }
  if (kivPrdReadOnlyImportedDoc == 0 && document->IsReadOnly() && !document->ComputeReadOnly()) {
    inform("ProductERR_931");
  }
  if (!document->SaveOperationAllowed()) inform("ProductERR_914");
  if (document->IsOpenElsewhere()) inform("ProductERR_916");
}
