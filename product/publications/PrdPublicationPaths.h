#pragma once

// Paths to publications: instance names and at last a public name, such as "..!Pump.1!Flange".

#include "product/interfaces/KIVPrdTypes.h"

class KIVIConnector;

/// "!" stands between two elements; ".." leads to the father.
extern const KIVUnicodeString Separator;
extern const KIVUnicodeString Retour;

/// The products that lead from `product` to `target`, as a new list.
KIVListValKIVBaseUnknown_var* MakePath(KIVIProduct_var& product, KIVBaseUnknown_var& target);

/// The products from a pointing one up to the nearest common ancestor, whose position
/// `ancestorDepth` receives, and down to that of the connector. E_FAIL from a root.
HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIConnector* connector,
                           KIVListValKIVBaseUnknown_var*& products, int* ancestorDepth);

/// The same up to a publisher, with the path appended to `path`; the caller adds the name.
HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIPrdObjectPublisher* publisher,
                           KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& path);

/// Follows a path that only descends; 1 when it resolves. `products` is a new list.
int FromNameToPath(KIVIProduct_var& publishing, KIVUnicodeString& path,
                   KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& publicName,
                   int& depth);

/// Follows a path that may also climb. The new list is handed out also on failure.
HRESULT FromStringPathToPublicName(KIVIProduct_var& context, KIVUnicodeString& path,
                                   KIVUnicodeString& publicName,
                                   KIVListValKIVBaseUnknown_var*& products, int& depth);

/// A path that a program has put together from the names that everybody sees, spelled so that it
/// leads to what has these names today. Names that nothing has stay. One that is stored may hold
/// former names, and leads on where it does; a program may read and write it back.
KIVUnicodeString PrdPathMeantToday(const KIVIProduct_var& from, const KIVUnicodeString& path,
                                   bool isStored = false);

/// Splits a path into its last element and a new list of the others.
HRESULT FromStringPathToStrings(KIVUnicodeString& path, KIVUnicodeString& last,
                                KIVListValKIVUnicodeString*& elements);

/// The public name at the end of a path, as that spells it.
KIVUnicodeString PrdLastElement(const KIVUnicodeString& path);

/// The instance names, each followed by "!"; 0 for no products.
int FromPathToName(KIVListValKIVBaseUnknown_var* products, KIVUnicodeString& text);

/// The same for a product and its fathers, the root first.
int PrdMakePathFromRootToProduct(KIVIProduct_var& product, KIVUnicodeString& text);

/// As users read it, without the last "!".
KIVUnicodeString PrdPathFromRoot(KIVIProduct_var product);

/// The path after the publication at its end was renamed.
void ChangePubNameInOldPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                            KIVUnicodeString& newPath, int typed);

/// The path after the component at `position` got a new name. Positions count from 1 and skip
/// ".."; with `keepFirst` they start after the first element. Test the position first: beyond the
/// path, only the ".." elements come back.
void FromOldPathToNewPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                          KIVUnicodeString& newPath, int position, int keepFirst);

/// The path to a publication with another name for its n-th instance, counted from 1. Empty when it
/// has none there, and for an empty name.
KIVUnicodeString PrdWithInstanceName(KIVUnicodeString path, int level, KIVUnicodeString name);

/// The same for a path that ends at a product.
void FromOldPathToNewPathProduct(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                                 KIVUnicodeString& newPath, int position);

/// The number of instance names in a path to a publication.
int PrdCountInstanceNames(const KIVUnicodeString& path);

/// The number of instance steps in a path of steps.
int FromPathToDepth(KIVUnicodeString& technoPath);

/// What a path of steps ends at; PRDLinkNone when it is empty.
void IdentifyTechnoPath(KIVUnicodeString& technoPath, PRDLinkType& type);
