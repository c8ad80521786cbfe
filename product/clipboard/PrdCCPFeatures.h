#pragma once

// Walks over the features of a copy or paste, and the steps that make and repair copies.

#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIProduct.h"

// Conversions and walks

/// The products among the objects; a path stands for its lowest product. Takes null too.
PrdObjects ObjectsToProducts(const PrdObjects* objects);
/// The reference of the product. Loads its document if need be.
KIVIProduct_var ResolveReferenceProduct(const KIVIProduct_var& product);
/// The top of the chain of fathers; empty when that is no product.
KIVIProduct_var GetTopProductOfFeature(const KIVISpecObject_var& feature);
/// The position of the nearest father that is listed; 0 when none is.
int AncestorPositionInList(const PrdObjects& list, const KIVISpecObject_var& feature);
/// Whether a father of the feature was copied by this paste.
bool HasCopiedAncestor(const KIVBaseUnknown_Associations& associations,
                       const KIVISpecObject_var& feature);
/// How many documents lie on the way from the ancestor down to the product, with those of both. 0
/// when the product does not lie below the ancestor.
int CountRootLevelsUpTo(const KIVIProduct_var& ancestor, const KIVIProduct_var& product);
bool LiesInClipboard(const KIVBaseUnknown* feature);

// Making copies

/// An instance of the new reference, with all data that `source` itself has. Empty on failure.
KIVISpecObject_var CloneWithNewReference(const KIVISpecObject_var& newReference,
                                         const KIVISpecObject_var& source,
                                         const KIVIContainer_var& container);
/// Gives the copy of a feature each extension that the feature has, and enters each extension with
/// its copy in `associations`.
void CreateExtensionCopies(const KIVISpecObject_var& source,
                           KIVBaseUnknown_Associations& associations, const KIVFormat* format);
/// Searches the feature and its references for the one that lies in the document of `root`. Answers
/// the same feature in the duplicate of that document, which has the root `copiedRoot`. Empty when
/// none lies there.
KIVISpecObject_var FindCounterpartInCopiedDocument(const KIVISpecObject_var& feature,
                                                   const KIVISpecObject_var& root,
                                                   const KIVISpecObject_var& copiedRoot);
/// Enters a new copy in the log of data management, where there is one.
void LogCreationOfCopy(const KIVISpecObject_var& copy);

/// An instance of the reference with the data that `model` itself has. It is entered in the log of
/// data management.
KIVISpecObject_var LoggedInstance(const KIVISpecObject_var& reference,
                                  const KIVISpecObject_var& model,
                                  const KIVIContainer_var& container);
/// Links the container's document to the document of a root product. Call it before the first
/// instance is made. An undo then removes the link last, when no instance is left.
void AddProductLinkAtPaste(const KIVIContainer_var& container, const KIVIProduct_var& root);

// Repairs after a paste

void RemoveListedProducts(const PrdObjects& objects);
/// Pasted connectors that stand for a whole product, or for one below it, point at the original.
/// Makes them point at the pasted product.
void RepointPastedConnectors(const PrdObjects& pasted);
/// A pasted clone uses the proxies of its source, and would delete them when it is deleted. Counts
/// one more use of these proxies, so that the source keeps them. A publication whose source was cut
/// gets a new proxy. Call it before RebuildFamilyProxiesOfPastedObjects.
void HoldProxiesOfPastedObjects(const PrdObjects& pasted);
/// Gives each pasted connector family proxies in its own document, in place of those of its source.
void RebuildFamilyProxiesOfPastedObjects(const PrdObjects& pasted);
