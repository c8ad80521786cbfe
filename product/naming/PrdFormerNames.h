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

// What commands and saves tell (PrdFormerNames.cpp).

/// Remembers that a component or publication of the reference has got a new name, so that paths
/// with the former name still find it. `before` is empty for a new object, and for one that shared
/// its name with another object until now.
void PrdNoteNewName(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& before, const KIVUnicodeString& name);

/// Call it before a component or publication of the reference is removed. When an undo brings it
/// back, paths with its name mean it again, and not another object that had the name meanwhile.
void PrdNoteRemoval(const KIVIProduct_var& reference, PrdNamed kind, const KIVBaseUnknown* object,
                    const KIVUnicodeString& name);

/// How paths wrote the component before it was renamed in the present command. Empty when another
/// component was renamed after it.
KIVUnicodeString PrdNameBeforeRename(const KIVIProduct_var& component);

/// Stores the renames since the last save in the references of the document, so that paths in
/// closed documents still find the renamed objects. Call it before the document is saved.
void PrdStoreFormerNames(const KIVDocument* document);

/// A clone of a reference takes over the stored names alone. This tells it what has become of them
/// since the last save.
void PrdCopyFormerNames(const KIVBaseUnknown_var& reference, const KIVBaseUnknown_var& copy);

/// Call it when the reference has moved into a new document, and for the former one, which an undo
/// brings back. Paths in closed documents still find what is renamed there before the next save.
void PrdKeepNamesOfMoved(const KIVIProduct_var& reference);

// What a replacement keeps for paths, and what they ask (PrdNamesInPaths.cpp).

/// Call it before `component` is replaced by an instance of `reference`. Stores in `successor`, the
/// new instance, which name below it replaces which name below the old one, so that paths through
/// the component still find their objects. When the component stays and only its reference changes,
/// it is its own `successor`. Undoable.
///
/// The bolt of a pump was "Bolt.1" and is "Screw" now. Paths in open documents say "Pump.1!Screw",
/// those in closed ones still "Pump.1!Bolt.1". Another pump takes the place, and its bolt has only
/// one of these names. Both paths have to lead to that bolt
/// (Absence.PathsFindWhatWasRenamedInAProductThatIsReplacedByAnother).
void PrdKeepNamesAtPlace(const KIVIProduct_var& component, const KIVIProduct_var& reference,
                         const KIVISpecObject_var& successor);

/// A path below the product contains this name. Answers the present name of the object.
KIVUnicodeString PrdPresentName(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);

/// How a path has to write the object that has this name today: by the same name, unless another
/// object had that name before.
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& product, PrdNamed kind,
                                const KIVUnicodeString& name);
KIVUnicodeString PrdNameInPaths(const KIVIProduct_var& component);

/// For a name that a program has put into a path, meaning the object that has it today: how the
/// path has to write that object. A name that no object has stays the same.
KIVUnicodeString PrdNameMeantToday(const KIVIProduct_var& product, PrdNamed kind,
                                   const KIVUnicodeString& name);
