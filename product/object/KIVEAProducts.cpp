// The commands on products and their components. Each one checks, changes the structure, and then
// tells the listeners and the views.

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVVariant.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/documents/PrdNewDocuments.h"
#include "product/documents/PrdProductLinks.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/object/PrdExchangeCheck.h"
#include "product/pointing/PrdFormulas.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/update/PrdPlacement.h"

namespace {

/// Gives `check`, with a reason also when data management has refused an insertion without one.
template <class Check>
HRESULT AsInsertion(Check check) {
  return KIVWithOwnReason(check, [](HRESULT code) { return PrdRefuse("ProductERR_60", {}, code); });
}

HRESULT HandOut(const KIVIProduct_var& product, KIVIAProduct*& out) {
  out = KIVIAProduct_var(product).Detach();
  return out ? S_OK : PrdRefuse("ProductERR_832");
}

/// The reference of the product, when it is loaded.
KIVIProduct_var ReferenceOf(const KIVIProduct_var& product) {
  return product && !product->IsNull() ? product->GetReferenceProduct() : nullptr;
}

/// The product that stores the instance's texts: for a copy, the component of the father's
/// reference.
KIVIProduct_var Storing(const KIVIProduct_var& product) {
  const KIVIProduct_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  return first ? first : product;
}

KIVINameServer_var InstanceNamesOf(const KIVIProduct_var& father) {
  return PrdNameServerOf(ReferenceOf(father));
}

KIVIProduct_var FindComponent(const KIVIProduct_var& father, const KIVVariant& item) {
  if (!item.IsName()) {
    const KIVIProduct_var product(item.GetObject());
    return KIVPrdObjectServices::HeIsMyAncestor(KIVISpecObject_var(product),
                                                KIVISpecObject_var(father))
               ? product
               : nullptr;
  }
  const KIVIProduct_var holder = PrdHolderOf(InstanceNamesOf(father), item.GetName());
  return holder ? holder->FindInstance(father) : nullptr;
}

HRESULT HasNone(const KIVIProduct_var& father, const KIVVariant& item) {
  const KIVUnicodeString name =
      item.IsName() ? item.GetName() : PrdInstanceNameOf(KIVIProduct_var(item.GetObject()));
  if (name.IsEmpty()) return PrdRefuse("ProductERR_832");
  return PrdRefuseOn(father, "ProductERR_821", name);
}

// Insertion

/// Why no component of this part number can be made below the father; S_OK when it can.
HRESULT CheckNewComponent(const KIVIProduct_var& father, const KIVUnicodeString& partNumber) {
  if (!PrdTakesComponents(father)) return PrdRefuseComponents(father);
  return KIVPrdServices::CheckForbiddenSymbols(partNumber);
}

HRESULT CheckInsertion(const KIVIProduct_var& father, const KIVIProduct_var& reference) {
  if (!PrdTakesComponents(father)) return PrdRefuseComponents(father);
  if (!reference) return PrdRefuse("ProductERR_832");
  return AsInsertion([&] {
    const HRESULT result = KIVPrdDocServices::IsInsertPossibleForSafeSave(father, reference, 0);
    if (FAILED(result)) return result;
    return KIVPrdDocServices::IsInsertPossible(father, reference, /*sameDocument=*/0);
  });
}

/// "Part1", "Product2": a part number that is free in the father's document and in the documents
/// above it, and that gives the new document a file name that is free too.
KIVUnicodeString DefaultPartNumber(const KIVIProduct_var& root, const KIVIProduct_var& father) {
  const KIVHybridNameServer_var partNumbers = PrdPartNumberServerOf(ReferenceOf(father));
  if (!partNumbers) return "";
  const auto type = KIVPrdIsAProductFromKIVPart(root) ? KIVAsmPartPiece : KIVAsmProductPiece;
  const auto hasFreeFile = [&](const KIVUnicodeString& name) {
    const auto file = KIVPrdRealPrivateServices::ComputePossiblePath(PrdDocumentOf(root), name);
    return !KIVDocumentServices::GetDocumentInSession(file) &&
           !PrdHasFileBeside(PrdReferenceDocumentOf(father), file);
  };
  return partNumbers->CreateFreeName(KIVPrdCreatePieceName(type, 0), hasFreeFile);
}

/// Sets the part number, and names the document after it. A new root can have that number already;
/// its document is then still without a file name.
void SetNumberAndFileName(const KIVIProduct_var& root, const KIVUnicodeString& partNumber) {
  root->SetPartNumber(partNumber);
  KIVDocument* const document = PrdDocumentOf(root);
  if (document->StorageName().IsEmpty()) PrdNameNewDocument(document, root->GetPartNumber());
}

HRESULT CheckPlacement(const KIVIProduct_var& father, const KIVIProduct_var& reference) {
  const KIVError_var objection = PrdObjectionToPlacement(reference, PrdReferenceDocumentOf(father));
  return objection ? KIVError::KIVSetLastError(objection) : S_OK;
}

HRESULT AnnounceAddition(const KIVIProduct_var& father, const KIVIProduct_var& added,
                         KIVIAProduct*& out) {
  if (added) PrdAnnounceOne(father, KIVNew<KIVPrdProductAddedNotification>(father, added));
  return HandOut(added, out);
}

/// Removes the link between the documents after a refused insertion. Code that reads components
/// from files makes this link before the insertion is checked. While the link exists, the part
/// numbers of the refused reference stay taken.
void Unlink(const KIVIProduct_var& father, const KIVIProduct_var& reference) {
  const KIVHybridNameServer_var below = PrdPartNumberServerOf(reference);
  if (below && below->HasSuperSet(PrdPartNumberServerOf(ReferenceOf(father)))) {
    PrdUnlinkWhenUnused(PrdReferenceDocumentOf(father), PrdDocumentOf(reference));
  }
}

HRESULT Insert(const KIVIProduct_var& father, const KIVIProduct_var& reference,
               KIVIAProduct*& component) {
  HRESULT check = CheckInsertion(father, reference);
  if (SUCCEEDED(check)) check = CheckPlacement(father, reference);
  if (FAILED(check)) {
    const KIVLastErrorScope reason;
    Unlink(father, reference);
    return check;
  }
  return AnnounceAddition(father, father->AddProduct(reference, nullptr), component);
}

/// Finds the reference that stands for a file, and calls `use` with it. That is the root product of
/// the file or, for a file that holds only shapes, a new local product that shows them. When `use`
/// fails, a file that was opened here is closed again.
template <class Use>
HRESULT WithReferenceOfFile(const KIVUnicodeString& path, const KIVIProduct_var& father, Use use) {
  if (!PrdTakesComponents(father)) return PrdRefuseComponents(father);
  KIVDocument* document = nullptr;
  const HRESULT opened = KIVDocumentServices::Open(path, document);
  if (FAILED(opened)) return opened;

  KIVIProduct_var reference = PrdGiveDocRootProduct(document);
  const bool isLocal = !reference;
  HRESULT result = S_OK;
  if (isLocal) {
    result =
        KIVPrdServices::CreateLocalRefLinkedToDocId(document->GetDocId(), father, reference.Out());
  }
  if (SUCCEEDED(result)) result = use(reference, isLocal ? document->GetDocId() : nullptr);
  if (SUCCEEDED(result)) return result;
  const KIVLastErrorScope reason;
  const KIVISpecObject_var feature(reference);
  if (isLocal && feature && feature->GetNumberOfInstances() == 0) feature->remove(0);
  if (opened == S_OK) (void)KIVDocumentServices::Remove(document);
  return result;
}

// Replacement

/// Does what OtherInstancesOf does, for a component whose reference is missing: lists all other
/// components whose stored link names this missing reference.
KIVListValKIVIProduct_var OthersWaitingWith(const KIVIProduct_var& own,
                                            const KIVIProduct_var& root) {
  const auto waitsFor = [](const KIVIProduct_var& component) {
    _SEQUENCE_octet link;
    (void)KIVSpecObjServices::GetSequenceStartUp(KIVISpecObject_var(component), link);
    return link;
  };
  const _SEQUENCE_octet missing = waitsFor(own);
  KIVListValKIVIProduct_var others;
  std::vector<KIVIProduct_var> open{root->GetReferenceProduct()};
  std::unordered_set<KIVIProduct_var> seen(open.begin(), open.end());
  for (std::size_t next = 0; next < open.size(); ++next) {
    for (const KIVIProduct_var component : PrdAllComponentsOf(open[next])) {
      const KIVIProduct_var reference = component->GetReferenceProduct();
      int isSame = 0;
      if (reference) {
        if (seen.insert(reference).second) open.push_back(reference);
      } else if (component != own &&
                 SUCCEEDED(KIVCompareName_B(waitsFor(component), missing, isSame)) && isSame) {
        others.Append(component);
      }
    }
  }
  return others;
}

/// All components in the structure that are made from the same reference as `component`, except
/// this one. Lists the stored components, not the copies that other assemblies show.
KIVListValKIVIProduct_var OtherInstancesOf(const KIVIProduct_var& component) {
  const KIVIProduct_var root = KIVISpecObject_var(component)->GetRootFather();
  const KIVIProduct_var own = Storing(component);
  if (!component->GetReferenceProduct()) return OthersWaitingWith(own, root);
  const std::unique_ptr<KIVSpecIterator> instances(
      KIVSpecListInstances(KIVISpecObject_var(component->GetReferenceProduct())));
  KIVListValKIVIProduct_var others;
  for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
    const KIVIProduct_var other(instance);
    if (other != own && other->FindInstance(root)) others.Append(other);
  }
  return others;
}

/// The references that are used below some products.
struct Contents {
  /// Each reference, with the product below which it was found first.
  std::unordered_map<KIVIProduct_var, KIVIProduct_var> references;
  /// The paths of documents that are closed. With the cache on, these are those of most parts.
  std::unordered_set<KIVUnicodeString> closed;
};

/// What happens to the references below some components when these components are removed.
struct Departure {
  Contents staying;  ///< The rest of the structure still uses them.
  std::unordered_set<KIVIProduct_var> going;
};

Departure DepartureOf(const KIVListValKIVIProduct_var& leaving) {
  std::unordered_set<KIVIProduct_var> gone;
  std::vector<KIVIProduct_var> roots;
  std::unordered_set<KIVDocument*> edited;
  KIVListPtrKIVDocument users;
  for (const KIVIProduct_var& component : leaving) {
    gone.insert(Storing(component));
    KIVDocument* const document = PrdReferenceDocumentOf(component->GetFatherProduct());
    edited.insert(document);
    if (users.Locate(document)) continue;
    users.Append(document);
    KIVPrdPrivateServices::GetAllPointingDocsList(users, document);
  }
  for (KIVDocument* const user : users) {
    const KIVIProduct_var root = PrdGiveDocRootProduct(user);
    const KIVHybridNameServer_var partNumbers = PrdPartNumberServerOf(root);
    // An assembly that is out of use counts all the same when the user replaces its own components.
    if (partNumbers && partNumbers->IsOutOfUse() && !edited.contains(user)) continue;
    // A part that was designed in the context of the assembly points at the assembly too.
    const auto showsIt = [&](const auto& component) { return !!component->FindInstance(root); };
    if (std::any_of(gone.begin(), gone.end(), showsIt)) roots.push_back(root);
  }

  const auto collect = [&](const KIVIProduct_var& top, Contents& contents) {
    if (!contents.references.try_emplace(top, top).second) return;
    for (std::vector<KIVIProduct_var> open{top}; !open.empty();) {
      const KIVIProduct_var assembly = std::move(open.back());
      open.pop_back();
      for (const KIVIProduct_var component : PrdAllComponentsOf(assembly)) {
        if (gone.contains(component)) continue;
        const KIVIProduct_var below = component->GetReferenceProduct();
        if (!below) {
          contents.closed.insert(KIVPrdReferencePath(KIVISpecObject_var(component)));
        } else if (contents.references.try_emplace(below, top).second) {
          open.push_back(below);
        }
      }
    }
  };
  Departure departure;
  for (const KIVIProduct_var& root : roots) collect(root, departure.staying);
  Contents old;
  collect(leaving[1]->GetReferenceProduct(), old);
  for (const auto& [reference, top] : old.references) {
    if (!departure.staying.references.contains(reference)) departure.going.insert(reference);
  }
  return departure;
}

/// Whether the part number in conflict becomes free, because the product that has it is removed
/// too. With the cache on, that product can be a closed part.
bool BecomesFree(KIVNameConflictError& conflict, const Departure& departure) {
  if (const auto holder = KIVIAlias_var::Adopt(conflict.GetExistingProduct())) {
    return departure.going.contains(holder);
  }
  const auto closed = KIVVisualizationFile::FindParts(conflict.GetConflictualName());
  return !closed.empty() && std::ranges::none_of(closed, [&](const KIVUnicodeString& path) {
    return departure.staying.closed.contains(path);
  });
}

/// Whether the error tells of nothing but part numbers that become free when the components of
/// `departure` are removed.
bool ConflictsOnlyWithLeaving(KIVError_var error, const Departure& departure) {
  while (error) {
    const KIVNameConflictError_var conflict(error);
    if (!conflict || !BecomesFree(*conflict, departure)) return false;
    error = KIVError_var::Adopt(conflict->GetPreviousError());
  }
  return true;
}

/// CheckInsertion for each assembly that gets a replacement. A new version of a part may have the
/// part numbers of the old version and its components, when these are removed by the same command.
HRESULT CheckReplacement(const KIVListValKIVIProduct_var& leaving,
                         const KIVIProduct_var& reference) {
  std::optional<Departure> departure;
  std::unordered_set<KIVIProduct_var> checked;
  for (const KIVIProduct_var& old : leaving) {
    HRESULT result = KIVPrdDocServices::IsReplacePossibleForSafeSave(old);
    if (SUCCEEDED(result) && old->GetReferenceProduct() != reference) {
      result = PrdCheckExchange(old);
    }
    const KIVIProduct_var father = old->GetFatherProduct();
    if (SUCCEEDED(result) && checked.insert(father).second) {
      result = CheckInsertion(father, reference);
    }
    if (SUCCEEDED(result)) continue;

    const KIVError_var error = KIVError::KIVGetLastError(result);
    if (const KIVNameConflictError_var conflict = error; conflict && old->GetReferenceProduct()) {
      if (!departure) departure = DepartureOf(leaving);
      if (ConflictsOnlyWithLeaving(error, *departure)) continue;
      const auto& staying = departure->staying.references;
      const auto user = staying.find(KIVIAlias_var::Adopt(conflict->GetExistingProduct()));
      if (user != staying.end()) {
        conflict->TellWhere(PrdDocumentOf(user->first)->displayName(), PrdDocumentOf(user->second));
      }
    }
    return error ? KIVError::KIVSetLastError(error, nullptr, result) : result;
  }
  return S_OK;
}

bool RenamesOnReplace() {
  const char* const wish = KIVGetEnv("ChangeNameOnReplace");
  return wish && std::string_view(wish) == "1";
}

void NameAfterReference(const KIVIProduct_var& component) {
  const KIVINameServer_var names = InstanceNamesOf(component->GetFatherProduct());
  KIVUnicodeString name;
  if (SUCCEEDED(names->CreateName(component->GetPartNumber() + ".", name))) {
    // when the name is refused, the component keeps its old one
    (void)PrdRename(Storing(component), name);
  }
}

/// Replaces one component. Before that, the component is disconnected from the views. Afterwards
/// they show its successor or, when the replacement fails, the old component again.
HRESULT ReplaceOne(const KIVIProduct_var& old, const KIVIProduct_var& reference,
                   KIVIProduct_var& successor) {
  const KIVIProduct_var father = old->GetFatherProduct();
  const auto announce = [&](const auto& notification) {
    notification->UseNotifForReplace();
    PrdAnnounceOne(father, notification);
  };
  announce(KIVNew<KIVPrdProductRemovedNotification>(father, old));

  successor = nullptr;
  const HRESULT result = AsInsertion(
      [&] { return father->ReplaceProduct(old, reference, successor) ? S_OK : E_FAIL; });
  if (FAILED(result)) {
    const KIVLastErrorScope reason;
    announce(KIVNew<KIVPrdProductAddedNotification>(father, old));
    return result;
  }
  if (successor != old && RenamesOnReplace()) NameAfterReference(successor);
  announce(KIVNew<KIVPrdProductAddedNotification>(father, successor));
  return S_OK;
}

/// Puts `reference` in the place of the component. `shapes` is given when `reference` is a local
/// product, made to show the shapes of that document. Each other document that holds an instance
/// then gets a local product of its own.
HRESULT Replace(const KIVIProduct_var& old, const KIVIProduct_var& reference, bool allInstances,
                KIVIAProduct*& component, KIVIDocId* shapes = nullptr) {
  (void)PrdLoadedReferenceOf(old);  // the new reference may take over its part number
  KIVListValKIVIProduct_var instances;
  if (allInstances) instances = OtherInstancesOf(old);
  instances.Append(old);
  if (const HRESULT check = CheckReplacement(instances, reference); FAILED(check)) return check;
  if (!shapes && old->GetReferenceProduct() != reference) {
    for (const KIVIProduct_var& each : instances) {
      const HRESULT check = CheckPlacement(each->GetFatherProduct(), reference);
      if (FAILED(check)) return check;
    }
  }

  std::optional<PrdExchangeOfMany> common;
  if (instances.Size() > 1 && old->GetReferenceProduct())
    common.emplace(old->GetReferenceProduct());
  const PrdFormulasOver formulas(old->GetReferenceProduct());
  const KIVIProduct_var stored = Storing(old);
  std::unordered_map<KIVDocument*, KIVIProduct_var> locals{{PrdDocumentOf(reference), reference}};
  const auto referenceBelow = [&](const KIVIProduct_var& father) {
    if (!shapes) return reference;
    KIVIProduct_var& own = locals[PrdReferenceDocumentOf(father)];
    if (!own) (void)KIVPrdServices::CreateLocalRefLinkedToDocId(shapes, father, own.Out());
    return own;
  };
  KIVIProduct_var successor;
  KIVListValKIVIProduct_var successors;
  for (const KIVIProduct_var& each : instances) {
    // In a ring of documents, replacing one instance can delete copies of the others. The component
    // that the father's reference stores is still there.
    const KIVIProduct_var instance = each->IsNull() ? stored : each;
    const HRESULT result =
        ReplaceOne(instance, referenceBelow(instance->GetFatherProduct()), successor);
    if (FAILED(result)) return result;
    successors.Append(successor);
  }
  formulas.MoveTo(successors);
  return HandOut(successor, component);
}

}  // namespace

class KIVEAProducts final : public KIVIAProducts, public KIVIAProduct {
  KIV_CLASS(KIVEAProducts)

 public:
  // KIVIAProducts

  HRESULT Item(const KIVVariant& instanceName, KIVIAProduct*& component) override {
    const KIVIProduct_var found = FindComponent(this, instanceName);
    component = nullptr;
    return found ? HandOut(found, component) : HasNone(this, instanceName);
  }

  HRESULT AddComponent(KIVIAProduct* reference, KIVIAProduct*& component) override {
    component = nullptr;
    return Insert(this, PrdLoadedReferenceOf(reference), component);
  }

  HRESULT AddNewComponent(const KIVUnicodeString& documentType, const KIVUnicodeString& partNumber,
                          KIVIAProduct*& component) override {
    component = nullptr;
    const KIVIProduct_var father(this);
    HRESULT result = CheckNewComponent(father, partNumber);
    if (FAILED(result)) return result;
    KIVDocument* document = nullptr;
    result = KIVDocumentServices::New(documentType.ConvertToChar(), document);
    if (FAILED(result)) return result;

    PrdRecordNewDocument(document);
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    if (root) {
      SetNumberAndFileName(root,
                           partNumber.IsEmpty() ? DefaultPartNumber(root, father) : partNumber);
    }
    result = Insert(father, root, component);
    if (SUCCEEDED(result)) return result;
    const KIVLastErrorScope reason;
    (void)KIVDocumentServices::Remove(document);
    return result;
  }

  HRESULT AddNewProduct(const KIVUnicodeString& partNumber, KIVIAProduct*& component) override {
    component = nullptr;
    const KIVIProduct_var father(this);
    const HRESULT check = CheckNewComponent(father, partNumber);
    if (FAILED(check)) return check;
    KIVIProduct_var added;
    const HRESULT result = AsInsertion([&] {
      added = father->AddProduct(partNumber, nullptr);
      return added ? S_OK : E_FAIL;
    });
    return SUCCEEDED(result) ? AnnounceAddition(father, added, component) : result;
  }

  HRESULT ReplaceProduct(KIVIAProduct* old, KIVIAProduct* reference, short allInstances,
                         KIVIAProduct*& component) override {
    const KIVIProduct_var replaced = FindComponent(this, old);
    const KIVIProduct_var replacement = PrdLoadedReferenceOf(reference);
    component = nullptr;
    return replaced ? Replace(replaced, replacement, allInstances, component) : HasNone(this, old);
  }

  HRESULT ReplaceComponent(KIVIAProduct* old, const KIVUnicodeString& path, short allInstances,
                           KIVIAProduct*& component) override {
    const KIVIProduct_var replaced = FindComponent(this, old);
    component = nullptr;
    if (!replaced) return HasNone(this, old);
    return WithReferenceOfFile(
        path, replaced->GetFatherProduct(), [&](const auto& reference, KIVIDocId* shapes) {
          return Replace(replaced, reference, allInstances, component, shapes);
        });
  }

  HRESULT Remove(const KIVVariant& item) override {
    const KIVIProduct_var component = FindComponent(this, item);
    if (!component) return HasNone(this, item);
    const KIVIProduct_var father = component->GetFatherProduct();
    if (!ReferenceOf(father)) return PrdRefuseComponents(father);
    // The notification comes before the removal, so that its undo record always replays while the
    // component exists.
    PrdAnnounceOne(father, KIVNew<KIVPrdProductRemovedNotification>(father, component));
    father->RemoveProduct(component);
    return component->IsNull() ? S_OK : PrdFailure();
  }

  // KIVIAProduct

  HRESULT GetReferenceProduct(KIVIAProduct*& reference) override {
    return HandOut(PrdLoadedReferenceOf(this), reference);
  }

  HRESULT AddFile(const KIVUnicodeString& storageName) override {
    const KIVIProduct_var father(this);
    return WithReferenceOfFile(storageName, father, [&](const auto& reference, KIVIDocId*) {
      KIVIAProduct_var component;
      return Insert(father, reference, component.Out());
    });
  }

  HRESULT GetName(KIVUnicodeString& text) override {
    return KIVIProduct_var(this)->GetPrdInstanceName(text);
  }

  HRESULT SetName(const KIVUnicodeString& text) override {
    return KIVWithOwnReason([&] { return PrdRename(Storing(this), text); },
                            [](HRESULT code) { return PrdRefuse("ProductERR_832", {}, code); });
  }

  HRESULT GetDescriptionInst(KIVUnicodeString& text) override {
    return KIVIPrdProperties_var(this)->GetDescriptionInst(text);
  }

  HRESULT SetDescriptionInst(const KIVUnicodeString& text) override {
    return KIVIPrdProperties_var(Storing(this))->SetDescriptionInst(text);
  }

  HRESULT ActivateDefaultShape() override { return Show("Default"); }

  HRESULT DeactivateDefaultShape() override { return Show(""); }

 private:
  HRESULT Show(const KIVUnicodeString& representation) {
    return KIVIProductInSession_var(this)->SetActiveShapeRep(
        representation, /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1, /*persist=*/0);
  }
};

KIV_DEFINE_CLASS(KIVEAProducts, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIAProducts, KIVEAProducts)
KIV_TIE(KIVIAProduct, KIVEAProducts)
