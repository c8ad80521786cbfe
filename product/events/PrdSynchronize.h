#pragma once

// Synchronizes instances with references that were changed while the instances were not loaded.
// Each product is synchronized once, after its reference. With `force`, or when an instance is not
// synchronized, all its lists are updated; otherwise only its bags and connections. Copies that
// were never made need no synchronization, and none are made here.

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

// PrdSynchronize.cpp

/// Synchronizes all products of a document that was just opened, each once. While synchronization
/// is switched off, this only finds their references.
void PrdSynchroDocumentOnOpen(KIVAsmDocumentCalls* document);

/// Synchronizes each product, then the publications of all instances that have changed. `release`
/// has no effect. Returns 0.
int PrdSynchroProductList(const KIVListValKIVBaseUnknown_var& products, unsigned char release);

/// Synchronizes a product and its instances; with `allChildren`, also everything active below them.
/// `work` is not used.
void PrdSynchroProductAndInstances(const KIVIProduct_var& product, KIVISpecObject_var& work,
                                   unsigned char allChildren, unsigned char force);

/// Synchronizes one product. `visited` holds the products that are being synchronized. When one is
/// met again, the structure contains itself, and "ProductERR_907" is added to the session's load
/// errors. This also happens when the structure is too deep for the stack. `synchronised` receives
/// the instances that were synchronized.
void PrdSynchroProduct(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                       KIVListValKIVBaseUnknown_var& synchronised, unsigned char force);

/// Makes the instance show the representations of its reference again. Its positions stay.
void PrdSynchroBagsOfReps(const KIVISpecObject_var& instance);

/// Makes the product's publications point at the same targets as those of its reference. Returns 0.
int PrdSynchroPublications(const KIVIProduct_var& product);

// PrdRepair.cpp

/// Synchronizes the bags of an instance whose reference is not loaded with those of the feature
/// from which the instance was made. With `repairPosition`, a position of its own is written again
/// afterwards.
void PrdSynchroOrphanInstance(const KIVIProduct_var& product, unsigned char repairPosition);

/// Whether an open runs the three repairs below: "SYNCHRO_REPAIR_ON_OPEN" is set, and
/// KIVPrdDevelFlags::ForceSynchroOnOpen is on.
bool PrdRepairsOnOpen();

/// When the components of an instance do not match those of its reference, deletes those that the
/// instance stores itself. It then shows those of the reference again.
void PrdRepairComponents(const KIVIProduct_var& product);

/// When the only bag of an instance is not made from the bag of its reference, replaces it by one
/// that is. The instance keeps a position of its own.
void PrdRepairBagOfReps(const KIVIProduct_var& product);

/// Removes connectors that were made neither from the catalog nor from a connector of the product's
/// reference. Only for a product inside another instance. E_FAIL for any other product, for one
/// without connectors, and when an entry in its list of connectors is empty.
HRESULT PrdRepairConnectors(const KIVIProduct_var& product);
