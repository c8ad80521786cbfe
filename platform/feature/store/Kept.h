#pragma once

// Attributes that the catalog marks as `kept`: the position of a component is one.
//
// What an instance stores there matters more to the user than what it was copied from. So it stays
// visible while the reference is not loaded, may even be made meanwhile, and belongs to whatever
// the reference shows under its name. The functions do nothing for any other attribute.

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// What the father's reference shows there under the name of `element`, or would if it were not
/// removed; null while it is not loaded.
Feature* NamesakeInReference(const Feature& father, const Key& key, const Feature& element);

/// It was made while the reference is not loaded, and stands for the element of its name there.
bool AwaitsNamesake(const Feature& holder, const Key& key, const Feature& element);
/// `element` did so, and has left the holder. Copies of it that other assemblies show may be older
/// than itself. They lose it, and wait for the element that it stood for.
void ReleaseCopiesOf(const Feature& element, Feature& holder, const Key& key);

/// The namesake may be of another type, which the copy takes. Nothing is recorded: the former
/// reference gives the former type back.
void TakeTypeOfReference(Feature& feature);
/// After the instance got another reference, what is left over there follows its namesake in it.
void PlugByName(Feature& instance, const Key& key, Feature& leftOver);

}  // namespace kiv_feature
