#pragma once

// Paths to publications: instance names and at last a public name, such as "..!Pump.1!Flange".

#include "product/interfaces/KIVPrdTypes.h"

class KIVIConnector;

/// "!" stands between two elements; ".." leads to the father.
extern const KIVUnicodeString Separator;
extern const KIVUnicodeString Retour;

/// The products that lead from `product` to `target`, as a new list.
KIVListValKIVBaseUnknown_var* MakePath(KIVIProduct_var& product, KIVBaseUnknown_var& target);

/// The products from `pointing` up to the nearest common ancestor, and down to the product of the
/// connector. `ancestorDepth` receives the position of the ancestor. E_FAIL when `pointing` is a
/// root.
HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIConnector* connector,
                           KIVListValKIVBaseUnknown_var*& products, int* ancestorDepth);

/// Appends the path up to a publisher to `path`. The caller appends the public name.
HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIPrdObjectPublisher* publisher,
                           KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& path);

/// Follows a path that only leads down. Returns 1 when it leads to a product; `products` is then a
/// new list.
int FromNameToPath(KIVIProduct_var& publishing, KIVUnicodeString& path,
                   KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& publicName,
                   int& depth);

/// Follows a path that may also climb with "..". `products` receives a new list of the products on
/// the path, also when a name is missing: then of those before it.
HRESULT FromStringPathToPublicName(KIVIProduct_var& context, KIVUnicodeString& path,
                                   KIVUnicodeString& publicName,
                                   KIVListValKIVBaseUnknown_var*& products, int& depth);

/// A program has passed a path with the names that the user sees today. Answers the path to store
/// in its place: in a stored path, a name can stand for an object that had it before a rename, so
/// another object with this name has to be written differently. A name that no component or
/// publication has stays as it is. With `isStored`, `path` is a stored path itself, which the
/// program has read from an object; the answer then leads to the same target.
///
/// "Pump.1" was saved, then renamed "Main", and a new pump is called "Pump.1". In a stored path,
/// "Pump.1!Flange" leads to Main. For the new pump, the answer is "Pump.1␟2!Flange"
/// (DesignedBracket.AnInputThatIsGivenANameAsTextPointsAtWhatHasItToday).
KIVUnicodeString PrdPathMeantToday(const KIVIProduct_var& from, const KIVUnicodeString& path,
                                   bool isStored = false);

/// Splits a path into its last element and a new list of the others.
HRESULT FromStringPathToStrings(KIVUnicodeString& path, KIVUnicodeString& last,
                                KIVListValKIVUnicodeString*& elements);

/// The last name of a path, which is that of the publication.
KIVUnicodeString PrdLastElement(const KIVUnicodeString& path);

/// Writes the instance names of the products, each followed by "!". 0 when there are no products.
int FromPathToName(KIVListValKIVBaseUnknown_var* products, KIVUnicodeString& text);

/// Writes the instance names of a product and its fathers, from the root down.
int PrdMakePathFromRootToProduct(KIVIProduct_var& product, KIVUnicodeString& text);

/// The path from the root as users read it, without a "!" at its end.
KIVUnicodeString PrdPathFromRoot(KIVIProduct_var product);

/// The path after the publication at its end was renamed. With `typed`, the name is written as a
/// step "Publication:name!".
void ChangePubNameInOldPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                            KIVUnicodeString& newPath, int typed);

/// The component at `position` was renamed: puts the new name into the path. Positions count from 1
/// and skip ".."; with `keepFirst` they start after the first element. Test the position first: for
/// one beyond the path, only the ".." elements are answered.
void FromOldPathToNewPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                          KIVUnicodeString& newPath, int position, int keepFirst);

/// The path with a new name for its n-th component, counted from 1. Empty when the path is shorter,
/// and for an empty name.
KIVUnicodeString PrdWithInstanceName(KIVUnicodeString path, int level, KIVUnicodeString name);

/// Puts a new name into one step of a path of steps. `position` counts the steps from 0. Step 1 has
/// to be a component, and is written as "Components:name". Test the position first: for one beyond
/// the path, `newPath` becomes empty.
void FromOldPathToNewPathProduct(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                                 KIVUnicodeString& newPath, int position);

/// The number of instance names in a path to a publication.
int PrdCountInstanceNames(const KIVUnicodeString& path);

/// The number of components that a path of steps passes: 1 for
/// "Components:Bolt.1!Parameters:Mass!".
int FromPathToDepth(KIVUnicodeString& technoPath);

/// The kind of object to which a path of steps leads: a virtual connector, a publication, geometry,
/// or else PRDLinkProduct. PRDLinkNone for an empty path.
void IdentifyTechnoPath(KIVUnicodeString& technoPath, PRDLinkType& type);
