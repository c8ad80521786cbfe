/*
 * Logs an attribute change in the document of each shown instance of a product. The test of where
 * the product's document is kept stands apart: the logging function does not make it itself.
 */
#include "product/events/PrdAttributeLog.h"

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

bool IsTorvelQ9(const KIVIProduct_var& product) {
  return PrdIsKeptIn(PrdDocumentOf(product), "TORVEL5");
}

HRESULT LogAttModifForTorvelQ9(const KIVIProduct_var& product, const KIVUnicodeString& attribute,
                               KIVPDMModType type) {
  HRESULT result = E_FAIL;
  for (const KIVIProduct_var& instance : PrdListVisualizableInstances(product)) {
    const KIVIPDMLog_var log = PrdDocumentOf(instance);
    const KIVIPDMObject_var managed(instance);
    KIVIPDMId_var identifier;
    // The identifier only proves that the instance is known; it is not passed to the log.
    if (!log || !managed || FAILED(managed->GetIdentifier(identifier.Out())) || !identifier)
      continue;
    (void)log->LogModification(instance, type, attribute);
    // One instance that gets this far is enough. The log's own result is dropped, so S_OK does not
    // mean that the entry was written.
    result = S_OK;
  }
  return result;
}
