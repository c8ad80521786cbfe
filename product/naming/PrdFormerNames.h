#pragma once

// Remembers the former names of components and publications. A document can be closed while an
// object is renamed, and still has the old name in its paths. When it is opened, it finds the
// object by that name. Another object that has the old name by now is written in paths with a
// number.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)

/// What a name in a path can stand for.
enum class PrdNamed { Component, Publication };

/// Call it when a component or publication of a reference product gets a name. `before` is empty
/// for a new object, and for one that shared its name with another object until now.
void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name);

/// How paths wrote the component before it was renamed in the present command. Empty when another
/// component was renamed after it.
KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component);

/// Call it before the document is saved. Other documents can only know the names that are in files.
void PrdStoreFormerNames(const KIVDocument* document);

/// Call it before another reference takes the place of a component. Paths through the component
/// lead on through the successor, which is the component itself when it stays. Names that were
/// replaced earlier are followed too. Undoable.
void PrdKeepNamesAtPlace(const KIVIProduct_var& component, const KIVIProduct_var& reference,
                         const KIVISpecObject_var& successor);

/// A path below the product contains this name. Answers the present name of the object.
KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);

/// The opposite: how a path has to write the object that has this name today. This is the same
/// name, unless another object had it before.
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& component);

/// A program has put this name into a path, and means the object that has it today. Answers how the
/// path has to write that. A name that no object has stays the same.
KIVUnicodeString PrdNameMeantToday(const KIVIProduct_var& product, PrdNamed kind,
                                   const KIVUnicodeString& name);
