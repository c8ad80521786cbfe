// An interface enters the dictionary through its header. This source makes sure that all of them
// are known by name once the library is loaded, also those that nothing here answers or calls.

#include "product/interfaces/KIVPrdInterfaces.h"
