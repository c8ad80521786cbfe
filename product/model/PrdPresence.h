#pragma once

// How much of a component is in session.

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;

/// Whether the product lacks its reference only because the visualization cache stands in for it.
/// `feature` is the product itself, or the last instance on its chain of references.
bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature);
