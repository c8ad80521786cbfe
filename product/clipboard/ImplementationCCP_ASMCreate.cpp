// Makes the copies, in the clipboard or in a document.

#include "product/clipboard/ImplementationCCP_ASM.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "product/clipboard/PrdCCPDuplication.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/documents/PrdProductLinks.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdBelongings.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/PrdSeenStamps.h"

namespace {

using Associations = KIVBaseUnknown_Associations;
using Duplicates = std::unordered_map<KIVBaseUnknown_var, KIVIProduct_var>;

/// Visits the pairs of a feature and its copy in their order. Pairs that are added during the visit
/// are visited too.
template <class Visit>
void ForEachPair(const Associations& associations, Visit visit) {
  for (int i = 1; i <= associations.Size(); ++i) {
    const KIVISpecObject_var source = associations.WasAssociatedTo(i);
    if (source && !source->IsNull())
      visit(source, KIVISpecObject_var(associations.IsAssociatedTo(i)));
  }
}

bool IsStored(const KIVISpecObject_var& feature) {
  return KIVSpecObjServices::GetTag(feature) != 0;
}

/// The root product of which the feature is an instance; empty when it is an instance of no root.
KIVIProduct_var RootBehind(const KIVISpecObject_var& feature) {
  const KIVIProduct_var product(feature);
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  return reference != product && KIVPrdIsItARootProduct(reference) ? reference : nullptr;
}

/// Whether the feature or one of its fathers has been copied. The copy of a father contains that of
/// the feature.
bool HasCopy(const Associations& associations, KIVISpecObject_var feature) {
  while (feature && !associations.IsAssociatedTo(feature)) feature = feature->GetFather();
  return feature != nullptr;
}

/// Links the documents that the copies will share with their sources.
void LinkSharedDocuments(const Associations& associations, const KIVIContainer_var& container,
                         const KIVFormat* format) {
  KIVListValKIVIProduct_var roots;
  KIVListValKIVUnicodeString absent;
  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var&) {
    const bool isDuplicated = PrdDuplicatesDocuments(format) && !source->GetFather();
    if (isDuplicated || KIVSpecCopies::IsCopy(source) || HasCopy(associations, source)) return;
    const KIVIProduct_var product(source);
    if (KIVIProduct_var root = RootBehind(source)) {
      roots.Append(std::move(root));
    } else if (product && !product->GetReferenceProduct()) {
      absent.Append(KIVPrdReferencePath(source));
    }
  });
  roots.RemoveDuplicates();
  for (const KIVIProduct_var& root : roots) AddProductLinkAtPaste(container, root);
  absent.RemoveDuplicates();
  for (const KIVUnicodeString& path : absent) PrdLinkBeforeUse(PrdDocumentOf(container), path);
}

KIVIProduct_var Duplicate(const KIVIProduct_var& root, const KIVIContainer_var& container,
                          PrdFileNamesInUse& fileNames) {
  KIVIProduct_var duplicate;
  const HRESULT result = DuplicateProductDocumentThroughFile(root, duplicate, container, fileNames);
  if (FAILED(result)) {
    if (const KIVError_var error = KIVError::KIVGetLastError(result)) error->raise();
    PrdNewError("ProductERR_803", {}, {root->GetPartNumber()})->raise();
  }
  return duplicate;
}

/// Makes a duplicate of the document for each instance of a root. All are made before anything is
/// pasted: a document can be pasted into itself, and the second duplicate would contain the first.
Duplicates DuplicateDocuments(const Associations& associations,
                              const KIVIContainer_var& container) {
  Duplicates duplicates;
  PrdFileNamesInUse fileNames;
  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
    const KIVIProduct_var root = copy || source->GetFather() ? nullptr : RootBehind(source);
    if (root) duplicates.emplace(source, Duplicate(root, container, fileNames));
  });
  return duplicates;
}

/// Copies an instance of a root product: the copy is an instance of `duplicate`, the root of the
/// duplicated document.
void CreateOnDuplicate(const KIVISpecObject_var& source, const KIVIProduct_var& duplicate,
                       const KIVIContainer_var& container, Associations& associations) {
  const KIVIProduct_var root = RootBehind(source);
  AddProductLinkAtPaste(container, duplicate);

  const KIVISpecObject_var newRoot(duplicate);
  const KIVISpecObject_var copy = root == PrdLatestCopyAsNew().root
                                      ? newRoot->Instanciate("", container)
                                      : CloneWithNewReference(newRoot, source, container);
  associations.AddAssociation(source, copy);

  // The copied instance can have data of its own, such as a connector, that points into the
  // original document. Makes it point into the duplicate.
  for (const KIVISpecObject_var& part : KIVSpecCopies::ListPresentTree(copy)) {
    if (!IsStored(part) || PrdDocumentOf(part) != PrdDocumentOf(copy)) continue;
    KIVSpecReaim(part, [&](KIVISpecObject* target) -> KIVISpecObject_var {
      if (PrdDocumentOf(target) != PrdDocumentOf(root)) return nullptr;
      return FindCounterpartInCopiedDocument(target, root, newRoot);
    });
  }
}

void NoteReferences(const Associations& associations) {
  ForEachPair(associations, [](const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
    if (!copy || source->GetFather() || KIVPrdIsItARootProduct(source)) return;
    PrdLatestCopyAsNew().references.push_back(
        {copy, PrdLasting(source), KIVSpecSuccession::Keep(source, copy, {})});
  });
}

/// The local references of a product that the user has cut. When he pastes it into the same
/// document, some are still used there, and some of its shapes are still shown by other parts.
/// These need no copy. While this object lives, the paste finds them in place of copies.
class FormerReferences {
 public:
  FormerReferences(Associations& associations, const KIVIContainer_var& container)
      : m_associations(associations), m_container(container) {
    for (const PrdCopyAsNew::Moved& moved : PrdLatestCopyAsNew().references) {
      const KIVISpecObject_var original = moved.original.Present();
      if (!original) m_gone.push_back(moved);
      const bool isInUse =
          original && (!original->Answers<KIVIProduct>() || original->GetNumberOfInstances() > 0);
      if (isInUse && original->GetFeatContainer() == container) {
        PrdMapBelongings(moved.clone, original, associations);
      }
    }
    ForEachPair(associations,
                [&](const KIVISpecObject_var& source, const KIVISpecObject_var& kept) {
                  if (kept) m_kept.insert(source);
                });
  }
  /// Takes the references that need no copy out of the associations again. Later steps change all
  /// copies that are listed there, and delete them when the paste fails.
  ~FormerReferences() {
    ForEachPair(m_associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var&) {
      if (HasStayed(source)) m_associations.AddAssociation(source, nullptr);
    });
  }
  FormerReferences(const FormerReferences&) = delete;
  FormerReferences& operator=(const FormerReferences&) = delete;

  bool HasStayed(KIVISpecObject_var source) const {
    while (source && !m_kept.contains(source)) source = source->GetFather();
    return source != nullptr;
  }

  /// The other references have gone with their last component, and the paste has made them anew.
  /// What has pointed at a former one, or at something in it, points at the new one.
  void HandOver() const {
    for (const PrdCopyAsNew::Moved& moved : m_gone) {
      const KIVISpecObject_var pasted = m_associations.IsAssociatedTo(moved.clone);
      if (!pasted || !moved.succession) continue;
      const auto succession = moved.succession->PassOn(pasted, /*asItWas=*/false);
      const KIVIDocId_var home = KIVCreateDocIdFromNameB(moved.original.Link().Present());
      if (home == PrdDocumentOf(m_container)->GetDocId()) succession->TakeIdentity();
      succession->TakePlaces();
    }
  }

 private:
  Associations& m_associations;
  const KIVIContainer_var m_container;
  std::vector<PrdCopyAsNew::Moved> m_gone;
  std::unordered_set<KIVISpecObject_var> m_kept;
};

int CreateAsNewReferences(Associations& associations, const KIVIContainer_var& container,
                          const KIVFormat* format) {
  const bool isPaste = !KIVSpecIsClipSource(container);
  std::optional<FormerReferences> former;
  if (isPaste) {
    former.emplace(associations, container);
    LinkSharedDocuments(associations, container, format);
  }
  const Duplicates duplicates = isPaste && PrdDuplicatesDocuments(format)
                                    ? DuplicateDocuments(associations, container)
                                    : Duplicates();
  int created = 0;
  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var&) {
    if (HasCopy(associations, source)) return;
    const KIVIContainer_var home = source->GetFeatContainer();
    if (!isPaste && !home->GetImpl()->IsAKindOf("KIVProdCont")) return;
    associations.AddAssociation(home, container);

    if (const auto duplicate = duplicates.find(source); duplicate != duplicates.end()) {
      CreateOnDuplicate(source, duplicate->second, container, associations);
      ++created;
    } else {
      created += KIVICutAndPastable_var(source)->Create(associations, format);
    }
    CreateExtensionCopies(source, associations, format);
  });
  KIVSpecJoinCopies(associations);

  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
    if (!copy || copy->GetFather()) return;
    int mapped = 0;
    KIVSpecMapComponents(source, copy, associations, mapped);
    PrdCopyFormerNames(source, copy);
  });
  // Makes the copies point at each other in place of the originals. This cannot wait for Update:
  // the new references are shown before it.
  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
    if (!copy || !IsStored(copy)) return;
    const bool hasStayed = isPaste && former->HasStayed(source);
    if (!hasStayed) PrdStamp::NoteCopy(source, copy);
    KIVSpecReaim(copy, [&](KIVISpecObject* target) -> KIVISpecObject_var {
      return associations.IsAssociatedTo(target);
    });
    if (!isPaste || hasStayed) return;
    if (copy->Answers<KIVIProduct>()) {
      // A component without a father is logged when it is made (ObjectCCP_ASM::Create). The copy of
      // a father brings those below it, for which nobody calls Create.
      if (copy->GetFather()) LogCreationOfCopy(copy);
    } else if (const KIVIPDMLoggable_var loggable{copy}; loggable && loggable->IsLoggable()) {
      LogCreationOfCopy(copy);
    }
  });
  if (former) former->HandOver();
  if (!isPaste && PrdLatestCopyAsNew().isMove) NoteReferences(associations);
  return created + 1;
}

/// Removes the property "IsRoot", which marks the root product of a document, from the copies.
/// Clones have the properties of their sources, but a copy is never the root of its document.
void DropRootMarks(const Associations& associations) {
  ForEachPair(associations, [](const KIVISpecObject_var&, const KIVISpecObject_var& copy) {
    if (PrdHasProperty(copy, "IsRoot")) KIVIProperty_var(copy)->delete_property("IsRoot");
  });
}

/// Tells the copy-data providers which copies have been made, and registers these providers with
/// the receiving document.
void TellProviders(const Associations& associations, const KIVIContainer_var& container,
                   const KIVFormat* format) {
  KIVListPtrKIVDocument documents;
  ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
    if (copy && !copy->GetFather()) documents.Append(PrdDocumentOf(source));
  });
  documents.RemoveDuplicates();
  KIVListVal<KIVIPrdCCPProvider_var> providers;
  for (KIVDocument* const document : documents) {
    for (const auto& provider : ListCopyDataProviders(document)) providers.Append(provider);
  }
  providers.RemoveDuplicates();

  const KIVIProviders_var registry(PrdDocumentOf(container));
  const auto step = KIVSpecIsClipSource(container) ? KIVIPrdCCPProvider::StepClipboard
                                                   : KIVIPrdCCPProvider::StepPasted;
  for (const KIVIPrdCCPProvider_var& provider : providers) {
    if (registry) (void)registry->AddProvider(IID_KIVIPrdCCPProvider, provider);
    // SetClone gives each copy the record of its source. Go from last to first, so that a component
    // gets its own record before its first instance could be given that record.
    for (int i = associations.Size(); i >= 1; --i) {
      if (const KIVBaseUnknown_var copy = associations.IsAssociatedTo(i)) {
        (void)provider->SetClone(format, associations.WasAssociatedTo(i), copy, step);
      }
    }
  }
}

}  // namespace

KIVIContainer_var ImplementationCCP_ASM::ReceivingContainer() const {
  const PrdObjects* const targets = IsClipboard() ? nullptr : GetPasteTargets();
  if (!targets || targets->Size() != 1) return this;
  const PrdObjects products = ObjectsToProducts(targets);
  const KIVIProduct_var target = products.IsEmpty() ? nullptr : products[1];
  const KIVISpecObject_var reference = target ? target->GetReferenceProduct() : nullptr;
  return reference && !KIVPrdIsAProductFromKIVPart(target) ? reference->GetFeatContainer()
                                                           : nullptr;
}

int ImplementationCCP_ASM::Create(Associations& associations, const KIVFormat* format) {
  const KIVIContainer_var container = ReceivingContainer();
  if (!format || !container || (IsBreakLink(format) && KIVSpecWithoutCCPBreakLink())) return 0;

  int created = 0;
  if (IsBreakLink(format)) {
    created = CreateAsNewReferences(associations, container, format);
  } else {
    if (!IsClipboard()) LinkSharedDocuments(associations, container, format);
    ForEachPair(associations, [&](const KIVISpecObject_var& source, const KIVISpecObject_var&) {
      associations.AddAssociation(source->GetFeatContainer(), container);
    });
    created = ImplementationCCP_SPEC::Create(associations, format);
  }
  if (!IsClipboard()) DropRootMarks(associations);
  TellProviders(associations, container, format);
  return created;
}
