// Moves a reference into a new document: the reference is copied there, and its instances are
// replaced by instances of the copy.

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/PrdNewDocuments.h"
#include "product/documents/PrdReplaceRoot.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdBelongings.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdFormerNames.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

constexpr int kOwnDocument = 1;
constexpr int kInternal = 2;

/// The types that the catalog "KIVPrdExcludeFeatFromExternalize" lists. Products of these types,
/// and of types derived from them, always stay in their document.
struct ExcludedTypes {
  ExcludedTypes() {
    constexpr const char* kCatalog = "KIVPrdExcludeFeatFromExternalize";
    for (int i = 1; i <= KIVRscCatalog::GetKeyCount(kCatalog); ++i) {
      KIVUnicodeString name;
      KIVRscCatalog::GetResource(kCatalog, ("ExtName" + std::to_string(i)).c_str(), name);
      if (!name.IsEmpty()) names.Append(name);
    }
  }

  KIVListValKIVUnicodeString names;
};

/// The reference of the product, when it is loaded and is not the root of a document; otherwise
/// empty.
KIVIProduct_var InternalReferenceOf(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->IsNull() ? nullptr : product->GetReferenceProduct();
  return KIVPrdIsItARootProduct(reference) ? nullptr : reference;
}

/// Appends one component for each reference below this one, each behind those that it contains.
/// `seen` has the references that are done: looking into each once makes no copies of what lies
/// below, of which there may be a million.
void AppendOneOfEachBelow(const KIVIProduct_var& reference,
                          std::unordered_set<KIVIProduct_var>& seen,
                          std::vector<KIVIProduct_var>& components) {
  for (const KIVIProduct_var component : TakeList(reference->GetChildren("KIVIProduct"))) {
    const KIVIProduct_var below = component->GetReferenceProduct();
    if (!below || !seen.insert(below).second) continue;
    AppendOneOfEachBelow(below, seen, components);
    components.push_back(component);
  }
}

/// The instances of the reference in its own document, without those that the clipboard holds.
std::vector<KIVIProduct_var> ComponentsMadeFrom(const KIVIProduct_var& reference) {
  std::vector<KIVIProduct_var> components;
  for (const KIVIProduct_var instance :
       TakeAll(KIVSpecListInstances(KIVISpecObject_var(reference)))) {
    if (PrdDocumentOf(instance) == PrdDocumentOf(reference) && instance->GetFatherProduct()) {
      components.push_back(instance);
    }
  }
  return components;
}

/// Whether this reference contains another internal reference that the rest of the document uses
/// too.
bool SharesReferences(const KIVIProduct_var& top) {
  std::unordered_set<KIVIProduct_var> leaving{top};
  std::vector<KIVIProduct_var> references{top};
  for (std::size_t next = 0; next < references.size(); ++next) {
    for (const KIVBaseUnknown_var& component : PrdAllComponentsOf(references[next])) {
      const KIVIProduct_var reference = InternalReferenceOf(component);
      if (reference && leaving.insert(reference).second) references.push_back(reference);
    }
  }
  return std::any_of(references.begin() + 1, references.end(), [&](const auto& reference) {
    const std::vector<KIVIProduct_var> uses = ComponentsMadeFrom(reference);
    return std::any_of(uses.begin(), uses.end(),
                       [&](const auto& use) { return !leaving.contains(use->GetFatherProduct()); });
  });
}

/// A part number only has to be unique in its document as long as it belongs to an internal
/// reference. Once the reference is a root, the number must also be free in all documents above.
HRESULT CheckPartNumberAbove(const KIVIProduct_var& reference) {
  const KIVHybridNameServer_var server = PrdPartNumberServerOf(reference);
  const KIVUnicodeString name = reference->GetPartNumber();
  if (!PrdPartNumberCheck()) return S_OK;
  const auto rival = server->FindRival(name, KIVIAlias_var(reference));
  if (!rival) return S_OK;
  const auto error = KIVNew<KIVNameConflictError>("ProductERR_34", kPrdErrorCatalog, name);
  error->TellWhere(rival.file, PrdDocumentWithPartNumbers(rival.server));
  return KIVError::KIVSetLastError(error);
}

/// The new document is a plain file. A document of data management cannot point at one, so the
/// document that will use the new one becomes a plain file too.
void MoveToFileEnvironment(KIVDocument* document) {
  KIVIDocEnvironment* const environment = document->GetDocEnvironment();
  if (!environment || environment->IsAKindOf("File")) return;
  KIVUnicodeString location;
  (void)environment->GetLocation(document->GetDocId(), location);
  document->SetDocEnvironment(nullptr);
  document->SetStorageName(location);
}

/// Empties the clipboard, which the copy passes through, before and after.
struct ClipboardUse {
  ClipboardUse() { KIVOpenClipboard(); }
  ~ClipboardUse() {
    KIVOpenClipboard();
    KIVCloseClipboard();
  }
};

/// Pastes the product below `target` as a new reference, without a link to the old one.
void PasteUnlinked(const KIVISpecObject_var& product, const KIVISpecObject_var& target) {
  const KIVFormat* const format = KIVFormat::GetRegisteredFormat("KIVSpecBreakLink");
  const KIVICutAndPastable_var from = product->GetFeatContainer(), to = target->GetFeatContainer();
  if (!format || !from || !to) return;

  const ClipboardUse use;
  const KIVListValKIVBaseUnknown_var selection{KIVBaseUnknown_var(product)};
  KIVListValKIVBaseUnknown_var boundary, copies, targets{KIVBaseUnknown_var(target)};
  if (!from->BoundaryExtract(boundary, &selection, format)) return;
  const KIVICutAndPastable_var clipboard = from->Extract(boundary, format);
  if (clipboard && clipboard->BoundaryExtract(copies, nullptr, format)) {
    to->Paste(copies, &targets, format);
  }
}

/// All features that are moved, each with its copy in the new document: the reference, the
/// references below it, and all that belongs to these.
KIVBaseUnknown_Associations ListMoved(const KIVIProduct_var& reference,
                                      const KIVIProduct_var& copy) {
  KIVBaseUnknown_Associations moved;
  std::vector<std::pair<KIVIProduct_var, KIVIProduct_var>> open{{reference, copy}};
  for (std::size_t next = 0; next < open.size(); ++next) {
    const auto [source, itsCopy] = open[next];
    PrdMapBelongings(source, itsCopy, moved);
    for (const KIVIProduct_var component : PrdAllComponentsOf(source)) {
      const KIVIProduct_var pasted = moved.IsAssociatedTo(component);
      const KIVIProduct_var below = pasted ? InternalReferenceOf(pasted) : nullptr;
      const KIVIProduct_var original = below ? InternalReferenceOf(component) : nullptr;
      if (original && !moved.IsAssociatedTo(original)) open.emplace_back(original, below);
    }
  }
  return moved;
}

/// Connections and links in other documents find components and faces by their identities or their
/// names. The copies are found by those of the originals.
void TakeIdentities(const KIVBaseUnknown_Associations& moved) {
  // The second round finds what a reference has of its own inside its components.
  for (const bool isLast : {false, true}) {
    for (int i = 1; i <= moved.Size(); ++i) {
      const KIVISpecObject_var source = moved.WasAssociatedTo(i), copy = moved.IsAssociatedTo(i);
      if (source->GetFather()) continue;
      KIVSpecTakeIdentities(copy, source);
      if (!isLast || !copy->Answers<KIVIProduct>()) continue;
      PrdKeepNamesOfMoved(copy);
      PrdKeepNamesOfMoved(source);  // an undo can bring it back when the copy has been saved
    }
  }
}

/// Makes a copy of the component's reference the root of the new document. Empty on failure.
KIVIProduct_var CopyAsRoot(const KIVIProduct_var& component, KIVDocument* document) {
  const KIVIProduct_var firstRoot = PrdGiveDocRootProduct(document);
  PasteUnlinked(component, firstRoot);
  const KIVISpecAttrAccess_var holder(firstRoot);
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  if (holder->GetListSize(components) != 1) return nullptr;

  const KIVIProduct_var copy = InternalReferenceOf(holder->GetSpecObject(components, 1));
  (void)holder->RemoveElement(components, 1);
  if (PrdReplaceRoot(document, copy) != 0) return nullptr;
  // When the part number is refused, the copy keeps the one that it got in the paste. Mostly that
  // is the same.
  (void)KIVIPrdProperties_var(copy)->SetPartNumber(component->GetPartNumber());
  return copy;
}

/// Whether a representation that stays in the old document shows this shape too. `moved` lists the
/// features that go into the new one.
bool IsSharedWithOthers(const KIVISpecObject_var& shape, const KIVBaseUnknown_Associations& moved) {
  const auto users = TakeList(
      KIVSpecObjServices::ListPointingObjects(shape, "KIVISpecObject", kPrdKeys.PRDREP_Shapes));
  return std::ranges::any_of(users, [&](const auto& user) { return !moved.IsAssociatedTo(user); });
}

/// Makes the objects that point at features in `moved` point at their copies in the new document: a
/// connector at a face, or the number that a product has in the bill. A shape can also be shown by
/// products that stay in the old document. Then only the objects that belong to moved products are
/// changed.
void HandOverUsers(const KIVBaseUnknown_Associations& moved) {
  for (int i = 1; i <= moved.Size(); ++i) {
    const KIVISpecObject_var source = moved.WasAssociatedTo(i);
    KIVISpecObject_var top = source;
    while (KIVISpecObject_var father = top->GetFather()) top = std::move(father);
    const bool isOwned = top->Answers<KIVIProduct>();
    const bool isShared = !isOwned && IsSharedWithOthers(top, moved);
    const auto follows = [&](const KIVISpecObject_var& user) {
      if (moved.IsAssociatedTo(user)) return false;
      if (isOwned || !isShared) return true;
      const KIVIProduct_var product =
          KIVISpecObject_var::Adopt(KIVPrdObjectServices::GetProductOfObject(user));
      return product && moved.WasAssociatedTo(product->GetReferenceProduct());
    };
    const auto users = TakeList(KIVSpecObjServices::ListPointingObjects(source, "KIVISpecObject"));
    for (const KIVISpecObject_var user : users) {
      if (!follows(user)) continue;
      KIVSpecReaim(user, [&](KIVISpecObject* target) -> KIVISpecObject_var {
        return source == target ? moved.IsAssociatedTo(i) : nullptr;
      });
    }
  }
}

/// While this object lives, a replaced component keeps its name, whatever the user has set for
/// replacements.
class KeepNamesOnReplace {
 public:
  KeepNamesOnReplace() {
    const char* const wish = KIVGetEnv(kVariable);
    m_wasOn = wish && std::string_view(wish) == "1";
    if (m_wasOn) KIVPutEnv(kVariable, "0");
  }
  ~KeepNamesOnReplace() {
    if (m_wasOn) KIVPutEnv(kVariable, "1");
  }

 private:
  static constexpr const char* kVariable = "ChangeNameOnReplace";
  bool m_wasOn = false;
};

/// Replaces all components. Returns the first failure, with its reason; the other components are
/// still replaced.
HRESULT ReplaceAll(const std::vector<KIVIProduct_var>& components, const KIVIAProduct_var& root) {
  const KeepNamesOnReplace keepNames;
  HRESULT result = S_OK;
  std::optional<KIVLastErrorScope> reason;
  for (const KIVIProduct_var& component : components) {
    if (component->IsNull()) continue;
    KIVIAProduct_var successor;
    const HRESULT replaced = KIVIAProducts_var(component->GetFatherProduct())
                                 ->ReplaceProduct(KIVIAProduct_var(component), root,
                                                  /*allInstances=*/0, successor.Out());
    if (reason || SUCCEEDED(replaced)) continue;
    result = replaced;
    reason.emplace();
  }
  return result;
}

HRESULT ExternalizeReferenceOf(const KIVIProduct_var& product, KIVIProduct_var& newRoot) {
  const KIVIProduct_var reference = InternalReferenceOf(product);
  const KIVUnicodeString superType = KIVISpecObject_var(product)->GetSuperType();
  newRoot = nullptr;
  if (!reference) return PrdRefuseOn(product, "ProductERR_843", "", E_INVALIDARG);
  if (KIVSessionState<ExcludedTypes>().names.Locate(superType) || SharesReferences(reference)) {
    return S_FALSE;
  }

  if (const HRESULT check = CheckPartNumberAbove(reference); FAILED(check)) return check;

  const std::vector<KIVIProduct_var> components = ComponentsMadeFrom(reference);
  KIVDocument* document = nullptr;
  const HRESULT made = KIVDocumentServices::New("KIVProduct", document);
  if (FAILED(made)) return made;
  PrdRecordNewDocument(document);
  PrdNameNewDocument(document, reference->GetPartNumber());
  const auto giveUp = [&] { (void)KIVDocumentServices::Remove(document, /*force=*/1); };
  KIVIProduct_var copy;
  try {
    copy = CopyAsRoot(components.empty() ? reference : components[0], document);
  } catch (...) {
    giveUp();
    throw;
  }
  if (!copy) {
    giveUp();
    return PrdFailure();
  }

  MoveToFileEnvironment(PrdDocumentOf(reference));
  const KIVICollectionAlias_var partNumbers = KIVISpecObject_var(reference)->GetFeatContainer();
  (void)partNumbers->RemoveObject(KIVIAlias_var(reference));
  const KIVBaseUnknown_Associations moved = ListMoved(reference, copy);
  TakeIdentities(moved);
  // A reference is deleted with its last instance, and with it the positions and faces that
  // connectors need here. This hidden instance keeps it until all components are replaced.
  const KIVISpecObject_var keeper = KIVISpecObject_var(reference)->Instanciate(
      "", KIVISpecObject_var(reference)->GetFeatContainer());
  const HRESULT result = ReplaceAll(components, copy);
  const KIVLastErrorScope reason;
  keeper->remove(0);
  if (SUCCEEDED(result)) {
    HandOverUsers(moved);
    KIVPrdRealPrivateServices::DeleteLocalRef(reference, /*force=*/1);
  } else {
    (void)partNumbers->AddObject(KIVIAlias_var(reference));
  }
  (void)KIVPrdRealPrivateServices::RefreshVisu(copy);
  newRoot = copy;
  return result;
}

}  // namespace

class KIVEPrdReferenceDocStatus final : public KIVIPrdReferenceDocStatus {
  KIV_CLASS(KIVEPrdReferenceDocStatus)

 public:
  HRESULT GetStatus(int* status) override {
    if (!status) return E_INVALIDARG;
    const KIVIProduct_var reference = KIVIProduct_var(this)->GetReferenceProduct();
    const bool isInternal = reference && !KIVPrdIsItARootProduct(reference);
    const bool isLost = PrdPresenceOf(this) == PrdPresence::Broken;
    *status = isLost ? 0 : isInternal ? kInternal : kOwnDocument;
    return E_NOTIMPL;  // callers expect this code
  }

  HRESULT Externalize(KIVIProduct_var& newRoot) override {
    return ExternalizeReferenceOf(this, newRoot);
  }

  // A reference cannot be moved while it contains another one that the rest of the document uses
  // too. Once that one has a document of its own, it can. So the search is repeated until nothing
  // moves. The last round tells why the remaining references stay.
  HRESULT ExternalizeAll(KIVListValKIVBaseUnknown_var& newRoots) override {
    const KIVIProduct_var top = KIVIProduct_var(this)->GetReferenceProduct();
    HRESULT result = S_OK;
    KIVNameConflictError_var conflicts;
    for (bool hasMoved = static_cast<bool>(top); hasMoved;) {
      hasMoved = false;
      result = S_OK;
      conflicts = nullptr;
      std::unordered_set<KIVIProduct_var> seen{top};
      std::vector<KIVIProduct_var> components;
      AppendOneOfEachBelow(top, seen, components);
      for (const KIVIProduct_var& component : components) {
        if (!InternalReferenceOf(component)) continue;
        KIVIProduct_var root;
        const HRESULT moved = ExternalizeReferenceOf(component, root);
        if (root) newRoots.Append(KIVBaseUnknown_var(root));
        if (moved != S_OK && root) return moved;
        hasMoved |= moved == S_OK;
        if (const KIVNameConflictError_var conflict{KIVError::KIVGetLastError(moved)}) {
          conflict->SetPreviousError(conflicts);
          conflicts = conflict;
        }
        if (result == S_OK) result = moved;
      }
    }
    return conflicts ? KIVError::KIVSetLastError(conflicts) : result;
  }
};

KIV_DEFINE_CLASS(KIVEPrdReferenceDocStatus, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdReferenceDocStatus, KIVEPrdReferenceDocStatus)
