#pragma once

#include "product/interfaces/KIVIPrdVConnectors.h"

/// The module's own name for the virtual connectors of a product.
KIV_INTERFACE(KIVIPrdVCtorsMngr, "{12EF7A46-A20F-476E-90A8-983EDFCF257F}", KIVIPrdVConnectors)
class KIVIPrdVCtorsMngr : public KIVIPrdVConnectors {};
