// The dictionary learns an interface from its header. This source includes all of them, so that
// each is known by name once the library is loaded.

#include "product/interfaces/KIVPrdInterfaces.h"
