/*
 * Implements a connector on two attributes of a feature, one for the geometry and one for the
 * product. Read fetches either of them for the other methods; the context is computed from the
 * product upwards, and Evaluate answers from the geometry. Connections and families are not kept,
 * so their lists are null.
 */
#include "product/connectors/KIVLightConnector.h"

#include <optional>

#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVIMovable.h"

KIV_DEFINE_CLASS(KIVLightConnector, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIConnector, KIVLightConnector)

namespace {

constexpr const char* kGeometry = "_ConnectorToGeometry";
constexpr const char* kProduct = "_ConnectorToProduct";

KIVBaseUnknown_var Read(const KIVISpecAttrAccess_var& attributes, const char* name) {
  // A feature without attribute access reads as empty instead of failing.
  return attributes ? attributes->GetObject(attributes->GetAttrKey(name)) : nullptr;
}

}  // namespace

KIVIConnectable_var KIVLightConnector::GiveAssociatedConnectable() { return Read(this, kProduct); }

// Does nothing when the feature gives no access to its attributes.
void KIVLightConnector::SetConnectorElement(const KIVILinkableObject_var& element) {
  if (const KIVISpecAttrAccess_var attributes{this}) {
    (void)attributes->SetSpecObject(attributes->GetAttrKey(kGeometry), element);
  }
}

KIVUnicodeString KIVLightConnector::GiveConnectorType() { return GetImpl()->IsA(); }

KIVListValKIVBaseUnknown_var* KIVLightConnector::ListConnections() { return nullptr; }

KIVListValKIVUnicodeString* KIVLightConnector::ListFamilies() { return nullptr; }

// Multiplies the positions from the product up to the root. With position P for the product and F
// for its father, the result is F * P, so the outer position stands on the left. Levels that
// cannot be moved are skipped; if none can, the result is null, otherwise a new object.
KIVMathTransformation* KIVLightConnector::GiveContext() {
  std::optional<KIVMathTransformation> context;
  for (KIVISpecObject_var each(Read(this, kProduct)); each; each = each->GetFather()) {
    const KIVIMovable_var movable(each);
    if (!movable) continue;
    const KIVMathTransformation position = movable->GetPosition(nullptr);
    context = context ? position * *context : position;
  }
  return context ? new KIVMathTransformation(*context) : nullptr;
}

KIVListValKIVBaseUnknown_var KIVLightConnector::Evaluate(const char* interfaceName,
                                                         KIVMathTransformation* context) {
  const KIVBaseUnknown_var geometry = Read(this, kGeometry);
  if (!geometry) return {};
  const KIVBaseUnknown_var answer = geometry->Answers(interfaceName) ? geometry : nullptr;
  // Without a context the list has one entry, which is empty when the geometry lacks the
  // interface. With a context that case gives an empty list, so callers must check both the size
  // and the entry.
  if (!context) return {answer};
  if (!answer) return {};
  // Only geometry is combined with the context; other answers come back as they are.
  return {answer->IsAKindOf("KIVGeometry") ? GetInstance(answer, *context) : answer};
}

KIVILinkableObject_var KIVLightConnector::GiveReferenceObject() { return Read(this, kGeometry); }
