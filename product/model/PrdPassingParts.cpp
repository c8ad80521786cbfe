#include "product/model/PrdPassingParts.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"

PrdPassingParts::PrdPassingParts(const KIVListValKIVBaseUnknown_var& products) {
  const std::vector<KIVIProduct_var> components = PrdLoadAssembliesOf(products);
  if (components.empty()) return;
  m_open.emplace();
  const KIVReadAheadScope readAhead;
  for (const KIVIProduct_var& component : components) {
    const KIVISpecObject_var feature(component);
    if (!IsNotLoadedBecauseOfNewVisuMode(feature)) continue;  // no file, or loaded by now
    (void)KIVSpecUpdateStartUpFromReference(feature, nullptr);
    KIVDocument* const part = PrdDocumentOf(component->GetReferenceProduct());
    if (part) m_parts.emplace_back(part);
  }
}

PrdPassingParts::~PrdPassingParts() {
  for (const KIVDocument_var& part : m_parts) {
    // A part that was locked or changed meanwhile stays loaded, and the views are told of it.
    if (!part->IsNull() && !part->HasEdits()) (void)KIVUnloadAfterReading(part);
  }
}
