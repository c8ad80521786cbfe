#pragma once

#include "product/interfaces/KIVIPrdVConnectors.h"

/// KIVIPrdVConnectors under a second name, by which this module asks for it.
KIV_INTERFACE(KIVIPrdVCtorsMngr, "{12EF7A46-A20F-476E-90A8-983EDFCF257F}", KIVIPrdVConnectors)
class KIVIPrdVCtorsMngr : public KIVIPrdVConnectors {};
