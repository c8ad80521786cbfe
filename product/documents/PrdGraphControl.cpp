/*
 * Decides whether a graph must leave the components of a product alone. The root of a KIVProduct
 * document is settled at once, whatever the settings are. Other products count only with the
 * environment setting: then a walk goes from the product along its references and judges each by
 * the persistency mode of its document. The first feature that meets a condition decides, and the
 * product's own document is asked once more when none has.
 */
#include "product/documents/PrdGraphControl.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVEnvironment.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

// The persistency modes of a managed document.
constexpr int kKeptAsDocument = 1;
constexpr int kKeptAsStructure = 2;

// An empty handle gives 0, which is neither of the two modes, so the walk in IsUnderFullControl
// goes on to the next reference.
int PersistencyModeOf(const KIVIPDMPersistency_var& document) {
  int mode = 0;
  if (document) (void)document->GetPersistencyMode(mode);
  return mode;
}

bool HasManagedIdentifier(const KIVIPDMObject_var& object) {
  KIVIPDMId_var identifier;
  _SEQUENCE_octet bytes;
  if (object) (void)object->GetIdentifier(identifier.Out());
  if (identifier) (void)identifier->GetBytes(bytes);
  return !bytes.empty();
}

/// Whether data management controls the document. Such a document answers the interface that its
/// environment names.
bool IsControlled(const KIVDocument* document) {
  const KIVIPDMDocEnvironment_var environment = document->GetDocEnvironment();
  KIVUnicodeString name;
  return environment && SUCCEEDED(environment->GetControlInterface(name)) &&
         document->Answers(name.ConvertToChar());
}

bool IsUnderFullControl(const KIVISpecObject_var& product) {
  for (auto feature = product; feature; feature = feature->GetReference()) {
    KIVDocument* const document = PrdDocumentOf(feature);
    const int mode = PersistencyModeOf(document);
    if (mode != kKeptAsDocument && mode != kKeptAsStructure) continue;
    // A document root ends the walk with this answer even when it is false. The later references
    // and the test after the loop are then not asked.
    if (const KIVIProduct_var root = PrdGiveDocRootProduct(document); root == feature) {
      return PrdIsKeptIn(document, "LOQ1") && document->IsAKindOf("KIVProcess") &&
             FAILED(root->IsReference());
    }
    if (mode == kKeptAsDocument || PrdIsKeptIn(document, "LOQ1")) return true;
    // Only a document in mode 2 that is not kept in "LOQ1" gets this far.
    if (!HasManagedIdentifier(feature) && IsControlled(document)) return true;
  }
  KIVDocument* const own = PrdDocumentOf(product);
  return PrdIsKeptIn(own, "TORVEL5") && PrdGiveDocRootProduct(own) != product &&
         PersistencyModeOf(own) == kKeptAsDocument;
}

}  // namespace

bool PrdIsUnderControl(const KIVIProduct_var& product) {
  KIVDocument* const document = PrdDocumentOf(product);
  if (document && document->IsAKindOf("KIVProduct") && PrdGiveDocRootProduct(document) == product) {
    return true;
  }
  return KIVIsEnvSet("KQ9_LOQ_FULLCONTROLBB") && IsUnderFullControl(product);
}
