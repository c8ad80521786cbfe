/*
 * Pastes objects into a product container, lists the formats offered for copying and pasting, and
 * trims connector lists once the clipboard is updated. Paste settles the format, sends light
 * copies for the clipboard down their own route, and checks the insertions before anything else is
 * pasted. A format support object, when one can be made, then brackets the paste between Prepare
 * and Complete; without one, PasteWithoutSupport picks the route by format and checks the targets
 * first. Break-link pastes also record the open documents beforehand, so that a failure can close
 * the duplicates.
 */
#include "product/clipboard/ImplementationCCP_ASM.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVCCPFormatSupport.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVError.h"
#include "product/clipboard/PrdCCPChecks.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIMaterialStorage.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"

KIV_DEFINE_CLASS(ImplementationCCP_ASM, ImplementationCCP_SPEC, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVICutAndPastable, ImplementationCCP_ASM)

namespace {

// Names without a registered format are skipped, so the list can be shorter than the names given,
// or empty. Two names may lead to the same format, hence the removal of duplicates.
KIVListPtrKIVFormat RegisteredFormats(std::initializer_list<const char*> names) {
  KIVListPtrKIVFormat formats;
  for (const char* const name : names) {
    if (KIVFormat* const format = KIVFormat::GetRegisteredFormat(name)) formats.Append(format);
  }
  formats.RemoveDuplicates();
  return formats;
}

// Returns normally only when the insertions pass. On failure it raises the error recorded for the
// result, or else ProductERR_803 with the part number of the offending product.
void CheckInsertions(const PrdObjects& objects, const PrdObjects* targets,
                     const KIVFormat* format) {
  // The clipboard may hold only a link to a product, which can be deleted by now.
  PrdObjects tops;
  for (const KIVIProduct_var product : objects) {
    // Objects that are not products convert to null and are skipped. Products with a father are
    // left out as well, so only the tops get the load check.
    if (product && !product->GetFatherProduct()) tops.Append(product);
  }
  CheckProductsLoadedForCopy(tops);

  KIVIProduct_var offending;
  const HRESULT result = CheckPasteInsertions(objects, targets, offending, format);
  if (SUCCEEDED(result)) return;
  if (const KIVError_var error = KIVError::KIVGetLastError(result)) error->raise();
  PrdNewError("ProductERR_803", {}, {offending ? offending->GetPartNumber() : "UNKNOWN"})->raise();
}

// Gives the first matching container, or null when there is no document or no match; Paste then
// skips the view paste.
KIVICutAndPastable_var FindViewContainer(KIVDocument* document) {
  if (!document) return nullptr;
  for (const auto& container : document->GetCompoundContainer()->ListMembersHere("KIVIContainer")) {
    if (container->GetImpl()->IsAKindOf("GOWViewContainer")) return container;
  }
  return nullptr;
}

/// Adds the document of each object to each target.
void PasteFiles(const PrdObjects& objects, const PrdObjects& targets) {
  const auto raiseOnFailure = [](HRESULT result) {
    const KIVError_var error = FAILED(result) ? KIVError::KIVGetLastError(result) : nullptr;
    if (error) error->raise();
  };
  for (const KIVIProduct_var target : targets) {
    // Targets are checked one at a time, so when the second one raises, the first already has its
    // files.
    raiseOnFailure(CheckFilePasteTarget(target));
    const KIVIAProduct_var reference = target->GetReferenceProduct();
    for (const KIVILinkableObject_var object : objects) {
      const KIVDocument* const document = object ? object->GetDocument() : nullptr;
      if (document) raiseOnFailure(reference->AddFile(document->StorageName()));
    }
  }
}

/// Whether all targets are products. Another feature would accept copies of products, and leave
/// them without a father.
bool AreProducts(const PrdObjects& targets) {
  // An empty list counts as all products.
  return std::ranges::all_of(ImplementationCCP_SPEC::SpecBoundaryConvert(targets, nullptr, nullptr),
                             [](const auto& target) { return !!KIVIProduct_var(target); });
}

/// Keeps one object as the result of a paste: the last product or, when there is no product, the
/// last object.
PrdObjects WithOneFeature(const PrdObjects& pasted) {
  KIVBaseUnknown_var lastProduct;
  for (const KIVBaseUnknown_var& object : pasted) {
    if (object->Answers<KIVIProduct>()) lastProduct = object;
  }
  PrdObjects kept;
  // Counts the objects not yet dropped, so that the last one stays even when no product was found.
  // With spec objects P1, P2, S, the last product is P2: P1 is dropped (3 to 2), P2 is kept, S is
  // dropped (2 to 1). With A, B, C and no product, A and B go and C stays. Objects that are not
  // spec objects are always kept.
  int remaining = pasted.Size();
  for (const KIVBaseUnknown_var& object : pasted) {
    if (remaining > 1 && object != lastProduct && object->Answers<KIVISpecObject>()) {
      --remaining;
    } else {
      kept.Append(object);
    }
  }
  return kept;
}

/// A paste has failed and is taken back, but that closes no document. Closes the duplicates that
/// the paste has made.
void CloseDuplicatesMadeSince(const KIVListPtrKIVDocument& before) {
  const std::unordered_set<KIVDocument*> known(before.begin(), before.end());
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    // A new document that is already saved stays open; only new, unsaved ones count as duplicates.
    if (known.contains(document) || document->IsSaved()) continue;
    (void)KIVDocumentServices::Remove(document, /*force=*/1);
  }
}

/// A connector lists the connections that join it. Those in the clipboard keep in their lists only
/// the connections that are there, too.
void DropOutsideConnections(const KIVIContainer_var& clipboard) {
  KIVISpecAttrKey* const key = kPrdKeys.CONNECTOR_Connections;
  for (const KIVISpecAttrAccess_var connector : clipboard->ListMembersHere("KIVIConnector")) {
    if (KIVSpecIsLocalValue(KIVISpecObject_var(connector), key) != S_OK) continue;
    // Positions start at 1 and the loop runs backwards, because a removal shifts the later
    // entries. If 2 and 3 of three must go, going forwards would move 3 into place 2 and miss it.
    for (int i = connector->GetListSize(key); i >= 1; --i) {
      const KIVISpecObject_var connection = connector->GetSpecObject(key, i, IN_SESSION);
      // An entry that yields no object in the session is removed too.
      if (!connection || !LiesInClipboard(connection)) (void)connector->RemoveElement(key, i);
    }
  }
}

}  // namespace

bool ImplementationCCP_ASM::IsClipboard() const {
  return KIVSpecIsClipSource(KIVIContainer_var(this));
}

// The light copy format is listed here but not among the paste formats; Paste gives it a separate
// route only when this container is the clipboard.
KIVListPtrKIVFormat ImplementationCCP_ASM::ListExtractFormats() {
  return RegisteredFormats({kPrdBreakLinkFormat, kPrdLightCopyFormat, "KIVLink", GetType()});
}

KIVListPtrKIVFormat ImplementationCCP_ASM::ListPasteFormats() {
  return RegisteredFormats(
      {GetType(), kPrdBreakLinkFormat, kPrdMaterialFormat, kPrdFileFormat, kPrdBreakdownFormat});
}

PrdObjects ImplementationCCP_ASM::Paste(PrdObjects& objects, PrdObjects* targets,
                                        const KIVFormat* format) {
  // A null format means the container's own type. If that is not registered either, nothing is
  // pasted.
  if (!format) format = KIVFormat::GetRegisteredFormat(GetType());
  if (!format) return {};
  if (format->IsNamed(kPrdLightCopyFormat) && IsClipboard()) {
    return PasteLight(objects, targets, format);
  }
  CheckInsertions(objects, targets, format);

  KIVCCPFormatSupport* made = nullptr;
  (void)KIVCreateCCPFormatSupport(format, this, made);
  // The deleter also runs when a check or paste below raises. A null pointer means that the format
  // has no support, and the deleter is not called for it.
  const std::unique_ptr<KIVCCPFormatSupport, void (*)(KIVCCPFormatSupport*)> support(
      made, KIVDeleteCCPFormatSupport);
  if (!support) return PasteWithoutSupport(objects, targets, format);

  PrdObjects pasted;
  // Zero from Prepare asks for the default paste, whose result replaces the list. Otherwise the
  // list stays as Prepare left it. Complete follows in both cases.
  if (support->Prepare(objects, targets, pasted) == 0) {
    if (!format->IsNamed("GOWViewContainer")) {
      pasted = ImplementationCCP_SPEC::Paste(objects, targets, format);
    } else if (const KIVICutAndPastable_var views = FindViewContainer(PrdDocumentOf(this))) {
      pasted = views->Paste(objects, targets, format);
    }
  }
  support->Complete(objects, targets, pasted);
  return pasted;
}

PrdObjects ImplementationCCP_ASM::PasteWithoutSupport(PrdObjects& objects, PrdObjects* targets,
                                                      const KIVFormat* format) {
  const PrdObjects products = ObjectsToProducts(targets);
  CheckTargetReferencesPresent(products, format);
  if (format->IsNamed(kPrdFileFormat)) {
    PasteFiles(objects, products);
    // Files go to the reference products and yield no pasted objects, so the list is empty.
    return {};
  }
  if (format->IsNamed(kPrdMaterialFormat)) {
    const KIVICutAndPastable_var materials = KIVIMaterialStorage_var(this)->GetMaterialContainer();
    // Without a material container, the paste goes on like that of an ordinary format.
    if (materials) return materials->Paste(objects, targets, format);
  }
  const bool pastesProducts = IsBreakLink(format) || format->IsNamed(kPrdLinkedFormat);
  // Only break-link and linked pastes need product targets; other formats, or null targets, pass
  // this test. ProductERR_804 stands for a target that is no product, ProductERR_805 for targets
  // that IsPasteAllowedOn turns down.
  const bool isProduct = !pastesProducts || !targets || AreProducts(*targets);
  // Checks the targets before any copy is made. The targets themselves check only afterwards.
  if (!isProduct || !IsPasteAllowedOn(targets)) {
    (void)PrdRefuse(isProduct ? "ProductERR_805" : "ProductERR_804");
    return {};
  }
  if (!IsBreakLink(format)) return ImplementationCCP_SPEC::Paste(objects, targets, format);

  // Must be taken before the paste, since every unsaved document missing from this list is closed
  // on failure.
  const KIVListPtrKIVDocument documents = KIVSession::GetPtrSession()->GetDocuments();
  try {
    const PrdObjects pasted = ImplementationCCP_SPEC::Paste(objects, targets, format);
    // Without targets, all pasted objects are returned.
    return targets ? WithOneFeature(pasted) : pasted;
  } catch (...) {
    CloseDuplicatesMadeSince(documents);
    // The caller still receives the original error after the cleanup.
    throw;
  }
}

int ImplementationCCP_ASM::Update(KIVBaseUnknown_Associations& associations,
                                  const KIVFormat* format, PrdObjects* targets) {
  if (!format) return 0;
  const int updated = ImplementationCCP_SPEC::Update(associations, format, targets);
  // Runs after the base update so that it trims the lists as that leaves them. The returned count
  // is the base class's and ignores the removed connections.
  if (IsClipboard()) DropOutsideConnections(this);
  return updated;
}
