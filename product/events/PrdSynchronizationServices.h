#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Synchronizes the instances of products that were just loaded. The table holds the products as
/// KIVBaseUnknown*.
void SynchroAfterLoad(KIVSysSimpleHashTable& products);

/// Does what SynchroAfterLoad does, for one product and everything below it. `handled` collects the
/// references that are done.
void RecursiveSynchroAfterLoad(const KIVIProduct_var& product,
                               KIVListValKIVBaseUnknown_var& handled);
