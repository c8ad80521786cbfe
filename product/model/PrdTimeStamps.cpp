#include "product/model/PrdTimeStamps.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVITransientModel.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVTime.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

using Stamp = unsigned int;

Stamp StampOf(const KIVTime& time) { return Stamp(time.GetTimeInSeconds()); }

/// The time stamp of the bag that has the product's position; 0 without such a bag.
int BagStampOf(const KIVIProduct_var& product) {
  return KIVSpecGetTimeStampWithoutSync(
      KIVISpecObject_var(GetBagRepFeature(product, KIVRep3D, 1, 0, 0)));
}

bool IsInDataManagement(const KIVIProduct_var& product) {
  const KIVDocument* const document = PrdDocumentOf(product);
  return PrdIsKeptIn(document, "TORVEL5") || PrdIsKeptIn(document, "LOQ1");
}

// Positions

/// The time stamp of the product that would have to be moved in order to move this one.
Stamp MovableStamp(const KIVIProduct_var& product) {
  KIVIProduct_var movable;
  if (FAILED(KIVPrdModelServices::GetRightMovableProduct(product, movable.Out()))) return 0;
  return StampOf(KIVPrdServices::GetPartInstanceTS(movable));
}

Stamp PositionStamp(KIVIProduct_var product, int level) {
  Stamp stamp = level == 1 || level == 2 ? MovableStamp(product) : 0;
  for (; level == 2 && product && FAILED(product->IsReference());
       product = product->GetFatherProduct()) {
    stamp += StampOf(KIVPrdServices::GetPartInstanceTS(product));
  }
  return stamp;
}

Stamp SceneStamp(const KIVIProduct_var& product) {
  KIVITransientModelManager_var manager;
  KIVITransientModel_var scene;
  if (FAILED(KIVTransientModelServices::GetTransientModelManager(product, manager)) ||
      FAILED(manager->GetTransientModel(scene))) {
    return 0;
  }
  return KIVTransientModelServices::GetSceneProductUpdateStamp(nullptr, scene);
}

// Stamps from the features of the structure

/// Sums the time stamps of copies below an instance that are stored, since they have something of
/// their own, such as a position in a flexible assembly. Other copies do not count: they are made
/// by just looking at the structure.
Stamp OwnStampsBelow(KIVISpecObject* instance) {
  Stamp stamp = 0;
  for (const KIVISpecObject_var& copy :
       KIVSpecCopies::ListExisting(instance, kPrdKeys.ASMPRODUCT_Component)) {
    if (!PrdIsStored(copy)) continue;
    stamp += Stamp(KIVSpecGetTimeStampWithoutSync(copy)) + BagStampOf(copy) + OwnStampsBelow(copy);
  }
  return stamp;
}

/// The sum of the time stamps of the product, of its references at every level, and of their
/// positions. Each counts once. The latest stamp alone would not do: each write gives a feature a
/// later stamp, so one that is written several times in a second gets ahead of the clock, and would
/// hide the changes of other features.
Stamp StructureStamp(const KIVIProduct_var& top, bool withReferences) {
  Stamp stamp = 0;
  std::unordered_set<KIVIProduct_var> seen;
  for (std::vector<KIVIProduct_var> waiting{top}; !waiting.empty();) {
    const KIVIProduct_var product = std::move(waiting.back());
    waiting.pop_back();
    if (!product || !seen.insert(product).second) continue;

    stamp += KIVISpecObject_var(product)->GetTimeStamp();
    if (withReferences) waiting.push_back(product->GetReferenceProduct());
    for (const KIVIProduct_var& child : PrdListChildren(product)) {
      const KIVISpecObject_var feature(child);
      stamp += Stamp(feature->GetTimeStamp()) + BagStampOf(child) + OwnStampsBelow(feature);
      waiting.push_back(feature->GetReference());
    }
  }
  return stamp;
}

/// The update stamps of the parts that have a shape, each once.
Stamp PartsStamp(const KIVIProduct_var& product, bool activeOnly) {
  if (KIVPrdDevelFlags::PS_NodeActiveDeactiveUpdate()) activeOnly = false;
  std::unordered_set<KIVIProduct_var> references = PrdReferencesBelow(product);
  references.insert(product->GetReferenceProduct());

  Stamp stamp = 0;
  for (const KIVIProduct_var& reference : references) {
    if (reference && reference->IsAssociatedToShape(-1) && KIVPrdIsAProductFromKIVPart(reference) &&
        (!activeOnly || PrdActiveRepOf(reference))) {
      stamp += KIVISpecObject_var(reference)->GetUpdateStamp();
    }
  }
  return stamp;
}

Stamp StampByFeatures(const KIVIProduct_var& product, int level, bool activeOnly,
                      bool withReferences) {
  if (!product) return 0;
  PrdLoadStructureOf(product);  // otherwise only the loaded components would count
  return PositionStamp(product, level) + StructureStamp(product, withReferences) +
         PartsStamp(product, activeOnly) + SceneStamp(product);
}

// Stamps from the documents of the shapes

/// The representation that is drawn for the product; empty when none is.
KIVIPrdRepresentation_var DrawnRepresentationOf(const KIVIProduct_var& product) {
  const KIVIPrdActivation_var activation(product);
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  KIVIPrdRepresentation_var drawn;
  if (!activation || !bag) return nullptr;
  const int state = activation->GetShapeActivated();
  if (state == 1) (void)bag->GetActiveRep(drawn);
  if (state == 0 && !KIVPrdSettings::NoDefaultShapesOnOpen()) (void)bag->GetDefaultRep(drawn);
  return drawn;
}

/// The date of the source, read from the name of a visualization file. Such a name may end in the
/// date, as "2024-03-31-12.00.59", and a suffix of four characters.
Stamp DateInName(const KIVUnicodeString& name) {
  const int end = name.GetLengthInChar();
  if (end < 23) return 0;
  const auto field = [&](int fromEnd, int digits) {
    return std::atoi(name.SubString(end - fromEnd, digits).ConvertToChar());
  };
  const KIVTime date(field(23, 4), field(18, 2), field(15, 2), field(12, 2), field(9, 2),
                     field(6, 2), 0);

  int hourCorrection = 0;
  if (KIVTime now; KIVCacheSetting::CreateCacheSetting()->GetTimeFormatW() == 1) {
    KIVGetCurrentTime(now, hourCorrection);
  }
  return StampOf(date) + hourCorrection * 3600;
}

/// Computes one stamp from the documents of the shapes. Loads nothing, and reads the time of each
/// file once.
class StampByDocuments {
 public:
  /// The time stamps of the product's shape and of everything below the product, but not of its own
  /// position.
  Stamp OfShown(const KIVIProduct_var& product) {
    Stamp stamp = SceneStamp(product) + OfShape(product);
    for (const KIVIProduct_var& child : PrdListChildren(product)) {
      stamp += MovableStamp(child) + (IsHidden(child) ? 0 : OfShown(child));
    }
    return stamp;
  }

  /// The time stamps of everything below the product, hidden or not.
  Stamp OfComponents(const KIVIProduct_var& product) {
    Stamp stamp = 0;
    for (const KIVIProduct_var& child : PrdListChildren(product)) {
      stamp += MovableStamp(child) + OfSource(child) + OfComponents(child);
    }
    return stamp;
  }

  /// The time stamp of the document that the drawn representation names, loaded or not.
  Stamp OfSource(const KIVIProduct_var& product) {
    const KIVIPrdRepresentation_var drawn = DrawnRepresentationOf(product);
    KIVIDocId_var id;
    if (!drawn || FAILED(drawn->GetDocId(1, id)) || !id) return 0;
    if (FAILED(drawn->GetLoadState(1))) return OfStored(id);

    const KIVDocument* const document = KIVDocumentServices::GetDocumentInSession(id);
    if (KIVTime time(0); document && SUCCEEDED(document->GetTimeStamp(time))) return StampOf(time);
    return id->GetType() == "KIVShape" || id->GetType() == "KIVPart" ? OfStored(id) : 0;
  }

  static bool IsHidden(const KIVIVisProperties_var& product) {
    KIVVisPropertiesValues values;
    return product && SUCCEEDED(product->GetPropertiesAtt(values, KIVVisShow, KIVVisGlobal)) &&
           values.IsHidden();
  }

 private:
  /// The time stamp of the document that is drawn: that of the shape, or its visualization file.
  Stamp OfShape(const KIVIProduct_var& product) {
    const KIVIPrdRepresentation_var drawn = DrawnRepresentationOf(product);
    KIVListValKIVBaseUnknown_var* list = nullptr;
    if (!drawn || FAILED(drawn->ListShapes(list, IID_KIVBaseUnknown)) || !list) return 0;
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> shapes(list);
    KIVDocument_var document = (*shapes)[1];
    if (!document) document = PrdDocumentOf((*shapes)[1]);
    if (!document) return 0;

    if (FAILED(drawn->GetLoadState(1))) return DateInName(document->StorageName());
    if (KIVTime time(0); SUCCEEDED(document->GetTimeStamp(time))) return StampOf(time);
    KIVIDocId_var id;
    return SUCCEEDED(drawn->GetDocId(1, id)) && id ? OfStored(id) : 0;
  }

  Stamp OfStored(const KIVIDocId_var& id) {
    const auto [entry, isNew] = m_stored.try_emplace(id->GetIdentifier(), 0);
    if (KIVTime time(0); isNew && SUCCEEDED(id->GetDocEnvironment()->GetRecord(id, time))) {
      entry->second = StampOf(time);
    }
    return entry->second;
  }

  const KIVNoLoadScope m_noLoad;
  std::unordered_map<KIVUnicodeString, Stamp> m_stored;
};

Stamp StampOfShown(const KIVIProduct_var& product, bool addInstance) {
  StampByDocuments stamp;
  if (!product || StampByDocuments::IsHidden(product)) return 0;
  return (addInstance ? MovableStamp(product) : 0) + stamp.OfShown(product);
}

}  // namespace

KIVTime KIVPrdServices::GetPartInstanceTS(KIVIProduct* instance) {
  if (!instance) return KIVTime(0);
  const int own = IsInDataManagement(instance)
                      ? 0
                      : KIVSpecGetTimeStampWithoutSync(KIVISpecObject_var(instance));
  const int ofBag = BagStampOf(instance);
  return KIVTime(unsigned(KIVSpecIsLater(ofBag, own) ? ofBag : own));
}

unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, unsigned char addInstance,
                                         unsigned char activeOnly) {
  return StampByFeatures(product, addInstance ? 1 : 0, activeOnly, false);
}

unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, int level,
                                         unsigned char activeOnly) {
  return StampByFeatures(product, level, activeOnly, !KIVPrdDevelFlags::PS_OldDFGGlobalStamp());
}

unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, unsigned char addInstance,
                                         unsigned char activeOnly) {
  return mode == PrdStampStructure ? PrdGetUpdateStampForDrawing(product, addInstance, activeOnly)
                                   : StampOfShown(product, addInstance);
}

unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, int level,
                                         unsigned char activeOnly) {
  return mode == PrdStampStructure ? PrdGetUpdateStampForDrawing(product, level, activeOnly)
                                   : StampOfShown(product, level == 1);
}

unsigned int PrdGetUpdateStampForDrawingFromDatabase(const KIVIProduct_var& product, int level,
                                                     unsigned char addOwnDocument) {
  if (!product) return 0;
  StampByDocuments stamp;
  return PositionStamp(product, level) + (addOwnDocument ? stamp.OfSource(product) : 0) +
         stamp.OfComponents(product) + SceneStamp(product);
}
