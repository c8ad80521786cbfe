/*
 * Walks a product tree to prepare a change of work mode. KIVPrdAccForRef decides for one product
 * whether its mode must change, loads what the target mode needs, and gathers the references, each
 * once. The recording visitors note a reference's mode first, then hand the product to that
 * collector, then go down to its children. This order matters, since collecting can load documents
 * and so change the mode that is to be recorded. Memory checks can end the descent at any level.
 */
#include "product/loading/PrdModeChangeVisitors.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdMemoryControl.h"
#include "product/loading/PrdMissingDocuments.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdSettings.h"

KIV_DEFINE_CLASS(KIVPrdAccForRef, KIVVisitorAdapter, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdRecVisitorForRef, KIVVisitorAdapter, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdRecVisitorLoadForRef, KIVPrdRecVisitorForRef, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdRecVisitorUnloadForRef, KIVPrdRecVisitorForRef, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdAccumulator, KIVVisitorAdapter, KIVImplementation)

namespace {

// False for null, so the result of a failed load can be passed in directly.
bool IsPart(const KIVDocument* document) { return document && document->IsAKindOf("KIVPart"); }

/// Makes the links of a component load its part. Does nothing for the component of an assembly.
void BindToPart(const KIVIProduct_var& product) {
  if (IsPart(PrdDocumentOf(product->GetReferenceProduct()))) {
    SetBindParameter_rec(KIVISpecObject_var(product));
  }
}

/// Makes the links of a component that shows no representation load its part. For other components,
/// the representation names the document to load.
void LoadPartThatIsOnlyVisualized(const KIVIProduct_var& product) {
  KIVISpecObject_var last;
  KIVPrdObjectServices::GetReferenceObject(product, last);
  if (!PrdIsOnlyVisualized(product, last)) return;
  SetBindParameter_rec(last);
}

/// Whether this is an assembly whose document is closed. The cache has no file for assemblies, so
/// the views show none of its components.
bool IsUnloadedAssembly(const KIVIProduct_var& product) {
  const KIVISpecObject_var feature(product);
  return PrdIsOnlyVisualized(product, feature) && !IsNotLoadedBecauseOfNewVisuMode(feature);
}

class ForgetReferenceFlag final : public KIVSpecAfterUpdateStartUp {
  HRESULT AfterUpdate(KIVBaseUnknown* updated) override {
    const KIVProductExtCalls_var product(updated);
    if (!product) return E_FAIL;
    product->ResetReferenceFlag();
    return S_OK;
  }
};

void LoadReference(const KIVIProduct_var& product) {
  // The hook lives on the stack and serves this one call; it resets the reference flag once the
  // update is done.
  ForgetReferenceFlag afterwards;
  // When the file is missing, the reference stays unloaded.
  (void)KIVSpecUpdateStartUpFromReference(KIVISpecObject_var(product), &afterwards);
}

}  // namespace

// Sorts a product into one of four cases: nothing to do, absent, to be loaded, or only to be
// collected. The result tells the walk how to go on: S_FALSE when the filter refuses the product,
// E_OUTOFMEMORY when loading must stop.
HRESULT KIVPrdAccForRef::Visit(const KIVBaseUnknown_var& object) {
  KIVIProduct_var product(object);
  if (!product || product->IsNull()) return S_OK;
  const bool toVisualization = m_target == kPrdVisuMode;
  // Tested before the work mode is read, because a closed assembly needs its document first,
  // whatever mode would be reported for it.
  if (!toVisualization && IsUnloadedAssembly(product)) return CollectAbsent(product);

  KIVUnicodeString current;
  if (FAILED(KIVPrdWorkModeServices::CurrentWorkMode(current, product))) {
    // A product with neither a mode nor a 3D shape matters only when its reference is away and the
    // target needs it; otherwise there is nothing to change.
    if (FAILED(product->IsAssociatedToShape("Any", KIVRep3D, 1))) {
      return toVisualization || product->GetReferenceProduct() ? S_OK : CollectAbsent(product);
    }
    toVisualization ? (void)Collect(product) : CollectForDesign(product);
    return S_OK;
  }
  if (current == m_target) return S_OK;

  // When the lower of the two modes is not the target, the target needs more than is there now, so
  // the product must be loaded. From kPrdVisuMode to kPrdEditMode the lower one is kPrdVisuMode,
  // and it loads; from kPrdEditMode to kPrdProdMode the lower one is the target, and control goes
  // on below.
  if (KIVPrdWorkModeServices::MinimumWorkMode(current, m_target) != m_target) {
    const HRESULT allowed = CheckWorkModeMemoryForProduct(PrdStepLoad, product);
    if (allowed == S_OK) CollectForDesign(product);
    return allowed;
  }
  if (toVisualization) {
    Collect(product);
  } else if (m_target == kPrdProdMode && current == kPrdEditMode) {
    // The reference is not collected here; only the component's links are set so that they load
    // the part.
    BindToPart(product);
  }
  return S_OK;
}

bool KIVPrdAccForRef::Collect(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  // Keyed by the reference object, so a part with 100 places in the tree is entered once. False
  // also when there is no reference yet.
  if (!reference || !m_table.Insert(reference.GetComponent())) return false;
  m_references.push_back(reference);
  return true;
}

HRESULT KIVPrdAccForRef::CollectAbsent(const KIVIProduct_var& product) {
  // With no reference object to compare, the path serves as the key. It is entered before the
  // other tests, so further components with the same path return at once, even if the first was
  // missing or refused.
  if (!m_absentPaths.insert(KIVPrdReferencePath(product)).second) return S_OK;
  // Comes before the memory check, so a file that cannot be found is not counted as a load.
  if (PrdIsStillMissing(product)) return S_OK;
  const HRESULT allowed = CheckWorkModeMemoryForProduct(PrdStepLoad, product);
  if (allowed == S_OK) m_absent.Append(product);
  return allowed;
}

void KIVPrdAccForRef::CollectForDesign(const KIVIProduct_var& product) {
  const bool needsShapes = m_target == kPrdEditMode || m_target == kPrdBRepMode;
  // Preparation has to come before Collect, which finds no reference until the document is loaded.
  // For targets other than edit and BRep, shape documents are not needed, so a product that has
  // its reference skips this.
  if (needsShapes || !product->GetReferenceProduct()) PrepareReferenceDocumentsForLoad(product);
  Collect(product);
}

void KIVPrdAccForRef::PrepareReferenceDocumentsForLoad(const KIVIProduct_var& product) {
  if (!PrdMainBagOf(product)) return;
  // A product that was never shown has no active shape yet. It is activated here, so that the
  // document of the shape is loaded too.
  if (product->GetReferenceProduct()) KIVProductExtCalls_var(product)->SettleShapes();
  if (KIVPrdSettings::GetForceNoDefaultShapesOnOpen()) {
    KIVProductExtCalls_var(product)->ShowPutOffShapes(/*atOnce=*/1);
  }
  KIVListValKIVBaseUnknown_var active;
  // With no active representation there is no shape to name a document, so the component's own
  // links must do the loading.
  if (FAILED(PrdListActiveRepresentations(product, active)) || active.IsEmpty()) {
    LoadPartThatIsOnlyVisualized(product);
  }

  // Cleared as soon as one shape document cannot be had. The reference is then not tried below.
  // With no active representation it stays true, and the reference is still loaded.
  bool isReadable = true;
  for (const KIVIPrdRepresentation_var representation : active) {
    const KIVIPrsRep_var shapes(representation);
    // Shapes count from 1. A representation without KIVIPrsRep ends the loop at once and does not
    // count as unreadable.
    for (int shape = 1; shapes && shape <= shapes->GetCount(); ++shape) {
      KIVDocument* const document = LoadShapeDocument(product, representation, shape);
      if (!document) isReadable = false;
      if (IsPart(document)) SetBindParameter_rec(KIVISpecObject_var(product));
    }
  }
  // Loading the shapes may already have brought the reference; this is for products where it has
  // not.
  if (isReadable && !product->GetReferenceProduct()) {
    LoadReference(product);
    BindToPart(product);
  }
}

// Loads the document through the link of the shape. So the document is closed with the assembly
// that has this link.
KIVDocument* KIVPrdAccForRef::LoadShapeDocument(const KIVIProduct_var& product,
                                                const KIVIPrdRepresentation_var& representation,
                                                int shape) {
  KIVIDocId_var id;
  if (FAILED(representation->GetDocId(shape, id))) return nullptr;
  KIVDocument* document = KIVDocumentServices::GetDocumentInSession(id.Get());
  // A document in session is used as it is. For an identifier that failed before, `document` is
  // null here, so a missing file shown by 50 components is tried once and not 50 times.
  if (document || m_unreadable.contains(id->GetIdentifier())) return document;

  // While a KIVNoLoadScope is active, the document is opened by its id instead of through the
  // link.
  if (KIVNoLoadScope::IsActive()) {
    KIVPrdPrivateServices::ReleaseError(KIVDocumentServices::Open(id.Get(), document));
  } else if (const KIVISpecAttrAccess_var stored{representation}) {
    // A plain read does not load a document again that was unloaded.
    const KIVBindFlavorScope insisting(KIVISpecObject_var(stored), LINK_PRIORITY);
    const KIVILinkableObject_var loaded = stored->GetObject(stored->GetAttrKey("_Shapes"), shape);
    document = loaded ? loaded->GetDocument() : nullptr;
  } else {  // a virtual representation shows the document of the reference
    LoadReference(product);
    document = PrdDocumentOf(product->GetReferenceProduct());
  }
  // Remembers a failure from any of the three ways above for as long as this collector lives.
  if (!document) m_unreadable.insert(id->GetIdentifier());
  return document;
}

// Gives an empty string when no mode can be told, which is recorded like any other mode.
KIVUnicodeString KIVPrdRecVisitorForRef::ModeOf(KIVIProduct_var product) {
  KIVUnicodeString mode;
  (void)KIVPrdWorkModeServices::CurrentWorkMode(mode, product);
  return mode;
}

void KIVPrdRecVisitorForRef::Record(const KIVIProduct_var& reference,
                                    const KIVUnicodeString& modeBefore) {
  m_met.insert(reference);
  m_records.push_back({reference, modeBefore, ""});
  // The table keeps a pointer into m_records. The container must therefore not move its elements
  // when it grows, and a record must not be removed while the table is in use.
  m_table.Insert(&m_records.back());
}

// Without a collector the walk only records.
HRESULT KIVPrdRecVisitorForRef::Collect(const KIVIProduct_var& product) {
  return m_collector ? m_collector->Visit(product) : S_OK;
}

void KIVPrdRecVisitorForRef::VisitChildrenOf(const KIVIProduct_var& product) {
  // Calls Visit of this same visitor for the children, which makes the walk recursive.
  KIVIProductContext_var(product)->VisitChildren(this);
}

void KIVPrdRecVisitorForRef::Enter(const KIVIProduct_var& product,
                                   const KIVIProduct_var& reference) {
  // A subassembly used in many places is recorded and walked only the first time.
  if (HasMet(reference)) return;
  Record(reference, ModeOf(product));
  // A product that the filter refuses (S_FALSE) still has its children visited; only a lack of
  // memory ends the descent.
  if (Collect(product) != E_OUTOFMEMORY) VisitChildrenOf(product);
}

// Handles two kinds of product. One with its reference present goes through Enter. For the other,
// the reference is known only after collecting, so the same steps are done here in another order.
HRESULT KIVPrdRecVisitorLoadForRef::Visit(const KIVBaseUnknown_var& object) {
  const KIVIProduct_var product(object);
  if (!product) return E_FAIL;
  HRESULT result = S_OK;
  if (const KIVIProduct_var reference = product->GetReferenceProduct()) {
    Enter(product, reference);
  } else if (!product->IsNull()) {
    // Read before Collect, since afterwards the loaded product would report its new mode.
    const KIVUnicodeString modeBefore = ModeOf(product);
    result = Collect(product);
    const KIVIProduct_var loaded = product->GetReferenceProduct();
    if (!loaded) m_unresolved.push_back(product);
    // The loaded reference may have been met already through another component, and must not be
    // recorded twice.
    if (result != E_OUTOFMEMORY && loaded && !HasMet(loaded)) {
      Record(loaded, modeBefore);
      VisitChildrenOf(product);
    }
  }
  // Enter returns nothing, and memory may have run out further down, so the shared control is
  // asked. This carries the stop up through the levels of the walk.
  return GetWorkModeMemoryStatus() == E_OUTOFMEMORY ? E_OUTOFMEMORY : result;
}

HRESULT KIVPrdRecVisitorUnloadForRef::Visit(const KIVBaseUnknown_var& object) {
  const KIVIProduct_var product(object);
  if (!product) return E_FAIL;
  // A product without a reference has nothing loaded to record, so it is passed over and nothing
  // is loaded for it.
  if (const KIVIProduct_var reference = product->GetReferenceProduct()) Enter(product, reference);
  return S_OK;
}

HRESULT KIVPrdAccumulator::Visit(const KIVBaseUnknown_var& object) {
  const KIVISpecObject_var feature(object);
  // Without an interface id or a list, nothing is gathered. The result is S_OK in any case, so the
  // walk goes on.
  if (feature && m_iid && m_list && feature->Answers(*m_iid)) m_list->Append(feature);
  return S_OK;
}

HRESULT KIVPrdProductListIterator::Next(KIVBaseUnknown_var& object) {
  // Entries that are empty, null or not products are skipped. At the end `object` is null, and
  // further calls fail the same way, since m_next stays past the end.
  while (m_list && m_next <= m_list->Size()) {
    object = (*m_list)[m_next++];
    if (object && !object->IsNull() && object->Answers<KIVIProduct>()) return S_OK;
  }
  object = nullptr;
  return E_FAIL;
}
