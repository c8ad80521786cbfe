#pragma once

// Brings instances in line with references that changed while the instances were not loaded. A
// product is synchronized once, after what it is made from. An instance that is out of step gets
// all its lists synchronized, and so does every instance with `force`; any other only its bags and
// connections. Copies that nobody has asked for are in step by nature: none is made here.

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

/// All products of a document that was just opened, once. While synchronization is switched off,
/// only has their references found.
void PrdSynchroDocumentOnOpen(KIVAsmDocumentCalls* document);

/// Each product, then the publications of the instances that were synchronized. `release` has no
/// effect. Answers 0.
int PrdSynchroProductList(const KIVListValKIVBaseUnknown_var& products, unsigned char release);

/// A product and its instances; with `allChildren`, everything active below them too. `work` is not
/// used.
void PrdSynchroProductAndInstances(const KIVIProduct_var& product, KIVISpecObject_var& work,
                                   unsigned char allChildren, unsigned char force);

/// One product. `visited` holds the products under way: to meet one again is a ring, which puts
/// "ProductERR_907" among the session's load errors. So does a structure too deep for the stack.
/// The instances that were synchronized are appended to `synchronised`.
void PrdSynchroProduct(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                       KIVListValKIVBaseUnknown_var& synchronised, unsigned char force);

/// The instance shows the representations of its reference again; its positions stay.
void PrdSynchroBagsOfReps(const KIVISpecObject_var& instance);

/// Lets the product's publications point where those of its reference do. Answers 0.
int PrdSynchroPublications(const KIVIProduct_var& product);

// PrdRepair.cpp

/// The bags of an instance whose reference product is not loaded. With `repairPosition` a position
/// of its own is written back afterwards.
void PrdSynchroOrphanInstance(const KIVIProduct_var& product, unsigned char repairPosition);

/// Whether an open runs the three repairs below: "SYNCHRO_REPAIR_ON_OPEN" is set, and
/// KIVPrdDevelFlags::ForceSynchroOnOpen is on.
bool PrdRepairsOnOpen();

/// Resets the components of an instance unless they match those of its reference one to one.
void PrdRepairComponents(const KIVIProduct_var& product);

/// Resets the only bag of an instance unless it stems from that of its reference. A position of its
/// own stays.
void PrdRepairBagOfReps(const KIVIProduct_var& product);

/// Removes the connectors that stem neither from the catalog nor from the product's own reference.
/// For a product inside another instance; E_FAIL for any other, and when it has no connectors or
/// one is missing from the list.
HRESULT PrdRepairConnectors(const KIVIProduct_var& product);
