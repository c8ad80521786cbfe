#pragma once

// Walks over the features of a copy or paste, and the steps that make and repair copies.

#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIProduct.h"

// Conversions and walks

/// The products among the objects; a path stands for its lowest product. Takes null too.
PrdObjects ObjectsToProducts(const PrdObjects* objects);
/// The reference, also when its document has to be looked for again.
KIVIProduct_var ResolveReferenceProduct(const KIVIProduct_var& product);
/// The top of the chain of fathers; empty when that is no product.
KIVIProduct_var GetTopProductOfFeature(const KIVISpecObject_var& feature);
/// The position of the nearest father that is listed; 0 when none is.
int AncestorPositionInList(const PrdObjects& list, const KIVISpecObject_var& feature);
/// Whether one of its fathers is a copy of this paste.
bool HasCopiedAncestor(const KIVBaseUnknown_Associations& associations,
                       const KIVISpecObject_var& feature);
/// How many product documents are entered on the way from the ancestor down to the product, both
/// included; 0 also for a product that is not below it.
int CountRootLevelsUpTo(const KIVIProduct_var& ancestor, const KIVIProduct_var& product);
bool LiesInClipboard(const KIVBaseUnknown* feature);

// Making copies

/// An instance of the new reference with all that `source` has of its own. Empty on failure.
KIVISpecObject_var CloneWithNewReference(const KIVISpecObject_var& newReference,
                                         const KIVISpecObject_var& source,
                                         const KIVIContainer_var& container);
/// Gives the copy of a feature each extension that the feature has, and enters the pairs.
void CreateExtensionCopies(const KIVISpecObject_var& source,
                           KIVBaseUnknown_Associations& associations, const KIVFormat* format);
/// The first of the feature and its references that lies in the container of `root`, as the
/// duplicate of that document has it. Empty when there is none.
KIVISpecObject_var FindCounterpartInCopiedDocument(const KIVISpecObject_var& feature,
                                                   const KIVISpecObject_var& root,
                                                   const KIVISpecObject_var& copiedRoot);
/// Tells data management, where there is any.
void LogCreationOfCopy(const KIVISpecObject_var& copy);

/// An instance of the reference with what `model` has of its own, entered in the data-management
/// log.
KIVISpecObject_var LoggedInstance(const KIVISpecObject_var& reference,
                                  const KIVISpecObject_var& model,
                                  const KIVIContainer_var& container);
/// Lets the container's document use the root product of another one. Call it before the first
/// instance is made: undo then finds that gone when it takes the link back.
void AddProductLinkAtPaste(const KIVIContainer_var& container, const KIVIProduct_var& root);

// Repairs after a paste

void RemoveListedProducts(const PrdObjects& objects);
/// A connector that stands for a pasted instance, or for a product below it, points at that.
void RepointPastedConnectors(const PrdObjects& pasted);
/// A clone shares the proxies of its source, and would take them along when it is deleted. A
/// publication whose source was cut gets a new one. Call it before the next one.
void HoldProxiesOfPastedObjects(const PrdObjects& pasted);
/// A pasted connector family gets proxies in its own document in place of inherited ones.
void RebuildFamilyProxiesOfPastedObjects(const PrdObjects& pasted);
