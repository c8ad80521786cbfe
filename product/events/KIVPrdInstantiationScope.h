#pragma once

#include "product/model/KIVPrdSessionScope.h"

/// Lives while a new instance is given the graphic properties and the active representation of what
/// it was made from. That is no change by the user: it is neither logged nor stamped.
class KIVPrdInstantiationScope : public KIVPrdSessionScope<KIVPrdInstantiationScope> {};
