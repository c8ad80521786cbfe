#pragma once

// Brings instances in line with references that changed while the instances were not loaded. A
// product is synchronized once, unless `force` is set.

#include "product/interfaces/KIVIPrdSynchronization.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecAttrKey)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdSynchronizationAdapter)

/// The attributes that are synchronized for every product; a base for extensions.
class KIVPrdSynchronizationAdapter : public KIVIPrdSynchronization {
  KIV_CLASS(KIVPrdSynchronizationAdapter)

 public:
  HRESULT GetListKeysLight(KIVListValKIVISpecAttrKey_var& keys) override;
  HRESULT GetListKeysLight(KIVListValKIVBaseUnknown_var& keys) override;
  HRESULT GetListKeysComplete(KIVListValKIVBaseUnknown_var& keys) override;
  HRESULT GetListKeysComplete(KIVListValKIVISpecAttrKey_var& keys) override;
  HRESULT GetListKeysCompleteWithReset(KIVListValKIVBaseUnknown_var& keys) override;
  HRESULT GetListKeysCompleteWithReset(KIVListValKIVISpecAttrKey_var& keys) override;
};

/// All products of a document that was just opened.
void PrdSynchroDocumentOnOpen(KIVAsmDocumentCalls* document);

/// Each product, then the publications of those that changed. `release` has no effect.
int PrdSynchroProductList(const KIVListValKIVBaseUnknown_var& products, unsigned char release);

/// A product and its instances; with `allChildren`, everything below it too.
void PrdSynchroProductAndInstances(const KIVIProduct_var& product, KIVISpecObject_var& work,
                                   unsigned char allChildren, unsigned char force);

/// One product, after what it is made from. `visited` holds the products under way: meeting one
/// again is a cycle, and a KIVSaveLoadError. Those that changed are appended to `synchronised`.
void PrdSynchroProduct(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                       KIVListValKIVBaseUnknown_var& synchronised, unsigned char force);

void PrdSynchroBagsOfReps(const KIVISpecObject_var& instance);

/// An instance whose reference product is not loaded.
void PrdSynchroOrphanInstance(const KIVIProduct_var& product, unsigned char repairPosition);

/// Lets the product's publications point where those of its reference do.
int PrdSynchroPublications(const KIVIProduct_var& product);

/// These three mend an instance whose list no longer matches that of its reference.
void PrdRepairComponents(const KIVIProduct_var& product);
void PrdRepairBagOfReps(const KIVIProduct_var& product);
HRESULT PrdRepairConnectors(const KIVIProduct_var& product);
