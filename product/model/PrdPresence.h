#pragma once

// How much of a component is loaded. KIVIProduct::GetReferenceProduct is empty both for a component
// that the cache draws and for one whose document is missing. These functions tell the two apart.

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;

/// What the session has of a component now.
enum class PrdPresence {
  Loaded,
  PictureOnly,  ///< The visualization cache stands in for its reference.
  NotLoaded,    ///< Its document can be found, but is not in session.
  Broken,       ///< Its reference is lost.
};

/// How much of the component is in session. Loads nothing. An empty handle is Broken.
PrdPresence PrdPresenceOf(const KIVIProduct_var& component);

/// Whether the component's reference and all its shapes are loaded. If so, geometry that cannot be
/// found does not exist. Loads nothing.
bool PrdHasAllShapes(KIVIProduct_var component);

/// The reference of the component, for a command that needs it. Loads it when it is not loaded.
/// Empty only when its file is missing.
KIVIProduct_var PrdLoadedReferenceOf(const KIVIProduct_var& component);

/// Loads the references of the product and of all components at all levels below it, before a
/// command that needs every one of them. Does nothing with the cache off, and for an empty handle.
void PrdLoadStructureOf(const KIVBaseUnknown_var& product);

/// Loads the assemblies among these products and their components, at all levels, but no parts.
/// Answers the components whose parts are not loaded.
std::vector<KIVIProduct_var> PrdLoadAssembliesOf(const KIVListValKIVBaseUnknown_var& products);

/// Whether the product has no reference only because the visualization cache draws it. `feature` is
/// the product itself, or the last of its references that is loaded.
bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature);
