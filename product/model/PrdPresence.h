#pragma once

// How much of a component is in session. KIVIProduct::GetReferenceProduct is empty for a component
// that is only shown as for one whose document is lost: who cares about the difference asks here.

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;

/// What stands for a component now.
enum class PrdPresence {
  Loaded,
  PictureOnly,  ///< The visualization cache stands in for its reference.
  NotLoaded,    ///< Its document can be found, but is not in session.
  Broken,       ///< Its reference is lost.
};

/// Loads nothing. An empty handle is Broken.
PrdPresence PrdPresenceOf(const KIVIProduct_var& component);

/// Whether its reference and all its shapes are in session, so that geometry that it lacks is gone.
/// Loads nothing.
bool PrdHasAllShapes(KIVIProduct_var component);

/// For a command that needs the reference, which is loaded when it is not there. Empty only when it
/// is lost.
KIVIProduct_var PrdLoadedReferenceOf(const KIVIProduct_var& component);

/// The same for all components at any level, before a command that needs every one of them. Nothing
/// with the cache off, and for an empty handle.
void PrdLoadStructureOf(const KIVBaseUnknown_var& product);

/// Whether the product lacks its reference only because the visualization cache stands in for it.
/// `feature` is the product itself, or the last instance on its chain of references.
bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature);
