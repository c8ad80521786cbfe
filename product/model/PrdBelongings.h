#pragma once

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVBaseUnknown_Associations;

// What belongs to a product. Most of it the product owns, and so the feature modeler takes it
// along. The rest has no father, and lies beside the product in the same container:
//
//   the shapes of a representation,
//   the constraint that a connection serves,
//   the contexts in which a reference was designed, and the inputs taken there.
//
// Whoever copies, moves or removes a product asks here for that rest.

/// What belongs in this way to the feature itself, and not to something that it owns.
KIVListValKIVBaseUnknown_var PrdListBelongings(const KIVISpecObject_var& feature);

/// Associates all that belongs to the source, whether it is owned or not, with what stands in the
/// same place at the copy. Leaves out a list of another length: one of the two has changed since.
void PrdMapBelongings(const KIVISpecObject_var& source, const KIVISpecObject_var& copy,
                      KIVBaseUnknown_Associations& associations);

/// Removes a local reference with all that belongs to it and to nothing else.
void PrdRemoveWithBelongings(const KIVIProduct_var& reference);
