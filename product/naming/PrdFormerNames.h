#pragma once

// The names that components and publications had. A document that is closed during a rename still
// has the old name in its paths, and finds the object by it at its next open.

#include "product/interfaces/KIVPrdForward.h"

/// What a name in a path can stand for.
enum class PrdNamed { Component, Publication };

/// For a rename in a reference product; undoable. Something new has no name from before: of one who
/// had its name earlier, that is then forgotten.
void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVUnicodeString& before,
                    const KIVUnicodeString& name);

/// Of a name in a path below the product, that by which the object is found there today: the same,
/// unless nobody has it and somebody had it.
KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);
