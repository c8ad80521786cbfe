#pragma once

// Owned attributes. A feature shows, in this order: its stored copies whose element is out of
// reach, if the attribute is marked `kept`; a copy of each element that its reference shows; and
// its own elements. Indexes count from 0. All functions take a live feature and a key that owns.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

int CountShown(Feature& holder, const Key& key, int flavor = DEFAULT_PRIORITY);
/// Null when there is no such index.
Feature* ShownAt(Feature& holder, const Key& key, int index, int flavor = DEFAULT_PRIORITY);
/// -1 when the holder does not show it there.
int IndexAmongShown(Feature& holder, const Key& key, const Feature& element,
                    int flavor = DEFAULT_PRIORITY);
FeatureList ShownElements(Feature& holder, const Key& key, int flavor = DEFAULT_PRIORITY);
/// The first of that name. While a long list only grows at its end, a question costs no more than
/// what is new.
Feature* ShownByName(Feature& holder, const Key& key, const KIVUnicodeString& name,
                     int flavor = IN_SESSION);
/// An element has got another name, or another place in a list.
void NoteNamesChanged();
/// Of all its public attributes.
FeatureList ShownElements(Feature& holder);
/// The same at every level, fathers first. A feature that lies within itself is not entered again.
FeatureList ShownTree(Feature& holder);

/// What stands below `top` for a feature that is or lies below its reference; null when not shown.
Feature* CounterpartBelow(Feature& top, Feature& inner);
/// The same, but `inner` may belong to any reference in the chain: that of the ancestor, the
/// reference of that one, and so on. See KIVSpecCopies::GetCounterpart.
Feature* Counterpart(Feature& ancestor, Feature& inner);

/// Positions as in KIVISpecAttrAccess.
HRESULT SetElement(Feature& holder, const Key& key, Feature* element, int position);
HRESULT InsertElement(Feature& holder, const Key& key, Feature& element, int position);
/// False when one of them refuses.
bool RemoveElements(const HeldList& elements);

/// Whether the feature is made from an element that the holder's reference owns in this attribute.
bool CouldBeCopyIn(const Feature& holder, const Key& key, const Feature& feature);
/// Makes such a feature the holder's copy of that element. A copy that was there is deleted.
void AdoptAsCopy(Feature& holder, const Key& key, Feature& feature);

/// The applicative container of that name, made when missing; null when that is not possible.
Container* ApplicativeContainer(Store& store, const KIVUnicodeString& name);
KIVUnicodeString NameOf(const Container& container);

}  // namespace kiv_feature
