#pragma once

// Attributes that the catalog marks as `kept`: the position of a component is one.
//
// What an instance has stored there for an element stays visible while the reference is not loaded.
// When the instance gets another reference, what is stored goes to the element with the same name
// there. An element that the instance gets while its reference is not loaded stands for the one
// with its name in that reference. For any other attribute, these functions do nothing.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// The element that the father's reference shows in that attribute under the name of `element`,
/// also when the reference is removed; null while the reference is not loaded.
Feature* NamesakeInReference(const Feature& father, const Key& key, const Feature& element);

/// Whether `element` was made while the reference of `holder` is not loaded, and so stands for the
/// element of the same name in that reference.
bool AwaitsNamesake(const Feature& holder, const Key& key, const Feature& element);
/// Call this when `element` has left the holder, where it had stood for another element of its name
/// (AwaitsNamesake). Meanwhile, copies of that other element in other assemblies may have become
/// copies of `element`. They lose it, and look for the other element again.
void ReleaseCopiesOf(const Feature& element, Feature& holder, const Key& key);

/// Call this when a feature has got a namesake as reference, which may be of another type: the
/// feature takes that type. Nothing is recorded: when the feature gets its former reference back,
/// it takes the type of that again.
void TakeTypeOfReference(Feature& feature);
/// Call this after the instance got another reference. `leftOver`, an element that the instance has
/// from the former one, becomes an instance of the element of the same name in the new one.
void PlugByName(Feature& instance, const Key& key, Feature& leftOver);

}  // namespace kiv_feature
