#include "product/loading/KIVPrdLoadServices.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVDiaNoEngine.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/PrdArrivals.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdPictures.h"
#include "product/loading/PrdRelinkAfterLoad.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/update/KIVPrdUpdateServices.h"

namespace {

using ObjectSet = std::unordered_set<KIVBaseUnknown_var>;

KIVListValKIVBaseUnknown_var ComponentsOf(const KIVIProduct_var& product) {
  return TakeList(product->GetChildren("KIVISpecObject"));
}

/// Whether the document may hold the reference. Conflicts of names are tolerated.
HRESULT CheckInsertion(KIVDocument* user, const KIVIProduct_var& reference) {
  // Nothing is inserted into the reference's own document, since it was made there.
  const KIVIProduct_var root =
      user != PrdDocumentOf(reference) ? PrdGiveDocRootProduct(user) : nullptr;
  if (!root) return S_OK;
  const HRESULT result =
      KIVWithOwnReason([&] { return KIVPrdDocServices::IsInsertPossible(root, reference, 1); });
  const KIVError_var error = KIVError::KIVGetLastError(result);
  if (SUCCEEDED(result) || (error && error->IsAKindOf("KIVNameConflictError"))) return S_OK;
  if (error) PrdReportLoadError("ProductERR_907", reference->GetPartNumber());
  return result;
}

/// Loads the reference of a product. Empty when its file is missing. The link is then set back to
/// its normal priority: otherwise a later read would search for the file again, and could find it
/// for some products only.
KIVIProduct_var ForceReferenceOf(const KIVIProduct_var& product) {
  KIVPrdLoadServices::ForceRefLoad(KIVISpecObject_var(product));
  KIVIProduct_var reference = product->GetReferenceProduct();
  for (KIVISpecObject_var next(product); next && !reference; next = next->GetReference()) {
    (void)next->SetBindParameter(DEFAULT_PRIORITY);
  }
  return reference;
}

/// Loads the default shape. Returns the document of the shape, or null for a part, which contains
/// its shape.
KIVDocument* ForceDefaultShapeLoad(const KIVIProduct_var& product) {
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  KIVIPrdRepresentation_var representation;
  if (!bag || !bag->GetRep("Default", representation, 0)) return nullptr;
  if (SUCCEEDED(representation->GetLoadState(1))) return nullptr;
  const KIVISpecObject_var stored(representation);
  PrdForEachInstance(stored ? stored : KIVISpecObject_var(bag), [](const KIVISpecObject_var& each) {
    (void)each->SetBindParameter(LINK_PRIORITY);
  });
  const KIVIPrsRep_var shapes(representation);
  if (!shapes || SUCCEEDED(representation->GetLoadState(1))) return nullptr;
  return PrdDocumentOf(PrdFirstOf(TakeList(shapes->ListShapes())));
}

/// Draws the shapes of all products that show one of these documents. The document may have been
/// missing until now.
void DrawShapes(const KIVListPtrKIVDocument& documents) {
  if (documents.IsEmpty()) return;
  for (const KIVIProduct_var reference : PrdListReferencesShowing(documents)) {
    for (const KIVBaseUnknown_var& representation : PrdRepsIn(PrdMainBagOf(reference))) {
      PrdForEachInstance(representation,
                         [](const KIVIPrdRepresentation_var& each) { (void)each->Visualize(); });
    }
  }
}

void ShowPlacesOf(const KIVISpecObject_var& design) {
  const KIVDrawing drawing;
  for (const KIVIProduct_var& instance : PrdListShownPlaces(design)) {
    if (PrdShowsPicture(instance)) {
      PrdRedraw(instance);
    } else {
      PrdShowComponentsAnew({instance});
      KIVProductExtCalls_var(instance)->ShowAsOnOpen();
    }
  }
  // With the cache on, a place may yet have to turn from the picture to the part.
  if (!KIVPrdNewVisuMode() && !KIVPrdSettings::GetForceNoDefaultShapesOnOpen()) {
    PrdArrivals::NoteDrawn(design);
  }
  if (PrdPlacesShowItsPicture(design)) {
    PrdTellOfKeptPictures(TakeAll(KIVSpecListInstances(design)), /*hasCome=*/true);
  }
}

/// Shows the loaded reference of `feature` and all below it, wherever a view has an instance of it.
/// Does so once for each reference: `seen` lists those that are done, and `known` has the same
/// objects for a fast search. Documents for which `wasPresent` is true have been shown before.
HRESULT ShowLoaded(const KIVISpecObject_var& feature, KIVListValKIVBaseUnknown_var& seen,
                   ObjectSet& known, const std::function<bool(KIVDocument*)>& wasPresent) {
  if (!feature) return E_UNEXPECTED;
  const KIVIProduct_var product(feature);
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  const KIVISpecObject_var design =
      reference ? KIVISpecObject_var(reference) : PrdReferenceObjectOf(feature);
  if (!design) return S_OK;
  if (!known.insert(design).second) return S_FALSE;
  seen.Append(design);

  if (!wasPresent(PrdDocumentOf(design))) ShowPlacesOf(design);
  if (!reference) return S_OK;
  for (const KIVBaseUnknown_var& child : ComponentsOf(reference)) {
    (void)ShowLoaded(child, seen, known, wasPresent);
  }
  return S_OK;
}

/// Tells the connections that the product is loaded. Subscribers of the root dispatcher are not
/// told.
void TellConnections(KIVIProduct_var product) {
  const KIVListValKIVBaseUnknown_var connectors = TakeList(GetConnectorsFromProduct(product));
  if (connectors.IsEmpty()) return;
  KIVUnicodeString mode;
  (void)KIVPrdWorkModeServices::CurrentWorkMode(mode, product);  // stays empty when it has none
  const auto changed = KIVNew<KIVPrdSetWorkModeNotification>(product, "", mode);
  for (const KIVIConnector_var connector : connectors) {
    if (!connector) continue;
    for (const KIVICstChanged_var connection : TakeList(connector->ListConnections())) {
      if (connection) connection->OnGeometryChanged(connector, changed);
    }
  }
}

/// Whether the product or an instance of it has connectors. What is not stored shows only those of
/// another instance.
bool HaveConnectors(const KIVIProduct_var& product) {
  KIVSpecIterator* walk = nullptr;
  (void)KIVPrdServices::GetAllConcreteInstances(KIVISpecObject_var(product), walk);
  const std::unique_ptr<KIVSpecIterator> stored(walk);
  for (KIVBaseUnknown_var each; SUCCEEDED(stored->Next(each));) {
    if (KIVSpecStructure::SizeOf(each, kPrdKeys.ASMPRODUCT_Connectors) > 0) return true;
  }
  return false;
}

/// One request to load. It loads each reference once, and remembers references that it has refused.
class Loader {
 public:
  enum class Parts { All, OnlyDrawn };

  explicit Loader(Parts parts = Parts::All) : m_parts(parts) {}

  HRESULT Run(const KIVIProduct_var& product) {
    if (!product || product->IsNull()) return E_FAIL;
    HRESULT result = E_FAIL;
    PrdRelinkOnceAfter([&] {
      const auto readAhead = PrdReadAheadBelow(product);
      result = Load(product);
    });
    if (!HasBroughtAny()) m_toAnnounce.clear();
    for (const KIVIProduct_var& reference : m_toAnnounce) {
      // Connections that only show those of an assembly below go out of date with these.
      if (!reference->IsNull() && HaveConnectors(reference)) {
        PrdForEachPlaceToTell(reference, TellConnections);
      }
    }
    PrdEmptyUndo(KIVDiaNoEngine::GetNoEngine());
    return result;
  }

  void LoadInOnePass(const KIVListValKIVBaseUnknown_var& products, unsigned depth) {
    PrdAsOneOpen([&] {
      KIVListValKIVISpecObject_var loaded;
      InternalLoad(products, depth, loaded);
      DrawShapes(std::exchange(m_shapes, {}));

      loaded.RemoveDuplicates();
      if (HasBroughtAny()) (void)KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(loaded);

      for (const KIVBaseUnknown_var& product : products) {
        if (!IsRefused(product)) ShowNewcomers(product);
      }
    });
  }

 private:
  HRESULT Load(const KIVIProduct_var& product) {
    if (IsRefused(product)) return S_OK;
    const bool isDrawnByCache = PrdIsOnlyVisualized(product, KIVISpecObject_var(product));
    if (!isDrawnByCache && m_loaded.contains(product->GetReferenceProduct())) return S_OK;

    const HRESULT result = isDrawnByCache        ? LoadFromCache(product)
                           : KIVPrdNewVisuMode() ? LoadLevelByLevel(product)
                                                 : LoadWhole(product);
    if (IsRefused(product)) return result;
    if (const KIVIProduct_var reference = product->GetReferenceProduct()) {
      m_loaded.insert(reference);
      const bool isNew =
          isDrawnByCache || !KIVPrdNewVisuMode() || !WasPresent(PrdDocumentOf(reference));
      if (isNew) m_toAnnounce.push_back(reference);
    }
    return result;
  }

  HRESULT LoadFromCache(const KIVIProduct_var& product) const {
    if (m_parts == Parts::OnlyDrawn && !KIVI3DGeoVisu_var(product)->GiveRep()) return E_FAIL;
    return KIVIProductInSession_var(product)->LoadInsideVisuMode(0);
  }

  /// Loads the product, then its components, one after the other. Used with the cache on: each part
  /// then decides itself how it is loaded.
  HRESULT LoadLevelByLevel(const KIVIProduct_var& product) {
    HRESULT result = E_FAIL;
    PrdAsOneOpen([&] {
      const KIVISpecObject_var feature(product);
      KIVIProduct_var reference = product->GetReferenceProduct();
      if (!reference) reference = ForceReferenceOf(product);
      if (reference) {
        result = S_OK;
        m_loaded.insert(reference);
        if (!Admit(product, reference)) return;
        // The result is that of the last component. Every missing one stands among the load errors.
        for (const KIVIProduct_var& component : PrdListChildren(reference)) {
          result = Load(component);
        }
      }
      ShowNewcomers(feature);
      if (!reference) return;
      KIVListValKIVISpecObject_var loaded{reference};
      (void)KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(loaded);
    });
    return result;
  }

  HRESULT LoadWhole(const KIVIProduct_var& product) {
    // Below a product that was loaded in one pass, everything is loaded and shown already.
    if (!m_depthLoaded.contains(product->GetReferenceProduct())) {
      LoadInOnePass({product}, kPrdAllLevels);
    }
    if (IsRefused(product)) return S_OK;
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (!reference) return E_FAIL;
    m_loaded.insert(reference);
    for (const KIVIProduct_var& component : PrdListChildren(reference)) (void)Load(component);
    return S_OK;
  }

  void InternalLoad(const KIVListValKIVBaseUnknown_var& products, unsigned depth,
                    KIVListValKIVISpecObject_var& loaded) {
    for (const KIVBaseUnknown_var& object : products) {
      if (!object || object->IsNull() || IsRefused(object)) continue;
      const KIVIProduct_var product(object);
      const KIVIProduct_var reference = product ? ForceReferenceOf(product) : nullptr;
      if (!reference) continue;
      loaded.Append(reference);
      if (KIVDocument* const shape = ForceDefaultShapeLoad(product)) m_shapes.Append(shape);

      unsigned& reached = m_depthLoaded[reference];
      if (reached >= depth) continue;
      reached = depth;
      if (Admit(product, reference) && depth > 1) {
        InternalLoad(ComponentsOf(reference), depth >= kPrdAllLevels ? depth : depth - 1, loaded);
      }
    }
  }

  /// Checks whether the components of a loaded reference may be inserted. If not, unloads the
  /// reference again and returns false.
  bool Admit(KIVIProduct_var product, const KIVIProduct_var& reference) {
    HRESULT verdict = S_OK;
    for (const KIVIProduct_var& component : PrdListChildren(reference)) {
      const KIVIProduct_var below = component->GetReferenceProduct();
      if (below) verdict = CheckUsers(below, PrdDocumentOf(reference));
      if (FAILED(verdict)) break;
    }
    if (verdict != E_FAIL) return true;

    m_refused.insert(reference);
    KIVDocument* const document = PrdDocumentToUnload(product);
    // a root has no father: the user has opened its document directly
    const bool isComponent = product->GetFatherProduct() != nullptr;
    if (document && isComponent && !PrdStaysForItsUser(document)) {
      m_refusedPaths.insert(document->StorageName());
      // When the document is locked, the unload fails and the document stays in session. The
      // reference may not be used here all the same.
      KIVPrdPrivateServices::ReleaseError(KIVPrdLoadServices::Unload(product, nullptr));
    }
    return false;
  }

  /// Checks whether the reference may be inserted into the documents that use it. When it was
  /// loaded before this request, only `newUser` is checked.
  HRESULT CheckUsers(const KIVIProduct_var& reference, KIVDocument* newUser) {
    std::unordered_set<KIVDocument*> users;
    if (!WasPresent(PrdDocumentOf(reference)) && !m_arrived.contains(reference)) {
      AddUsersOf(reference, users);
    }
    users.insert(newUser);
    for (KIVDocument* const user : users) {
      if (m_insertable.contains({user, reference})) continue;
      if (const HRESULT verdict = CheckInsertion(user, reference); FAILED(verdict)) return verdict;
      m_insertable.emplace(user, reference);
    }
    m_arrived.insert(reference);
    return S_OK;
  }

  /// Adds the documents that have a component made from the reference, and those above them.
  static void AddUsersOf(const KIVIProduct_var& reference,
                         std::unordered_set<KIVDocument*>& users) {
    PrdForEachStoredInstance(reference, [&](const KIVBaseUnknown_var& component) {
      KIVDocument* const user = PrdDocumentOf(component);
      if (users.insert(user).second) AddUsersOf(PrdGiveDocRootProduct(user), users);
    });
  }

  /// Shows what this request has loaded. The rest of the structure is shown already.
  void ShowNewcomers(const KIVISpecObject_var& feature) {
    (void)ShowLoaded(feature, m_seen, m_shown,
                     [this](KIVDocument* document) { return WasPresent(document); });
  }

  /// Whether the document was loaded before this request. The set is filled at the first call.
  bool WasPresent(KIVDocument* document) {
    if (m_present.empty()) m_present.insert(m_before.begin(), m_before.end());
    return m_present.contains(document);
  }

  /// Whether this request has opened any document. Else there is nothing to draw or to tell.
  bool HasBroughtAny() const { return KIVSession::GetPtrSession()->GetDocuments() != m_before; }

  bool IsRefused(const KIVIProduct_var& product) const {
    if (!product || m_refused.empty()) return false;
    const KIVIProduct_var reference = product->GetReferenceProduct();
    return reference ? m_refused.contains(reference)
                     : m_refusedPaths.contains(KIVPrdReferencePath(product));
  }

  const Parts m_parts;
  /// Products to announce, after the connections that use them have found them.
  std::vector<KIVIProduct_var> m_toAnnounce;
  const KIVListPtrKIVDocument m_before = KIVSession::GetPtrSession()->GetDocuments();
  std::unordered_set<KIVDocument*> m_present;  ///< The documents of m_before, for a fast search.
  std::unordered_set<KIVIProduct_var> m_loaded, m_arrived, m_refused;
  std::set<std::pair<KIVDocument*, KIVIProduct_var>> m_insertable;
  std::unordered_map<KIVIProduct_var, unsigned> m_depthLoaded;
  std::unordered_set<KIVUnicodeString> m_refusedPaths;
  KIVListPtrKIVDocument m_shapes;  ///< Shape documents that were loaded.
  KIVListValKIVBaseUnknown_var m_seen;
  ObjectSet m_shown;  ///< The objects of m_seen, for a fast search: each design is redrawn once.
};

}  // namespace

HRESULT KIVPrdLoadServices::Load(KIVIProduct_var& product) {
  return KIVWithOwnReason(
      [&] { return Loader().Run(product); },
      [&](HRESULT code) { return PrdRefuseNaming(product, "ProductERR_840", code); });
}

HRESULT KIVPrdLoadVisualizedProduct(KIVIProduct_var& product) {
  return Loader(Loader::Parts::OnlyDrawn).Run(product);
}

void KIVPrdLoadServices::NewLoadPrincipal(KIVListValKIVBaseUnknown_var* products,
                                          unsigned int depth) {
  if (products) Loader().LoadInOnePass(*products, std::max(depth, 1u));
}

HRESULT KIVPrdLoadServices::NewVisualizeAfterLoad(KIVISpecObject* feature,
                                                  KIVListValKIVBaseUnknown_var& seen) {
  ObjectSet known(seen.begin(), seen.end());
  return ShowLoaded(feature, seen, known, [](KIVDocument*) { return false; });
}

void KIVPrdLoadServices::ForceRefLoad(KIVISpecObject* feature) {
  for (KIVISpecObject_var next(feature); next; next = next->GetReference()) {
    (void)next->SetBindParameter(LINK_PRIORITY);  // fails for a start-up of a catalog
  }
}
