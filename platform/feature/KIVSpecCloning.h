#pragma once

// Cloning features with their data, in two rounds: make all clones, then aim their pointers.

#include <functional>

#include "platform/feature/KIVISpecObject.h"

/// Told of each clone with its source, fathers first.
using KIVClonedPair = std::function<void(KIVISpecObject* source, KIVISpecObject* clone)>;

/// A new feature without father in the container (null: the source's), with the name, properties,
/// added attributes, extensions and own values of the source. Its own elements are cloned, and the
/// own values of its copies are taken along. Pointers keep their targets. Undoable; empty on
/// failure.
///
/// Without `reference` it is made from what the source was made from, loaded or not; the clone of a
/// reference product is one too. With a reference further up the source's chain, it also takes the
/// values that lie between the two. With any other one, copies are matched by origin, then by name.
KIVISpecObject_var KIVSpecClone(KIVISpecObject* source, KIVISpecObject* reference,
                                KIVIContainer* container, const KIVClonedPair& onPair = nullptr);

/// Aims each own pointer of the feature whose target is a live feature at what `replace` answers
/// for that target; an empty answer leaves it. Loads nothing. Undoable.
void KIVSpecReaim(KIVISpecObject* feature,
                  const std::function<KIVISpecObject_var(KIVISpecObject* target)>& replace);

/// Gives an instance another reference at once. Its copies stay where the new reference has an
/// element of the same origin or, as after a clone, where `replace` gives the new element for the
/// old.
HRESULT KIVSpecRebase(KIVISpecObject* instance, KIVISpecObject* reference,
                      const std::function<KIVISpecObject_var(KIVISpecObject* element)>& replace);
