#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Brings the instances of products that were just loaded in line with them. The table holds
/// each as its KIVBaseUnknown*.
void SynchroAfterLoad(KIVSysSimpleHashTable& products);

/// The same for one product and all below it. `handled` collects the references that are done.
void RecursiveSynchroAfterLoad(const KIVIProduct_var& product,
                               KIVListValKIVBaseUnknown_var& handled);
