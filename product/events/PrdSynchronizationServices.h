#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Synchronizes the instances of products that were just loaded. The table holds the products as
/// KIVBaseUnknown*.
void SynchroAfterLoad(KIVSysSimpleHashTable& products);

/// Synchronizes the instances of a product that was just loaded, and those of all references below
/// it. Skips the references in `handled`, and appends the assemblies that it has done.
void RecursiveSynchroAfterLoad(const KIVIProduct_var& product,
                               KIVListValKIVBaseUnknown_var& handled);
