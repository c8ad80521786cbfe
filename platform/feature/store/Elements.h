#pragma once

// Owned attributes. A feature shows, in this order: its stored copies whose element is not loaded,
// if the attribute is marked `kept`; a copy of each element that its reference shows; and its own
// elements. Indexes count from 0. All functions take a live feature and a key that owns.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

int CountShown(Feature& holder, const Key& key, int flavor = DEFAULT_PRIORITY);
/// The element at the index, from 0; null when there is none.
Feature* ShownAt(Feature& holder, const Key& key, int index, int flavor = DEFAULT_PRIORITY);
/// The index of the element; -1 when the holder does not show it in this attribute.
int IndexAmongShown(Feature& holder, const Key& key, const Feature& element,
                    int flavor = DEFAULT_PRIORITY);
FeatureList ShownElements(Feature& holder, const Key& key, int flavor = DEFAULT_PRIORITY);
/// The first element of that name. For a long list, the function notes the names; the next call
/// then reads only the elements that were added at the end.
Feature* ShownByName(Feature& holder, const Key& key, const KIVUnicodeString& name,
                     int flavor = IN_SESSION);
/// Call this when an element has got another name, or another place in a list: ShownByName then
/// forgets the names that it has noted.
void NoteNamesChanged();
/// The elements that the holder shows in its public attributes.
FeatureList ShownElements(Feature& holder);
/// The elements at every level below the holder, fathers first. When a copy has the same origin as
/// a feature above it, what lies below the copy is left out: it would have no end.
FeatureList ShownTree(Feature& holder);

/// `inner` is the reference of `top`, or lies below that reference. Answers what stands for it in
/// `top`: `top` itself, or the copy below it. Null when `top` does not show `inner`.
Feature* CounterpartBelow(Feature& top, Feature& inner);
/// As CounterpartBelow, but `inner` may lie below any feature of the ancestor's chain of
/// references; see KIVSpecCopies::GetCounterpart.
Feature* Counterpart(Feature& ancestor, Feature& inner);

/// Write an element at a position, which counts as in KIVISpecAttrAccess.
HRESULT SetElement(Feature& holder, const Key& key, Feature* element, int position);
HRESULT InsertElement(Feature& holder, const Key& key, Feature& element, int position);
/// Removes these features, the last one first. False when the LifeCycleObject of one refuses.
bool RemoveElements(const HeldList& elements);

/// Whether the feature is made from an element that the holder's reference owns in this attribute.
bool CouldBeCopyIn(const Feature& holder, const Key& key, const Feature& feature);
/// Call this for a feature that CouldBeCopyIn accepts. It becomes the holder's copy of the element
/// that it was made from; the copy that the holder had of that element is deleted.
void AdoptAsCopy(Feature& holder, const Key& key, Feature& feature);

/// The applicative container of that name in the document of the store, made when missing; null
/// when that is not possible.
Container* ApplicativeContainer(Store& store, const KIVUnicodeString& name);
KIVUnicodeString NameOf(const Container& container);

}  // namespace kiv_feature
