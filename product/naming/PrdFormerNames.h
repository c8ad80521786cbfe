#pragma once

// The names that components and publications had. A document that is closed during a rename still
// has the old name in its paths, and finds the object by it at its next open, whoever has that name
// by then: paths spell him otherwise.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)

/// What a name in a path can stand for.
enum class PrdNamed { Component, Publication };

/// For a component or publication of a reference product that gets a name. One that is new, or that
/// shared its name with another until now, had none before.
void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name);

/// How paths spelled a component until it was renamed a moment ago. Empty when another one was
/// renamed since.
KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component);

/// For a document that is about to be saved: only the names in its files can be in other files.
void PrdStoreFormerNames(const KIVDocument* document);

/// For a component whose place the reference is about to take: paths that lead there go on in the
/// successor (the component itself, where it stays), whatever was renamed before. Undoable.
void PrdKeepNamesAtPlace(const KIVIProduct_var& component, const KIVIProduct_var& reference,
                         const KIVISpecObject_var& successor);

/// Of a name in a path below the product, that by which the object is found there today.
KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);

/// The opposite, for whoever writes a path: the same name, unless another object had it before.
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& component);

/// For a name that a program has put into a path: the spelling of what has that name today. The
/// same name when nothing has it.
KIVUnicodeString PrdNameMeantToday(const KIVIProduct_var& product, PrdNamed kind,
                                   const KIVUnicodeString& name);
