#pragma once

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVBaseUnknown_Associations;

// Features that belong to a product. The product owns most of them, and the feature modeler copies,
// moves and removes these with the product. Some have no father, and lie beside the product in the
// same container: the shapes of a representation, the constraint that a connection serves, the
// contexts in which a reference was designed, and the inputs taken there. Code that copies, moves
// or removes a product asks here for them.

/// The features that belong to `feature` although it is not their father. Those that belong to a
/// feature which it owns are left out.
KIVListValKIVBaseUnknown_var PrdListBelongings(const KIVISpecObject_var& feature);

/// Associates all features that belong to the source with those in the same place of the copy.
/// Lists of different length are left out: one of the two has changed since the copy was made.
void PrdMapBelongings(const KIVISpecObject_var& source, const KIVISpecObject_var& copy,
                      KIVBaseUnknown_Associations& associations);

/// Removes a local reference, with all features that belong to it and are used by nothing else.
void PrdRemoveWithBelongings(const KIVIProduct_var& reference);
