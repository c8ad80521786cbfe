// Finds the features that have to be copied with the selected ones.

#include "product/clipboard/ImplementationCCP_ASM.h"

#include <exception>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "platform/document/clipboard/KIVBoundaryIndex.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/feature/KIVIEarlySpec.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"
#include "product/clipboard/PrdCCPChecks.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/context/PrdContextsAt.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBelongings.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// An assembly between the occurrence and its reference may have given some components a colour or
/// a place of their own. Makes the copies (KIVSpecCopies) that show these components below the
/// occurrence. So they are copied with it, and each gets a record.
void AskForComponentsToldOf(const KIVISpecObject_var& occurrence) {
  if (KIVSpecCopies::LiesInItsReference(occurrence)) return;  // it contains itself
  for (auto level = occurrence->GetReference(); level; level = level->GetReference()) {
    for (const KIVISpecObject_var& component :
         KIVSpecCopies::ListStored(level, kPrdKeys.ASMPRODUCT_Component)) {
      const KIVISpecObject_var below = KIVSpecCopies::GetCopy(occurrence, component);
      if (!below) continue;
      KIVSpecCopies::Note(below);
      AskForComponentsToldOf(below);
    }
  }
}

/// The active components below the product for which there is anything to record.
PrdObjects ListTellingBelow(const KIVISpecObject_var& product) {
  PrdObjects below, components;
  for (const KIVISpecObject_var& component :
       KIVSpecCopies::ListTelling(product, kPrdKeys.ASMPRODUCT_Component)) {
    const KIVIPrdGhost_var ghost(component);
    if (!ghost || !ghost->IsActive()) continue;
    below.Append(ListTellingBelow(component));
    components.Append(KIVBaseUnknown_var(component));
  }
  below.Append(components);
  return below;
}

/// While this object lives, the copy-data providers of a document collect data for one format. When
/// the copy fails, the earlier data is kept, since it belongs to what the clipboard still holds.
class Collection {
 public:
  Collection(KIVDocument* document, const KIVFormat* format)
      : m_providers(ListCopyDataProviders(document)), m_format(format) {}
  ~Collection() {
    const bool hasFailed = std::uncaught_exceptions() > m_exceptions;
    if (hasFailed) PrdLatestCopyAsNew() = m_formerCopy;
    for (std::size_t i = 0; i < m_opened; ++i) {
      if (const KIVPrdCCPLocalDataProvider_var own{m_providers[i]}; own && hasFailed) {
        own->TakeBackCollect(m_format);
      }
      (void)m_providers[i]->CloseCollect(m_format, m_count);
    }
  }
  Collection(const Collection&) = delete;
  Collection& operator=(const Collection&) = delete;

  /// Has each provider record the products and all below them.
  void Record(const PrdObjects& products, const PrdContextsAt::Designs& designs) {
    for (const KIVIPrdCCPProvider_var& provider : m_providers) {
      (void)provider->OpenCollect(m_format, &m_count);
      ++m_opened;
      const KIVPrdCCPLocalDataProvider_var own{provider};
      const auto record = [&](const PrdObjects& all) {
        for (const auto& each : all) (void)provider->ExtractApplicativeData(m_format, each, 0);
      };
      record(products);
      for (const KIVIProduct_var product : products) {
        AskForComponentsToldOf(product);
        // An application may have data for each component below. So all of them are copied too, and
        // the application can follow each component to its copy.
        const PrdObjects all = own ? PrdObjects() : PrdAllBelow(product);
        for (const KIVISpecObject_var component : all) KIVSpecCopies::Note(component);
        record(own ? ListTellingBelow(product) : all);
      }
      if (own) own->KeepContextsOf(products, designs, m_format);
    }
  }

 private:
  const PrdCopyDataProviders m_providers;
  const KIVFormat* const m_format;
  const PrdCopyAsNew m_formerCopy = PrdLatestCopyAsNew();
  const int m_exceptions = std::uncaught_exceptions();
  std::size_t m_opened = 0;
  int m_count = 0;
};

/// The products, their local references, and all that belongs to these. Stops at products whose
/// reference is the root of another document. Such a root is listed only when the user has selected
/// it, and stands for its whole document.
PrdObjects GatherForNewReferences(const PrdObjects& selected) {
  PrdObjects gathered;
  std::unordered_set<KIVBaseUnknown_var> seen;
  const auto add = [&](const KIVBaseUnknown_var& object) {
    if (object && seen.insert(object).second) gathered.Append(object);
  };
  const auto addWithReference = [&](const KIVIProduct_var& product) {
    LoadProductForCopy(product);
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (!KIVPrdIsItARootProduct(reference)) add(reference);
    add(product);
  };

  for (const KIVIProduct_var product : selected) {
    if (!product) continue;
    if (KIVPrdIsItARootProduct(product)) PrdLatestCopyAsNew().root = product;
    addWithReference(product);
  }
  for (int i = 1; i <= gathered.Size(); ++i) {
    const KIVISpecObject_var feature = gathered[i];
    if (KIVPrdIsItARootProduct(feature) || feature->Answers<KIVIEarlySpec>()) continue;
    for (const KIVBaseUnknown_var& object : PrdListBelongings(feature)) add(object);
    if (feature->GetImpl()->IsAKindOf("FeatAggrCfg")) {
      const KIVISpecAttrAccess_var attributes(feature);
      const KIVISpecObject_var related =
          attributes->GetSpecObject(attributes->GetAttrKey("_RelatedTo"));
      if (related && seen.contains(related->GetReference())) add(related);
    }
    for (const KIVISpecObject_var& owned : KIVSpecCopies::ListTelling(feature)) {
      // A copy (KIVSpecCopies) is gathered without its reference product. That one is gathered with
      // the stored component that the copy shows.
      const KIVIProduct_var component(owned);
      if (component && !KIVSpecCopies::IsCopy(owned)) {
        addWithReference(component);
      } else if (component || KIVSpecObjServices::GetTag(owned) != 0) {
        add(owned);
      }
    }
  }
  return gathered;
}

/// Whether the feature is the bag of a "WRQLaoTagList", a feature of process documents
/// ("KIVProcess"). A copy from such a document leaves the bag out.
bool StaysInProcess(const KIVISpecObject_var& feature) {
  const KIVISpecObject_var father = feature ? feature->GetFather() : nullptr;
  return father && feature->GetImpl()->IsAKindOf("PRDBAGREP") &&
         father->GetImpl()->IsAKindOf("WRQLaoTagList");
}

/// Lists each object once. Its reference and its father come before it, if they are listed at all.
PrdObjects InOrderOfCreation(const PrdObjects& boundary) {
  const KIVDocument* const document = boundary.IsEmpty() ? nullptr : PrdDocumentOf(boundary[1]);
  const bool isProcess = document && document->IsAKindOf("KIVProcess");
  std::unordered_set<KIVBaseUnknown_var> waiting(boundary.begin(), boundary.end());
  PrdObjects ordered;
  const auto place = [&](const auto& self, const KIVBaseUnknown_var& object) -> void {
    if (!object || waiting.erase(object) == 0) return;
    const KIVISpecObject_var feature(object);
    if (isProcess && StaysInProcess(feature)) return;
    if (feature) {
      self(self, feature->GetReference());
      self(self, feature->GetFather());
    }
    ordered.Append(object);
  };
  for (const KIVBaseUnknown_var& object : boundary) place(place, object);
  return ordered;
}

void CompleteForNewReferences(PrdObjects& boundary, const PrdObjects& features,
                              const PrdObjects* selection, const KIVFormat* format) {
  const PrdObjects gathered = GatherForNewReferences(features);
  {
    KIVBoundaryIndex index(boundary);
    for (const KIVBaseUnknown_var& object : gathered) index.Add(object);
    for (const KIVICutAndPastable_var object : gathered) {
      if (object) object->BoundaryExtract(boundary, selection, format);
    }
  }
  boundary = InOrderOfCreation(boundary);
}

}  // namespace

// The outermost of the selected features: everything below them is copied with them. A connection
// or parameter is only copied with the feature above it, since alone it would have no owner.
PrdObjects ImplementationCCP_ASM::ListCopyableFeatures(const PrdObjects* selection) const {
  const PrdObjects all = SpecBoundaryConvert(selection ? *selection : PrdObjects(),
                                             KIVIContainer_var(this), GetType());
  const std::unordered_set<KIVBaseUnknown_var> selected(all.begin(), all.end());
  PrdObjects features;
  for (const KIVISpecObject_var feature : all) {
    KIVISpecObject_var above = feature->GetFather();
    if (above && !feature->Answers<KIVIProduct>() && GetTopProductOfFeature(feature)) continue;
    while (above && !selected.contains(above)) above = above->GetFather();
    if (!above) features.Append(feature);
  }
  return features;
}

int ImplementationCCP_ASM::BoundaryExtract(PrdObjects& boundary, const PrdObjects* selection,
                                           const KIVFormat* format) const {
  if (!format) return 0;
  const int action = KIVCCP_Actor::GetCCPType();
  const bool isBreakLink = IsBreakLink(format);
  PrdObjects products = ObjectsToProducts(selection);
  if (!IsClipboard()) {
    KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
    if (KIVPrdPrivateServices::IsCopyAvailable(&products, diagnostic) == S_FALSE) return 0;
    if (format->IsNamed(kPrdLightCopyFormat)) {
      return BoundaryExtractLight(boundary, selection, format);
    }
  }
  if ((action & KIVCCPDragAndDrop) && !isBreakLink && IsDragAndDropBreakLink()) return 0;

  const bool hasSelection = selection && !selection->IsEmpty();
  if (IsClipboard()) {
    // The clipboard holds its objects in the order in which they were made. The paste makes its
    // copies in the same order.
    boundary.Append(SpecBoundaryConvert(hasSelection ? *selection : PrdObjects(),
                                        KIVIContainer_var(this), format->GetName()));
    (void)ExtendBoundaryByCCPProviders(this, boundary, selection, format);
    boundary.RemoveDuplicates();
    return boundary.Size();
  }

  const PrdObjects features = ListCopyableFeatures(selection);
  if (features.IsEmpty()) return 0;
  CheckProductsLoadedForCopy(products);
  (void)ExtendBoundaryByCCPProviders(this, boundary, selection, format);
  for (const KIVIProduct_var product : boundary) LoadProductForCopy(product);
  using Designs = PrdContextsAt::Designs;
  const bool mayLoad =
      (action & KIVCCPCut) == KIVCCPCut && !KIVPrdDevelFlags::PS_Enable_CCPInVisuMode();
  const Designs designs(products, mayLoad ? Designs::Closed::Load : Designs::Closed::Stay);
  Collection collection(PrdDocumentOf(this), format);
  collection.Record(products, designs);

  // The cut removes the last instance of a local reference, and so the reference. A paste could not
  // use it any more, so the format with links is not offered.
  const bool losesReference = (action & (KIVCCPCut | KIVCCPDragAndDrop)) == KIVCCPCut &&
                              SelectionHoldsAllInstances(products);
  if (isBreakLink) {
    PrdLatestCopyAsNew() = {.root = nullptr, .isMove = losesReference, .references = {}};
    CompleteForNewReferences(boundary, features, selection, format);
  } else if (losesReference) {
    return 0;
  } else {
    ImplementationCCP_SPEC::BoundaryExtract(boundary, &features, format);
  }

  if (const auto lost = losesReference ? FindDatabaseProductWithShape(boundary) : nullptr) {
    PrdNewError("ProductERR_1111", {lost->GetPartNumber()})->raise();
  }
  return boundary.Size();
}
